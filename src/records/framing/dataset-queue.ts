import { syncByte } from '@/records/kit'
import { ByteBuffer } from './byte-buffer'

export interface DatasetQueueOptions<Item> {
  /** Makes the reader's item of the bytes of one record, when the reader takes it. */
  dataParser: (record: Uint8Array, position?: number) => Item
  /** The length of the record at the start of the bytes, which begin with a sync byte; -1 when there is none. */
  validator: (bytes: Uint8Array) => number
  /** A sync byte is judged once more bytes than the longest of these stand from it on. */
  validHeaderLength: number | readonly number[]
  onChunk?: (chunk: Uint8Array) => void
  /** Receives the bytes that belong to no record. */
  onGarbage?: (bytes: Uint8Array) => void
  /** Gives the data parser the record's position in the stream. */
  reportPosition?: boolean
}

interface Frame {
  record: Uint8Array
  position: number | undefined
}

const writerWaitsFrom = 128
const writerResumesBelow = 64

/** Finds records in a stream of chunks that are cut anywhere; for one writer and one reader. */
export class DatasetQueue<Item> {
  readonly #options: DatasetQueueOptions<Item>
  readonly #headerLength: number
  readonly #buffer = new ByteBuffer()
  readonly #frames: Frame[] = []
  #position = 0
  /** Length of the record at the start of the buffer that is not all in yet. */
  #pendingLength: number | undefined
  #giveToReader: ((frame: Frame) => void) | undefined
  #releaseWriter: (() => void) | undefined
  #isClosed = false

  constructor(options: DatasetQueueOptions<Item>) {
    this.#options = options
    this.#headerLength = Math.max(...[options.validHeaderLength].flat())
  }

  /** Resolves when the chunk is in; waits while the reader lags far behind. */
  async addBinaryData(chunk: Uint8Array): Promise<void> {
    if (this.#releaseWriter) throw new Error('A writer is already waiting, must be single writer')
    if (this.#frames.length >= writerWaitsFrom) await new Promise<void>(resolve => (this.#releaseWriter = resolve))
    if (this.#isClosed) return
    this.#buffer.append(chunk)
    this.#options.onChunk?.(chunk)
    this.#takeRecords()
  }

  async read(): Promise<Item> {
    const frame = this.#frames.shift() ?? (await new Promise<Frame>(resolve => (this.#giveToReader = resolve)))
    if (this.#frames.length < writerResumesBelow) this.#resumeWriter()
    return this.#options.dataParser(frame.record, frame.position)
  }

  /** Nobody reads any more: a waiting writer goes on, and what is written from now on is dropped. */
  close(): void {
    this.#isClosed = true
    this.#frames.length = 0
    this.#resumeWriter()
  }

  #takeRecords(): void {
    const { bytes } = this.#buffer
    let start = 0
    for (;;) {
      if (this.#pendingLength === undefined) start = this.#findRecord(bytes, start)
      if (this.#pendingLength === undefined || start + this.#pendingLength > bytes.length) break
      const end = start + this.#pendingLength
      const position = this.#options.reportPosition ? this.#position + start : undefined
      this.#pendingLength = undefined
      this.#handOn({ record: bytes.slice(start, end), position })
      start = end
    }
    this.#buffer.drop(start)
    this.#position += start
  }

  /** Where the next record starts, with its length left pending, or where the search must go on with more bytes. */
  #findRecord(bytes: Uint8Array, from: number): number {
    const end = Math.max(bytes.length - this.#headerLength, from)
    let position = from
    while (position < end) {
      const sync = bytes.indexOf(syncByte, position)
      position = sync < 0 ? end : Math.min(sync, end)
      if (position === end) break
      const length = this.#options.validator(bytes.subarray(position))
      if (length > 0) {
        this.#pendingLength = length
        break
      }
      position++
    }
    if (position > from) this.#options.onGarbage?.(bytes.slice(from, position))
    return position
  }

  #handOn(frame: Frame): void {
    const give = this.#giveToReader
    this.#giveToReader = undefined
    if (give) give(frame)
    else this.#frames.push(frame)
  }

  #resumeWriter(): void {
    const release = this.#releaseWriter
    this.#releaseWriter = undefined
    release?.()
  }
}
