import { Zip, type ZipInputFile } from 'fflate'
import { joinCrc32 } from '@/base/checksums'
import type { OutputWriter } from '@/data/workers/output-channel'
import type { Deflater } from './deflate-pool'
import { deflateEnd } from './deflated-piece'

/** Sizes and offsets have 32 bits; what is left is a margin. */
const mostBytes = 2 ** 32 - 2 ** 20
const deflateMethod = 8

/** The content of one entry, compressed while it comes: a whole table as text would be more than a worker may hold. */
export class ZipEntry {
  readonly #deflater: Deflater
  readonly #readyParts: Uint8Array<ArrayBuffer>[] = []
  /** Each piece waits for the one before it, whichever is compressed first. */
  #lastPiece = Promise.resolve()
  #size = 0
  #crc = 0

  constructor(deflater: Deflater) {
    this.#deflater = deflater
  }

  add(text: Uint8Array): this {
    this.#size += text.length
    requireFit(this.#size)
    this.#lastPiece = Promise.all([this.#deflater.deflate(text), this.#lastPiece]).then(([piece]) => {
      this.#crc = joinCrc32(this.#crc, piece.textCrc, piece.textLength)
      this.#readyParts.push(...piece.parts)
    })
    // A failure is told by `finish`, which a job that has failed already never calls.
    this.#lastPiece.catch(() => undefined)
    return this
  }

  /** What has been compressed since the last call. */
  takeReadyParts(): Uint8Array<ArrayBuffer>[] {
    return this.#readyParts.splice(0)
  }

  /** Size and checksum of the whole text, and the parts that were not taken. */
  async finish(): Promise<{ size: number; crc: number; parts: Uint8Array<ArrayBuffer>[] }> {
    await this.#lastPiece
    return { size: this.#size, crc: this.#crc, parts: [...this.takeReadyParts(), deflateEnd] }
  }
}

/** Writes an archive, one entry after the other. */
export class ZipWriter {
  readonly #output: OutputWriter
  readonly #unwritten: Uint8Array[] = []
  readonly #zip = new Zip((error, part) => {
    if (error) throw error
    this.#unwritten.push(part)
  })
  /** The entry that is begun and not ended. */
  #openFile: ZipInputFile | undefined
  #length = 0

  constructor(output: OutputWriter) {
    this.#output = output
  }

  /** What is ready of an entry that still grows. No other may be written until `writeEntry` has ended this one. */
  async writeAhead(name: string, entry: ZipEntry): Promise<void> {
    const file = this.#begin(name)
    for (const part of entry.takeReadyParts()) file.ondata?.(null, part, false)
    await this.#flush()
  }

  /** All of an entry that was not written ahead. */
  async writeEntry(name: string, entry: ZipEntry): Promise<void> {
    const { size, crc, parts } = await entry.finish()
    const file = Object.assign(this.#begin(name), { size, crc })
    parts.forEach((part, i) => file.ondata?.(null, part, i === parts.length - 1))
    this.#openFile = undefined
    await this.#flush()
  }

  async end(): Promise<void> {
    this.#zip.end()
    await this.#flush()
  }

  #begin(filename: string): ZipInputFile {
    if (!this.#openFile) {
      // Size and checksum stand behind the entry's bytes: they are needed only at its end.
      this.#openFile = { filename, size: 0, crc: 0, compression: deflateMethod }
      this.#zip.add(this.#openFile)
    }
    return this.#openFile
  }

  async #flush(): Promise<void> {
    for (const part of this.#unwritten.splice(0)) {
      this.#length += part.length
      requireFit(this.#length)
      await this.#output.write(part)
    }
  }
}

function requireFit(bytes: number): void {
  if (bytes > mostBytes)
    throw new Error('A zip file holds at most 4 GB: export one data type as CSV, or a shorter range')
}
