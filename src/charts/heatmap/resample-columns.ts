import { countUpTo } from '../data/search'
import type { CellFlags } from './grids'
import type { Cells } from './heatmap-layer'

/** A run of evenly spaced samples: one burst. */
export interface HeatmapSegment {
  xStart: number
  xLength: number
  idxStart: number
  idxLength: number
}

interface ResampleOptions {
  values: ArrayLike<Cells>
  x: ArrayLike<number>
  /** Is placed, not copied, wherever there are no data. */
  emptyColumn: Cells
  start: number
  end: number
  smallestStepX: number
  gapIndices: readonly number[]
  maxColumns: number
  maxGapsInView?: number
  gapThreshold?: number
  mask?: ArrayLike<CellFlags>
}

/**
 * An interval of burst data as an even grid. Seen from close, each pause is empty; from far, with more than
 * `maxGapsInView` bursts in view, a burst is stretched over the pause after it unless that is unusually long.
 */
export function resampleHeatmapColumns(options: ResampleOptions): { matrix: Cells[]; xStart: number; xStep: number } {
  const {
    values,
    x,
    emptyColumn,
    start,
    end,
    smallestStepX: step,
    gapIndices,
    maxGapsInView,
    gapThreshold,
    mask,
  } = options
  const first = step === 0 ? start : Math.floor(start / step) * step
  const last = step === 0 ? end : Math.ceil(end / step) * step
  const length = last - first + step
  const count = Math.round(Math.min(length / step, options.maxColumns))
  const xStep = length / count
  const segments = collectHeatmapSegments(start, end, x, gapIndices, step)
  const isBridged = maxGapsInView !== undefined && segments.length > maxGapsInView
  let current = 0

  function findSample(at: number): number | undefined {
    while (current + 1 < segments.length && segments[current + 1].xStart <= at) current++
    const [segment, next] = [segments[current], segments[current + 1]]
    if (!segment || at < segment.xStart) return undefined
    const isStretched =
      isBridged && next && !(gapThreshold !== undefined && next.xStart - segment.xStart > gapThreshold)
    const width = isStretched ? next.xStart - segment.xStart : segment.xLength
    if (!(at < segment.xStart + width)) return undefined
    // Multiplied first: 29 / 100 * 100 is less than 29.
    const index = segment.idxStart + Math.floor(((at - segment.xStart) * segment.idxLength) / width)
    if (index < values.length) return index
    if (isBridged && !isStretched) return undefined
    throw new Error('outside range')
  }

  const matrix = Array.from({ length: count }, (_, column) => {
    const index = findSample(first + column * xStep)
    if (index === undefined) return emptyColumn
    return mask ? maskedCopy(values[index], mask[index]) : values[index]
  })
  return { matrix, xStart: first, xStep }
}

/** From the segment that holds the start to the one after that which holds the end. */
export function collectHeatmapSegments(
  start: number,
  end: number,
  x: ArrayLike<number>,
  gapIndices: readonly number[],
  smallestStepX: number,
): HeatmapSegment[] {
  const lastUpTo = (list: ArrayLike<number>, value: number) => Math.max(0, countUpTo(list, value) - 1)
  const [first, last] = [start, end].map(bound => lastUpTo(gapIndices, lastUpTo(x, bound)))
  return gapIndices.slice(first, last + 2).map((idxStart, i) => {
    const idxEnd = gapIndices[first + i + 1] ?? x.length
    const xStart = x[idxStart]
    return { xStart, xLength: x[idxEnd - 1] + smallestStepX - xStart, idxStart, idxLength: idxEnd - idxStart }
  })
}

/** Half as much again as the usual distance from one burst to the next. */
export function computeGapThreshold(x: ArrayLike<number>, gapIndices: readonly number[]): number | undefined {
  const distances = gapIndices
    .slice(1)
    .map((index, i) => x[index] - x[gapIndices[i]])
    .filter(distance => Number.isFinite(distance) && distance > 0)
    .sort((a, b) => a - b)
  if (distances.length === 0) return undefined
  const middle = (distances.length - 1) / 2
  return ((distances[Math.floor(middle)] + distances[Math.ceil(middle)]) / 2) * 1.5
}

/** Of the kind that the cells are: a typed column and a plain list both have `map`. */
function maskedCopy(cells: Cells, flags: CellFlags): Cells {
  return (cells as number[]).map((value, row) => (flags[row] ? value : -Infinity))
}
