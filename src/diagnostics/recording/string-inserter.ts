import { concatBytes } from '@/base/bytes'
import type { RecorderSink } from '@/engine/link/recorder'
import { recordHeaderAt } from '@/records/framing'
import { syncByte } from '@/records/kit'

type Bytes = Uint8Array<ArrayBuffer>

/** The longer header and the byte behind it: with fewer, a sync byte may or may not begin a record. */
const bytesToDecide = 13

/**
 * A file that takes a data stream, and records of our own between the stream's. Chunks end anywhere, and a record put
 * inside another would cost a reader both: it waits until the one under way is complete.
 */
export class StringInserter implements RecorderSink {
  readonly #file: RecorderSink
  /** Once a write has failed, so do all later ones: that is how the failure of an insertion gets known. */
  #written: Promise<unknown> = Promise.resolve()
  #waiting: Bytes[] = []
  /** What the record under way still lacks. */
  #missingCount = 0
  /** The last bytes written, where they may begin a header. */
  #undecided = new Uint8Array()

  constructor(file: RecorderSink) {
    this.#file = file
  }

  insert(record: Bytes): void {
    if (this.#missingCount > 0 || this.#undecided.length > 0) this.#waiting.push(record)
    else this.#queue(record)
  }

  write(chunk: Bytes): Promise<unknown> {
    const boundary = this.#follow(chunk)
    if (boundary === undefined || this.#waiting.length === 0) this.#queue(chunk)
    else this.#queue(chunk.slice(0, boundary), ...this.#waiting.splice(0), chunk.slice(boundary))
    return this.#written
  }

  async close(): Promise<void> {
    await this.#written.finally(() => this.#file.close())
  }

  #queue(...parts: Bytes[]): void {
    for (const part of parts) this.#written = this.#written.then(() => part.length > 0 && this.#file.write(part))
    this.#written.catch(() => undefined)
  }

  /** Gives the first place in the chunk that lies in no record. */
  #follow(chunk: Bytes): number | undefined {
    const carried = this.#undecided.length
    const bytes = carried > 0 ? concatBytes([this.#undecided, chunk]) : chunk
    let boundary: number | undefined
    let at = this.#missingCount
    while (at <= bytes.length) {
      if (at >= carried) boundary ??= at - carried
      if (at === bytes.length || (bytes[at] === syncByte && bytes.length - at < bytesToDecide)) break
      const header = recordHeaderAt(bytes, at)
      at += header ? header.header_size + header.data_size : 1
    }
    this.#missingCount = Math.max(0, at - bytes.length)
    this.#undecided = bytes.slice(at)
    return boundary
  }
}
