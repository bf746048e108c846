/*
 * Checks the way from samples to coloured cells: the grids, the mask, the resampling of bursts,
 * the colour scales and the adjustable colour range. Most columns hold their own x as their only
 * cell, so that the value read at a place tells which sample is shown there.
 */
import { describe, expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import { unpackColor } from '../plot/theme'
import { chartColormaps, colorOfCell, heatmapFillStyle, listShades } from './colormaps'
import { applyHeatmapMask, ScrollingGrid, staticGrid } from './grids'
import type { HeatmapGrid } from './heatmap-layer'
import { computeGapThreshold, resampleHeatmapColumns } from './resample-columns'
import { useColorRange } from './use-color-range'

/** Each column holds its own x. */
const columnsOf = (x: number[]) => x.map(value => [value])
const shownAt = (grid: HeatmapGrid, ...x: number[]) => x.map(at => grid.columnAt(at)?.[0])

test('a static grid spans from the first x to the last', () => {
  const x = [0, 10, 20]
  // Three columns share the 20 units, each about 6.67 wide, so they change between 6 and 7 and
  // again just before 13.4. The end itself is outside.
  expect(shownAt(staticGrid(x, columnsOf(x)), -1, 6, 7, 13.4, 20)).toEqual([undefined, 0, 10, 20, undefined])
})

describe('a scrolling grid', () => {
  function gridOf(step: number | undefined, ...batches: number[][]) {
    const grid = new ScrollingGrid(step)
    for (const x of batches) grid.append(x, columnsOf(x))
    return grid
  }

  test('with a fixed timestep shows the last sample of each step, and holds it through empty ones', () => {
    const x = [0, 400, 2100, 2500, 2900, 14_200]
    // 0 and 400 share a step, as do 2100, 2500 and 2900, and the later sample wins. The last
    // column ends one step after 14,000.
    const shown = [400, 400, 2900, 2900, 2900, 14_200, undefined]
    // All at once, one by one, and cut in the middle of a step: the batches must make no
    // difference.
    const batches = [[x], x.map(time => [time]), [x.slice(0, 4), x.slice(4)]]
    for (const each of batches) {
      expect(shownAt(gridOf(1000, ...each), 0, 1000, 2000, 3000, 13_999, 14_000, 15_000)).toEqual(shown)
    }
  })

  test('without one shows each sample at its own time, also after a pause', () => {
    // The last column gets the average width of the others, 90 / 3 = 30, and so ends at 120.
    expect(shownAt(gridOf(undefined, [0, 10], [20, 90]), 5, 15, 89, 95, 120)).toEqual([0, 10, 20, 90, undefined])
  })

  test.each([undefined, 10])('survives a clock that jumps, with timestep %s', step => {
    // The jump back to 11 drops 20 and 30, which would otherwise lie after newer samples.
    expect(shownAt(gridOf(step, [0, 10, 20, 30], [11], [21]), 5, 15, 25, 45)).toEqual([0, 11, 21, undefined])
    // A jump ahead must add one column, not one for each step that was passed.
    expect(shownAt(gridOf(step, [0, 10], [1e15]), 1e15)).toEqual([1e15])
  })
})

test('a mask empties cells in a buffer that is used again', () => {
  const first = applyHeatmapMask([[1, 2]], [[true, false]], undefined, true)
  expect(first.values).toEqual([Float32Array.of(1, -Infinity)])
  // The same buffer comes back with new contents, and numbers serve as flags too.
  expect(applyHeatmapMask([[3, 4]], [[0, 1]], first.storedMask, true).values).toBe(first.storedMask)
  expect(() => applyHeatmapMask([[1]], [], undefined, true)).toThrow('mask not shape as values')
  expect(() => applyHeatmapMask([[1]], [[1, 1]], undefined, true)).toThrow('mask not shape as values')
  expect(() => applyHeatmapMask([], [], undefined, true)).toThrow('no data supplied')
})

describe('bursts', () => {
  // Four bursts of 50 samples, one apart. The first three start 100 apart and the last one 800
  // later; `gapIndices` holds the index at which each begins.
  const x = [0, 100, 200, 1000].flatMap(start => Array.from({ length: 50 }, (_, i) => start + i))
  const gapIndices = [0, 50, 100, 150]
  const emptyColumn = [-Infinity]
  const options = {
    x,
    values: columnsOf(x),
    emptyColumn,
    gapIndices,
    smallestStepX: 1,
    maxColumns: 2000,
    start: 0,
    end: 1099,
  }
  const at = ({ matrix }: { matrix: ArrayLike<number>[] }, ...columns: number[]) => columns.map(k => matrix[k][0])

  test('from close, every sample is in its place and every pause is empty', () => {
    const { matrix } = resampleHeatmapColumns(options)
    // `emptyColumn` is recognised by identity. In every other column, index and value agree
    // because the view starts at 0 with a step of 1.
    expect(matrix.flatMap((column, k) => (column === emptyColumn ? [] : [[k, column[0]]]))).toEqual(x.map(v => [v, v]))
    // 100 units in at most 50 columns make each of them 2 wide.
    expect(resampleHeatmapColumns({ ...options, end: 99, maxColumns: 50 })).toMatchObject({
      xStart: 0,
      xStep: 2,
      matrix: { length: 50 },
    })
  })

  test('from far, usual pauses are bridged and a long one is not', () => {
    const gapThreshold = computeGapThreshold(x, gapIndices)
    const result = resampleHeatmapColumns({ ...options, maxGapsInView: 2, gapThreshold })
    // One and a half times the median distance between burst starts: of 100, 100 and 800 that is
    // 100, so the long pause does not raise it.
    expect(gapThreshold).toBe(150)
    // The first two bursts are stretched up to the next one's start, so column 50 shows sample 25
    // and column 199 shows 149. The third is 800 from the next, beyond the threshold, and keeps
    // its own width.
    expect(at(result, 50, 199, 249, 250, 1049, 1050)).toEqual([25, 149, 249, -Infinity, 1049, -Infinity])
    expect(computeGapThreshold([0, 100, 300, 600, 1000], [0, 1, 2, 3, 4])).toBe(375)
    // A single burst has no distance to measure.
    expect(computeGapThreshold(x, [0])).toBeUndefined()
  })

  test('the burst after the view counts, so that the last pause in view is bridged too', () => {
    // The view ends before the burst at 200, yet column 198 shows the end of the burst before it.
    expect(at(resampleHeatmapColumns({ ...options, end: 199, maxGapsInView: 2 }), 198)).toEqual([149])
  })

  test('a mask leaves the source alone, and too few columns are an error', () => {
    expect(at(resampleHeatmapColumns({ ...options, mask: x.map(v => [v !== 1]) }), 0, 1)).toEqual([0, -Infinity])
    expect(options.values[1]).toEqual([1])
    expect(() => resampleHeatmapColumns({ ...options, values: columnsOf([0]) })).toThrow('outside range')
  })
})

test.each(chartColormaps)('%s is the same scale in the picture and in the bar', name => {
  const fill = heatmapFillStyle(name, { start: -50, end: 100 }, 'dB')
  const shades = listShades(name, 10)
  // Not ten, because a cyclic scale ends in the colour it began with.
  expect(new Set(shades).size).toBeGreaterThan(8)
  const colors = [-999, -50, 100, 999].map(value => unpackColor(colorOfCell(fill, value)))
  // Values at the ends and far beyond them share the end colours.
  expect(colors).toEqual([shades[0], shades[0], shades[9], shades[9]])
  expect([-Infinity, NaN].map(value => colorOfCell(fill, value))).toEqual([0, 0])
})

test('the colour range: bounds only widen, one end pushes the other, a reset returns', async () => {
  const range = ref({ start: 0, end: 10 })
  const { bounds, isChanged, setEdge, reset, format } = useColorRange(range)
  expect([bounds.value, format(2.4)]).toEqual([{ min: -5, max: 15 }, '2'])
  setEdge('end', '')
  expect(isChanged.value).toBe(false)
  setEdge('start', '20')
  // The other end follows only after the tick.
  await nextTick()
  expect(range.value).toEqual({ start: 20, end: 20 })
  reset()
  await nextTick()
  // The upper bound stays at 20, where the edge had been dragged, although the range itself is
  // back.
  expect([range.value, bounds.value, isChanged.value]).toEqual([{ start: 0, end: 10 }, { min: -5, max: 20 }, false])
  expect(useColorRange(ref({ start: 0, end: 1 })).format(1)).toBe('1.0')

  const velocities = useColorRange(ref({ start: -6, end: 6 }))
  velocities.setEdge('start', -0.5)
  velocities.setEdge('end', 0.2)
  // The decimals follow the current range: once it spans only 0.7, two are shown.
  expect([-0.5, 0.2].map(velocities.format)).toEqual(['-0.50', '0.20'])
})
