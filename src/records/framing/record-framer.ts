import { syncByte } from '@/records/kit'
import { ByteBuffer } from './byte-buffer'
import { recordHeaderAt, type RecordHeaderFields } from './record-header'

// A last record that is shorter is dropped.
const shortestTail = 14

/** Finds the records in the chunks of one recorded file, whatever their ids. */
export class RecordFramer {
  readonly #buffer = new ByteBuffer()

  /** Bytes that wait for the rest of their record. */
  get bytesLeft(): number {
    return this.#buffer.bytes.length
  }

  /** Gives `take` each record that the chunk completes; its bytes are valid during the call only. */
  append(chunk: Uint8Array, take: (header: RecordHeaderFields, record: Uint8Array) => void): void {
    this.#buffer.append(chunk)
    const { bytes } = this.#buffer
    let start = 0
    while (start + shortestTail <= bytes.length) {
      const header = recordHeaderAt(bytes, start)
      if (!header) {
        start = nextSync(bytes, start + 1)
        continue
      }
      const end = start + header.header_size + header.data_size
      if (end > bytes.length) break
      take(header, bytes.subarray(start, end))
      start = end
    }
    this.#buffer.drop(start < bytes.length ? nextSync(bytes, start) : start)
  }
}

function nextSync(bytes: Uint8Array, from: number): number {
  const sync = bytes.indexOf(syncByte, from)
  return sync < 0 ? bytes.length : sync
}
