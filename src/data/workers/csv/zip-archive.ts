import { joinCrc32 } from '@/base/checksums'
import type { OutputWriter } from '@/data/workers/output-channel'

/** Sizes and offsets have 32 bits; what is left is a margin. */
const mostBytes = 2 ** 32 - 2 ** 20
const zipVersion = 20
/** Names are UTF-8, and the sums of a content stand behind it. */
const flags = 0x0808
const deflateMethod = 8
/** An empty block that is marked as the last. */
const deflateEnd = [3, 0]

export interface ZipEntry {
  write(text: Uint8Array): Promise<void>
  close(): Promise<void>
}

/** Writes an archive, one entry after the other. The host compresses their content. */
export class ZipWriter {
  readonly #output: OutputWriter
  /** Ends the archive: of each entry its header once more, and where it stands. */
  readonly #directory: number[][] = []
  #length = 0

  constructor(output: OutputWriter) {
    this.#output = output
  }

  /** The entry before it must be closed. */
  async openEntry(name: string): Promise<ZipEntry> {
    const nameBytes = [...new TextEncoder().encode(name)]
    const time = timeFields(new Date())
    const describe = (sums: number[]) =>
      [u16(zipVersion, flags, deflateMethod), time, sums, u16(nameBytes.length, 0)].flat()
    const headerStart = this.#length
    await this.#write(u32(0x04034b50), describe(u32(0, 0, 0)), nameBytes)
    const contentStart = this.#length

    return {
      write: text => this.#output.writeDeflated(text),
      close: async () => {
        let [size, crc32] = [0, 0]
        for (const piece of await this.#output.flush()) {
          crc32 = joinCrc32(crc32, piece.crc32, piece.size)
          size += piece.size
          this.#length += piece.deflatedSize
        }
        if (Math.max(size, this.#length) > mostBytes) {
          throw new Error('A zip file holds at most 4 GB: export one data type as CSV, or a shorter range')
        }
        await this.#write(deflateEnd)
        const sums = u32(crc32, this.#length - contentStart, size)
        await this.#write(u32(0x08074b50), sums)
        this.#directory.push(
          [u32(0x02014b50), u16(zipVersion), describe(sums), u16(0, 0, 0), u32(0, headerStart), nameBytes].flat(),
        )
      },
    }
  }

  async end(): Promise<void> {
    const start = this.#length
    await this.#write(...this.#directory)
    const { length: count } = this.#directory
    await this.#write(u32(0x06054b50), u16(0, 0, count, count), u32(this.#length - start, start), u16(0))
  }

  async #write(...parts: number[][]): Promise<void> {
    const bytes = Uint8Array.from(parts.flat())
    this.#length += bytes.length
    await this.#output.write(bytes)
  }
}

// Numbers are little-endian.
const u16 = (...values: number[]) => values.flatMap(value => [value & 0xff, value >>> 8])
const u32 = (...values: number[]) => values.flatMap(value => u16(value & 0xffff, value >>> 16))

/** In local time, to two seconds. */
function timeFields(date: Date): number[] {
  return u16(
    (date.getHours() << 11) | (date.getMinutes() << 5) | (date.getSeconds() >> 1),
    ((date.getFullYear() - 1980) << 9) | ((date.getMonth() + 1) << 5) | date.getDate(),
  )
}
