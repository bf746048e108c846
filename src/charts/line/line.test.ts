/*
 * Tests how lines are traced, fitted to an axis, masked and summarised, with small columns whose
 * results can be worked out by hand. The tracing tests record the pen calls instead of drawing,
 * and the later ones share a single data set, so a change to its numbers touches several
 * expectations at once.
 */
import { expect, test } from 'vitest'
import type { LineMapping } from '../chart-types'
import { XYDataSet } from '../data/xy-data-set'
import type { Chart, ChartLayer } from '../plot/chart'
import { addLine } from './line-layer'
import { applyLineMask } from './line-mask'
import { summarise } from './statistics'
import { findVisibleSamples, traceLine } from './trace-line'

/** The pieces of the line, at one pixel per unit. */
function trace(x: number[], y: number[], interval: { start: number; end: number }, isThinned: boolean) {
  // With the offset equal to the start and a factor of 1, a pixel position is the value itself.
  const along = { values: x, interval, offset: interval.start, factor: 1 }
  const across = { values: y, interval: { start: 0, end: 1 }, offset: 0, factor: 1 }
  const pieces: number[][] = []
  traceLine(along, across, findVisibleSamples(along), isThinned, {
    start: (_, value) => pieces.push([value]),
    lineTo: (_, value) => pieces.at(-1)!.push(value),
    end() {},
  })
  return pieces
}

test('a line breaks at what is not finite, and reaches one sample beyond the view', () => {
  const x = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]
  const y = [0, 1, 2, NaN, 4, -Infinity, 6, 7, 8, 9]
  // The view takes in samples 2 to 7, and one more on either side makes 1 to 8. Those at 3 and 5
  // are not finite, which leaves three pieces.
  expect(trace(x, y, { start: 1.5, end: 7.5 }, false)).toEqual([[1, 2], [4], [6, 7, 8]])
  expect(trace(x, y, { start: 7.5, end: 1.5 }, false)).toHaveLength(3)
})

test('thinning keeps every spike and every gap', () => {
  const x = Array.from({ length: 10_000 }, (_, i) => i / 1000)
  // 1000 samples share a pixel here. The spikes at 1234 and 1240 fall in the same one, so both its
  // highest and its lowest value must survive.
  const y = x.map((_, i) => ({ 1234: 99, 1240: -99, 7777: NaN })[i] ?? Math.sin(i))
  const pieces = trace(x, y, { start: 0, end: 10 }, true)
  expect(pieces).toHaveLength(2)
  expect(pieces.flat().length).toBeLessThanOrEqual(44)
  expect(pieces[0]).toEqual(expect.arrayContaining([99, -99]))
})

const dataset = new XYDataSet({ schema: { x: {}, y: {}, mask: { storage: Uint8Array } } })
// The flags 2 and 255 are truthy without being 1, and the 50 lies far outside the views that
// should not see it.
dataset.setSamples({ x: [0, 1, 2, 3, 4], y: [1, 2, 3, NaN, 50], mask: [1, 0, 2, 255, 1] })

test.each([
  [true, 3],
  [false, 50],
])('with scrolling %s, an axis that follows a line reaches up to %d', (isScrolling, end) => {
  const layers: ChartLayer[] = []
  // Just the parts of a chart that addLine and findExtent touch here; the layer is caught so that
  // it can be asked directly.
  const chart = {
    x: { isScrolling, interval: { start: 0, end: 1 } },
    addLayer: (layer: ChartLayer) => layers.push(layer),
  }
  addLine(chart as unknown as Chart, { dataset, mapping: { x: 'x', y: 'y' }, color: 'red' })
  // A view of 0 to 1 reaches one sample further, to x = 2, where y is 3. Without scrolling the
  // whole column counts, and NaN is skipped on the way to 50.
  expect(layers[0].findExtent?.('y')).toEqual({ start: 1, end })
})

test('only a flag of 1 shows its point', () => {
  const mapping = { x: 'x', y: 'y', mask: 'mask' }
  expect([...applyLineMask(dataset, mapping, true).getColumn('y__masked')!]).toEqual([1, NaN, NaN, NaN, 50])
  expect(applyLineMask(dataset, mapping, false)).toBe(dataset)
})

// The rows follow the order of the checks: the first breaks several rules at once, and the message
// names the earliest.
test.each<[LineMapping, string]>([
  [{ x: 'none', y: 1, mask: 'none' }, 'mask enabled but x data not found in dataset'],
  [{ x: 'x', y: 1, mask: 'none' }, 'mask enabled but not found in dataset'],
  [{ x: 'x', y: 1, mask: 'y' }, 'line mask must be stored as Uint8Array'],
  [{ x: 'x', y: 1, mask: 'mask' }, 'line mask is not supported for constant values'],
  [{ x: 'x', y: 'none', mask: 'mask' }, 'mask enabled but y data not found in dataset'],
])('a mask with %j is refused', (mapping, message) => {
  expect(() => applyLineMask(dataset, mapping, true)).toThrow(message)
})

test('statistics are those of a population, over the finite values in view', () => {
  // At x = 0 to 3 the finite values are 1, 2 and 3. Their squared deviations add up to 2, and the
  // root of 2 / 3 is 0.8165; dividing by 2 instead would give 1.
  const expected = { mean: 2, stdDev: expect.closeTo(0.8165, 4) }
  expect(summarise(dataset, 'x', 'y', { start: 0, end: 3 })).toEqual(expected)
  expect(summarise(dataset, 'x', 'y', { start: 3, end: 0 })).toEqual(expected)
  // With the columns exchanged, y values of 2, 3 and 50 are in view, at x = 1, 2 and 4.
  expect(summarise(dataset, 'y', 'x', { start: 2, end: 60 }).mean).toBeCloseTo(7 / 3)
  // The one sample in this view is the NaN at x = 3.
  expect(summarise(dataset, 'x', 'y', { start: 2.2, end: 3.8 })).toEqual({ mean: null, stdDev: null })
  expect(summarise(dataset, 'x', 8, { start: 0, end: 3 })).toEqual({ mean: null, stdDev: null })
})
