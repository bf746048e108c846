import { Events } from './events'
import { checkColumns, checkLists } from './schema'

/** One sample of a column: a number (its time), or the cells of one column of the picture. */
type MatrixValue = number | ArrayLike<number> | ArrayLike<boolean>
export type MatrixColumns = Record<string, ArrayLike<MatrixValue>>

/**
 * The store behind a heatmap. It copies nothing: what it is given, it keeps and hands out.
 *
 *     const dataset = new MatrixDataSet({ schema: { x: { type: 'array' }, beam1: { type: 'matrix' } } })
 *     dataset.appendSample({ x: 1000, beam1: Float32Array.of(40, 42, 39) })
 */
export class MatrixDataSet extends Events<'change' | 'update' | 'clear' | 'drop'> {
  readonly #keys: string[]
  #data: MatrixColumns
  #nSamples = 0
  #nNew = 0

  constructor({ schema }: { schema: Record<string, { type: 'array' | 'matrix' }> }) {
    super()
    this.#keys = Object.keys(schema)
    this.#data = this.#mapColumns(() => [])
  }

  getSampleCount(): number {
    return this.#nSamples
  }

  /** The stored columns themselves. */
  readBack(): { data: MatrixColumns } {
    this.#nNew = 0
    return { data: this.#data }
  }

  /** The samples added since the last read; all of them when there are none. */
  readBackNew(): { data: MatrixColumns } {
    const from = this.#nNew > 0 ? this.#nSamples - this.#nNew : 0
    this.#nNew = 0
    return { data: this.#mapColumns(key => Array.prototype.slice.call(this.#data[key], from)) }
  }

  setSamples(samples: MatrixColumns): void {
    this.#nSamples = this.#nNew = checkLists(samples, this.#keys)
    this.#data = { ...samples }
    this.emit('change')
  }

  appendSample(sample: Record<string, MatrixValue>): void {
    checkColumns(sample, this.#keys)
    this.appendSamples(this.#mapColumns(key => [sample[key]]))
  }

  appendSamples(samples: MatrixColumns): void {
    const count = checkLists(samples, this.#keys)
    for (const [key, column] of this.#growableColumns()) {
      for (let i = 0; i < count; i++) column.push(samples[key][i])
    }
    this.#nSamples += count
    this.#nNew += count
    this.emit('change')
  }

  /** For the owner of a stream, to keep the store from growing for ever. */
  dropOldest(count: number): void {
    if (!(count > 0)) return
    for (const [, column] of this.#growableColumns()) column.splice(0, count)
    this.#nSamples = Math.max(0, this.#nSamples - count)
    this.#nNew = Math.min(this.#nNew, this.#nSamples)
    this.emit('drop')
  }

  clear(): void {
    this.#data = this.#mapColumns(() => [])
    this.#nSamples = this.#nNew = 0
    this.emit('clear')
  }

  /** Tells the charts that stored values were changed in place. */
  dispatchUpdateEvent(): void {
    this.emit('update')
  }

  #mapColumns(make: (key: string) => MatrixValue[]): MatrixColumns {
    return Object.fromEntries(this.#keys.map(key => [key, make(key)]))
  }

  #growableColumns(): [string, MatrixValue[]][] {
    return Object.entries(this.#data).map(([key, column]) => {
      if (!Array.isArray(column)) throw new Error('not possible to append data when stored data is typed array')
      return [key, column]
    })
  }
}
