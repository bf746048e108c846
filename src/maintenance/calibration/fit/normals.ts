import { extent, mean, spread } from './points'

/** The field's magnitudes as parts of their mean, one per point: as measured, and with the offset corrected. */
export interface Normals {
  normals: number[]
  corrNormals: number[]
  smoothedNormals: number[]
  smoothedCorrNormals: number[]
  stDev: number
  corrStDev: number
  /** Per cent: twice the spread that is left after the correction. */
  quality: number
  /** Per cent: how far the smoothed normals get from 1, without correction. */
  normalsDeviation: number
}

/** `stDev` is taken around the mean of the series that `spreadAround` names. */
export function calculateNormals(
  magnitudes: number[],
  correctedMagnitudes: number[],
  spreadAround: 'normals' | 'smoothedNormals',
): Normals {
  const [normals, corrNormals] = [normalise(magnitudes), normalise(correctedMagnitudes)]
  const series = {
    normals,
    corrNormals,
    smoothedNormals: medianFilter(normals),
    smoothedCorrNormals: medianFilter(corrNormals),
  }
  const { min, max } = extent(series.smoothedNormals)
  const corrStDev = spread(corrNormals)
  return {
    ...series,
    stDev: spread(normals, mean(series[spreadAround])),
    corrStDev,
    quality: 200 * corrStDev,
    normalsDeviation: 100 * Math.max(Math.abs(1 - max), Math.abs(1 - min)),
  }
}

/** The window shrinks at both ends. */
export function medianFilter(column: readonly number[], window = 5): number[] {
  if (window % 2 === 0) throw new Error('Window size must be odd.')
  const half = (window - 1) / 2
  // Sorted by insertion into one buffer: a list and a sort for each of 10,000 rows would stall the page.
  const sorted = new Float64Array(window)
  return column.map((_, row) => {
    const first = Math.max(0, row - half)
    const count = Math.min(column.length, row + half + 1) - first
    for (let taken = 0; taken < count; taken++) {
      const value = column[first + taken]
      let place = taken
      for (; place > 0 && sorted[place - 1] > value; place--) sorted[place] = sorted[place - 1]
      sorted[place] = value
    }
    return (sorted[(count - 1) >> 1] + sorted[count >> 1]) / 2
  })
}

function normalise(values: number[]): number[] {
  const middle = mean(values)
  return values.map(value => value / middle)
}
