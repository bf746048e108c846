import { Events } from './events'
import { checkLists } from './schema'

type Column = Float64Array | Float32Array | Uint32Array | Uint8Array

export interface ColumnSchema {
  /** 64-bit floats when absent, which times need. */
  storage?: new (length: number) => Column
  /** Says that the column is meant to ascend. Charts ask `isAscending` all the same: clocks do jump back. */
  pattern?: 'progressive'
}

interface XYDataSetOptions {
  schema: Record<string, ColumnSchema>
  /** Beyond it the oldest samples are dropped. */
  maxSampleCount?: number
}

type Samples = Record<string, ArrayLike<number>>

/**
 * The typed columns that a line chart draws. Whatever is written is copied, and must name every column.
 *
 *     const dataset = new XYDataSet({
 *       schema: { time: { pattern: 'progressive' }, pressure: { storage: Float32Array } },
 *       maxSampleCount: 1_000_000,
 *     })
 *     dataset.appendSamples({ time: [1000, 2000], pressure: [10.1, 10.2] })
 */
export class XYDataSet extends Events<'change' | 'clear'> {
  readonly #schema: Record<string, ColumnSchema>
  readonly #keys: string[]
  #buffers = new Map<string, Column>()
  #maxCount: number
  /** The samples lie from `#first` to before `#end` in the buffers: dropping the oldest moves nothing. */
  #first = 0
  #end = 0
  /** Per column: up to where in its buffer it was looked at, and from where on it ascends. */
  #orders = new Map<string, { checked: number; ascendsFrom: number }>()

  constructor({ schema, maxSampleCount = Infinity }: XYDataSetOptions) {
    super()
    this.#schema = schema
    this.#keys = Object.keys(schema)
    this.#maxCount = maxSampleCount
    this.#moveInto(0)
  }

  getSampleCount(): number {
    return this.#end - this.#first
  }

  /** A view of the stored values, good until the next change. */
  getColumn(key: string): Column | undefined {
    return this.#buffers.get(key)?.subarray(this.#first, this.#end)
  }

  /** Views of all columns, good until the next change. */
  readBack(): { data: Record<string, Column> } {
    const views = [...this.#buffers].map(([key, buffer]) => [key, buffer.subarray(this.#first, this.#end)])
    return { data: Object.fromEntries(views) }
  }

  isProgressive(key: string): boolean {
    return this.#schema[key]?.pattern === 'progressive'
  }

  /** Whether the column can be bisected. Looks only at what was added since it was last asked. */
  isAscending(key: string): boolean {
    const buffer = this.#buffers.get(key)
    if (!buffer) return false
    const order = this.#orders.get(key) ?? { checked: 0, ascendsFrom: 0 }
    for (let i = Math.max(order.checked, this.#first + 1); i < this.#end; i++) {
      if (!(buffer[i] >= buffer[i - 1])) order.ascendsFrom = i
    }
    order.checked = this.#end
    this.#orders.set(key, order)
    return order.ascendsFrom <= this.#first
  }

  appendSample(sample: Record<string, number>): void {
    this.appendSamples(Object.fromEntries(Object.entries(sample).map(([key, value]) => [key, [value]])))
  }

  appendSamples(samples: Samples): void {
    this.#write(samples, checkLists(samples, this.#keys), this.getSampleCount())
  }

  /** Overwrites from the first sample on; samples beyond the written ones stay. */
  writeSamples(samples: Samples): void {
    const count = checkLists(samples, this.#keys)
    this.#orders.clear()
    this.#write(samples, count, 0)
  }

  /** Replaces all samples. */
  setSamples(samples: Samples): void {
    const count = checkLists(samples, this.#keys)
    this.#orders.clear()
    this.#first = this.#end = 0
    this.#write(samples, count, 0)
  }

  setMaxSampleCount(count: number): void {
    this.#maxCount = count
    this.dropOldest(this.getSampleCount() - count)
  }

  dropOldest(count: number): void {
    if (!(count > 0)) return
    this.#first = Math.min(this.#end, this.#first + Math.ceil(count))
    this.emit('change')
  }

  clear(): void {
    this.#first = this.#end
    this.#moveInto(0)
    this.emit('clear')
  }

  #write(samples: Samples, count: number, at: number) {
    const capacity = this.#buffers.get(this.#keys[0])?.length ?? 0
    if (this.#first + at + count > capacity) this.#moveInto(Math.ceil((at + count) * 1.5) + 16)
    for (const [key, buffer] of this.#buffers) buffer.set(samples[key], this.#first + at)
    this.#end = Math.max(this.#end, this.#first + at + count)
    this.#first = Math.max(this.#first, this.#end - Math.floor(this.#maxCount))
    this.emit('change')
  }

  #moveInto(capacity: number) {
    const buffers = new Map<string, Column>()
    for (const key of this.#keys) {
      const buffer = new (this.#schema[key].storage ?? Float64Array)(capacity)
      buffer.set(this.getColumn(key) ?? [])
      buffers.set(key, buffer)
    }
    this.#buffers = buffers
    this.#end -= this.#first
    this.#first = 0
    this.#orders.clear()
  }
}
