import type { AxisRange } from '../chart-types'
import { countBelow, countUpTo } from '../data/search'
import type { Cells, HeatmapGrid } from './heatmap-layer'

export type CellFlags = ArrayLike<number | boolean>

/** Columns of one width. */
export function evenGrid(columns: ArrayLike<Cells>, xStart: number, xStep: number, extent: AxisRange): HeatmapGrid {
  return { columnAt: x => columns[Math.floor((x - xStart) / xStep)], extent, rowCount: columns[0]?.length ?? 0 }
}

/** One column per sample, spread from the first x to the last. */
export function staticGrid(x: ArrayLike<number>, columns: ArrayLike<Cells>): HeatmapGrid {
  const [start, end] = [x[0], x[x.length - 1]]
  // A single sample would have no width at all.
  const step = (end - start) / x.length || 1
  return evenGrid(columns, start, step, { start, end: start + step * x.length })
}

/** The values, with minus infinity wherever the mask is false. Hand `storedMask` back to have it filled again. */
export function applyHeatmapMask(
  values: ArrayLike<Cells>,
  mask: ArrayLike<CellFlags> | undefined,
  storedMask: Float32Array[] | undefined,
  isMaskEnabled: boolean,
): { values: ArrayLike<Cells>; storedMask?: Float32Array[] } {
  if (!mask || !isMaskEnabled) return { values }
  if (mask.length !== values.length) throw new Error('mask not shape as values')
  if (mask.length === 0) throw new Error('no data supplied')
  const rowCount = values[0].length
  if (mask[0].length !== rowCount) throw new Error('mask not shape as values')
  const output =
    storedMask?.length === values.length && storedMask[0].length === rowCount
      ? storedMask
      : Array.from(values, () => new Float32Array(rowCount))
  output.forEach((cells, column) => {
    for (let row = 0; row < rowCount; row++) cells[row] = mask[column][row] ? values[column][row] : -Infinity
  })
  return { values: output, storedMask: output }
}

/** Columns that each last from their time until the next one's. */
interface TimedColumns {
  times: number[]
  columns: Cells[]
}

/**
 * The last sample of each step of a grid that goes on from `lastTime`, or starts at the first sample. A step without a
 * sample, which holds the column before it, is left out: a clock that jumps ahead by years costs nothing.
 */
export function resampleFixedTimestep(
  x: ArrayLike<number>,
  values: ArrayLike<Cells>,
  step: number,
  lastTime?: number,
): TimedColumns {
  const start = lastTime ?? x[0]
  const times: number[] = []
  const columns: Cells[] = []
  for (let i = 0; i < x.length; i++) {
    const time = start + Math.floor((x[i] - start) / step) * step
    if (time !== times[times.length - 1]) times.push(time)
    columns[times.length - 1] = values[i]
  }
  return { times, columns }
}

/** The columns of a stream, each at its own time or, with a fixed timestep, on that grid. */
export class ScrollingGrid implements HeatmapGrid {
  readonly #fixedTimestep?: number
  readonly #times: number[] = []
  readonly #columns: Cells[] = []

  constructor(fixedTimestep?: number) {
    this.#fixedTimestep = fixedTimestep !== undefined && fixedTimestep > 0 ? fixedTimestep : undefined
  }

  get extent(): AxisRange {
    return { start: this.#times[0], end: this.#end }
  }

  get rowCount(): number {
    return this.#columns[0]?.length ?? 0
  }

  columnAt(x: number): Cells | undefined {
    const count = countUpTo(this.#times, x)
    return count === 0 || (count === this.#times.length && x >= this.#end) ? undefined : this.#columns[count - 1]
  }

  append(x: ArrayLike<number>, values: ArrayLike<Cells>): void {
    this.#dropFrom(x[0])
    const step = this.#fixedTimestep
    const added = step ? resampleFixedTimestep(x, values, step, this.#times.at(-1)) : { times: x, columns: values }
    for (let i = 0; i < added.times.length; i++) {
      if (!Number.isFinite(added.times[i])) continue
      this.#dropFrom(added.times[i])
      this.#times.push(added.times[i])
      this.#columns.push(added.columns[i])
    }
  }

  /** Keeps the column that reaches into the time. */
  dropBefore(time: number): void {
    const count = Math.max(0, countBelow(this.#times, time) - 1)
    this.#times.splice(0, count)
    this.#columns.splice(0, count)
  }

  /** The last column is as wide as the others are on average. */
  get #end() {
    const last = this.#times.length - 1
    return this.#times[last] + (this.#fixedTimestep ?? ((this.#times[last] - this.#times[0]) / last || 0))
  }

  /** A column of the same time is replaced, and when the clock has jumped back, all from there on. */
  #dropFrom(time: number) {
    if (time <= this.#times[this.#times.length - 1])
      this.#times.length = this.#columns.length = countBelow(this.#times, time)
  }
}
