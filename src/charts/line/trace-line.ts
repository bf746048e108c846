import type { AxisRange } from '../chart-types'
import { countBelow, countUpTo } from '../data/search'
import { ordered } from '../plot/axis'

/** One column of a line on its axis: a value lies at pixel `offset + (value - interval.start) * factor`. */
export interface Dimension {
  values: ArrayLike<number>
  interval: AxisRange
  offset: number
  factor: number
}

export interface Pen {
  /** Begins a piece of line; `index` is that of the sample. */
  start(along: number, across: number, index: number): void
  lineTo(along: number, across: number, index: number): void
  end(): void
}

/** Zoomed far in, a neighbour lies beyond what a canvas can count. */
const farthestPx = 1e6

/** The samples in view and one more on each side, through which the line leaves the plot: first, and after the last. */
export function findVisibleSamples({ values, interval }: Pick<Dimension, 'values' | 'interval'>): [number, number] {
  const { start, end } = ordered(interval)
  return [Math.max(0, countBelow(values, start) - 1), Math.min(values.length, countUpTo(values, end) + 1)]
}

/**
 * Leads the pen through the samples, lifting it at each that is not finite. With `isThinned` (`along` must ascend),
 * of all samples in one pixel it visits only the first, the lowest, the highest and the last: no spike is lost.
 */
export function traceLine(
  along: Dimension,
  across: Dimension,
  [first, end]: [number, number],
  isThinned: boolean,
  pen: Pen,
): void {
  const { values: alongValues, offset: alongOffset, factor: alongFactor } = along
  const { values: acrossValues, offset: acrossOffset, factor: acrossFactor } = across
  const [alongStart, acrossStart] = [along.interval.start, across.interval.start]
  let isDown = false
  let pixel = NaN
  let lowest = 0
  let highest = 0
  let last = 0
  let hasMore = false

  const finishPixel = (index: number) => {
    if (!hasMore) return
    const isLowLast = last - lowest < highest - last
    pen.lineTo(pixel, isLowLast ? highest : lowest, index)
    pen.lineTo(pixel, isLowLast ? lowest : highest, index)
    if (last !== lowest && last !== highest) pen.lineTo(pixel, last, index)
    hasMore = false
  }

  for (let i = first; i < end; i++) {
    let a = alongOffset + (alongValues[i] - alongStart) * alongFactor
    let b = acrossOffset + (acrossValues[i] - acrossStart) * acrossFactor
    if (!Number.isFinite(a + b)) {
      finishPixel(i - 1)
      if (isDown) pen.end()
      isDown = false
      continue
    }
    a = Math.max(-farthestPx, Math.min(farthestPx, isThinned ? Math.floor(a) + 0.5 : a))
    b = Math.max(-farthestPx, Math.min(farthestPx, b))
    if (isThinned && isDown && a === pixel) {
      if (b < lowest) lowest = b
      if (b > highest) highest = b
      last = b
      hasMore = true
      continue
    }
    finishPixel(i - 1)
    if (isDown) pen.lineTo(a, b, i)
    else pen.start(a, b, i)
    isDown = true
    pixel = a
    lowest = highest = last = b
  }
  finishPixel(end - 1)
  if (isDown) pen.end()
}
