/** What the live data store needs of a decoded record. */
export interface LiveRecord {
  readonly className: string
  readonly id: number
  readonly isValid: boolean
  readonly rawData?: Uint8Array
  /** All values as one new plain object; `dateTime` is there for records that carry a time. */
  toObject(): StoredRecord
}

export type StoredRecord = Record<string, unknown>

/** Field name to the field's values, oldest record first. */
export type RecordColumns = Record<string, unknown[]>

interface RingContent<Data> {
  /** Running number of the newest record. */
  lastIndex: number
  data: Data
}

const dropped: StoredRecord = {}

/** Of the records as they came; their object forms take six times that. Only raw echoes are large enough to meet it. */
const keptBytesLimit = 32 * 1024 * 1024

/** The newest records of one class. Records are numbered from 0 on, without end; old ones are overwritten. */
export class RecordRingBuffer {
  readonly className: string
  readonly bufferLength: number
  #slots: StoredRecord[] = []
  #sizes: number[] = []
  #keptBytes = 0
  #oldest = 0
  #index = -1

  constructor(className: string, bufferLength: number) {
    this.className = className
    this.bufferLength = bufferLength
  }

  /** Running number of the newest record; -1 while there is none. */
  get index(): number {
    return this.#index
  }

  /** Returns the record's time, if it has one. A record that cannot be read changes nothing. */
  addData(record: LiveRecord): unknown {
    const stored = record.toObject()
    const size = record.rawData?.length ?? 0
    while (this.#oldest <= this.#index && !this.#hasRoomFor(size)) this.#dropOldest()
    const slot = ++this.#index % this.bufferLength
    this.#slots[slot] = stored
    this.#sizes[slot] = size
    this.#keptBytes += size
    return stored.dateTime
  }

  readInstantValue(): RingContent<StoredRecord> {
    this.#requireData()
    return { lastIndex: this.#index, data: this.#slots[this.#index % this.bufferLength] }
  }

  /** The records numbered `from` up to, not including, `to`, as far as they are still kept. */
  readData(asColumns: true, from?: number, to?: number): RingContent<RecordColumns>
  readData(asColumns: false, from?: number, to?: number): RingContent<StoredRecord[]>
  readData(asColumns: boolean, from = 0, to = this.#index + 1): RingContent<RecordColumns | StoredRecord[]> {
    this.#requireData()
    if (from > this.#index) throw new Error('From index larger than current index')
    if (to > this.#index + 1) throw new Error('To index larger than or equal current index')
    const records: StoredRecord[] = []
    for (let number = Math.max(from, this.#oldest); number < to; number++) {
      records.push(this.#slots[number % this.bufferLength])
    }
    return { lastIndex: this.#index, data: asColumns ? toColumns(records) : records }
  }

  reset() {
    this.#slots = []
    this.#keptBytes = this.#oldest = 0
    this.#index = -1
  }

  #hasRoomFor(size: number): boolean {
    return this.#index + 1 - this.#oldest < this.bufferLength && this.#keptBytes + size <= keptBytesLimit
  }

  #dropOldest() {
    const slot = this.#oldest++ % this.bufferLength
    this.#keptBytes -= this.#sizes[slot]
    this.#slots[slot] = dropped
  }

  #requireData() {
    if (this.#index < 0) throw new Error('Data is empty')
  }
}

/** All records have the keys of the first. */
export function toColumns(records: readonly StoredRecord[]): RecordColumns {
  const columns: RecordColumns = {}
  for (const key of Object.keys(records[0] ?? {})) columns[key] = records.map(record => record[key])
  return columns
}
