import { DataRecord, syncByte } from '@/records/kit'
import { ByteBuffer } from './byte-buffer'
import { recordHeaderAt, type RecordHeaderFields } from './record-header'

// A last record that is shorter is dropped.
const shortestTail = 14

// Headers can be packed so that each announces the bytes of all behind it. Inside a damaged record, long ones are summed
// in vain only so many times its length; short ones cost little and are always tried.
const vainSumsPerByte = 16
const shortRecord = 4096

/** Takes a record, whose bytes are valid during the call only, and tells whether its data checksum is right. */
export type TakeRecord = (header: RecordHeaderFields, record: Uint8Array) => boolean

/**
 * Finds the records in the chunks of one recorded file, whatever their ids. Where a recording was interrupted, a record
 * is shorter than its header says and seems to hold the next ones: behind a damaged record the search therefore goes on
 * right after its header, and takes only sound records there.
 */
export class RecordFramer {
  readonly #buffer = new ByteBuffer()
  /** Where in the buffer the last damaged record claims to end. */
  #damageEnd = 0
  #vainBytesLeft = 0
  readonly #onSkipped: ((bytes: Uint8Array) => void) | undefined

  /** `onSkipped` gets what is passed over in the search for a sync byte, valid during the call only. */
  constructor(onSkipped?: (bytes: Uint8Array) => void) {
    this.#onSkipped = onSkipped
  }

  /** Takes each record that the chunk completes. */
  append(chunk: Uint8Array, take: TakeRecord): void {
    this.#buffer.append(chunk)
    this.#drop(this.#takeRecords(take))
  }

  /**
   * At the end of the file: takes the whole records behind one that was cut off. Gives the number of bytes that were
   * still waiting.
   */
  finish(take: TakeRecord): number {
    const left = this.#buffer.bytes.length
    while (this.#buffer.bytes.length >= shortestTail) {
      this.#drop(1)
      this.#drop(this.#takeRecords(take))
    }
    return left
  }

  #drop(count: number): void {
    this.#buffer.drop(count)
    this.#damageEnd = Math.max(this.#damageEnd - count, 0)
  }

  #isSoundInsideDamage(header: RecordHeaderFields, record: Uint8Array): boolean {
    const isLong = record.length > shortRecord
    if (isLong && this.#vainBytesLeft <= 0) return false
    const isSound = DataRecord.calcCheckSum(record, header.header_size) === header.data_checksum
    if (isLong && !isSound) this.#vainBytesLeft -= record.length
    return isSound
  }

  /** Where the search must go on with more bytes. */
  #takeRecords(take: TakeRecord): number {
    const { bytes } = this.#buffer
    let start = this.#skipToSync(bytes, 0)
    while (start + shortestTail <= bytes.length) {
      const header = recordHeaderAt(bytes, start)
      if (!header) {
        start = this.#skipToSync(bytes, start + 1)
        continue
      }
      const end = start + header.header_size + header.data_size
      if (end > bytes.length) break
      const record = bytes.subarray(start, end)
      const isInsideDamage = start < this.#damageEnd
      const isSound = (!isInsideDamage || this.#isSoundInsideDamage(header, record)) && take(header, record)
      if (!isSound && !isInsideDamage) {
        this.#damageEnd = end
        this.#vainBytesLeft = vainSumsPerByte * record.length
      }
      start = this.#skipToSync(bytes, isSound ? end : start + header.header_size)
    }
    return start
  }

  #skipToSync(bytes: Uint8Array, from: number): number {
    const sync = bytes.indexOf(syncByte, from)
    const end = sync < 0 ? bytes.length : sync
    if (end > from) this.#onSkipped?.(bytes.subarray(from, end))
    return end
  }
}
