/*
 * Checks how chart axes are tied to reactive values: a shared range, limits and defaults, a window
 * that scrolls with the clock, category names and a reset. Real axes are used without drawing a
 * chart; the tests play the part of the drawing loop by calling `follow` with the extent of the
 * data and `advance` with a time. Changes made to a ref reach the axes after a tick, hence the
 * `nextTick` calls before the expectations. The clock is faked, so that windows can be given as
 * offsets from a fixed time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref, watch } from 'vue'
import type { AxisRange } from '../chart-types'
import { ChartAxis } from '../plot/axis'
import type { Chart } from '../plot/chart'
import { bindAxisConfig, bindAxisRange, bindScrollingInterval, setCategoryTicks, useChartReset } from './axis-bindings'

const now = 1_800_000_000_000
// Fake timers leave promises alone, so `nextTick` still resolves while the clock stands still.
beforeEach(() => void vi.useFakeTimers({ now }))
afterEach(() => void vi.useRealTimers())

test('axes that share a range follow each other without an echo', async () => {
  const range = ref<AxisRange>({ start: 60, end: 0 })
  const [first, second] = [new ChartAxis(), new ChartAxis()]
  const onWrite = vi.fn()
  // A synchronous watcher counts every single write. The default one would merge writes of the
  // same tick and hide an echo.
  watch(range, onWrite, { flush: 'sync' })
  bindAxisRange(first, range)
  const unbind = bindAxisRange(second, range)

  first.setInterval({ start: 30, end: 10 })
  await nextTick()
  expect(second.interval).toEqual({ start: 30, end: 10 })
  // The one write comes from the first axis; the second takes the range over without writing it
  // back.
  expect(onWrite).toHaveBeenCalledOnce()

  // An unusable range is ignored by the axes and not corrected in the value: the second write
  // counted is this one.
  range.value = { start: NaN, end: 5 }
  await nextTick()
  expect(first.interval).toEqual({ start: 30, end: 10 })
  expect(onWrite).toHaveBeenCalledTimes(2)

  unbind()
  range.value = { start: 1, end: 2 }
  await nextTick()
  // Only the second axis was unbound, so the first follows to 2 and the second keeps its 10.
  expect([first.interval.end, second.interval.end]).toEqual([2, 10])
})

// The data reach from 3 to 7. A default that sets just the start leaves the end to the data, while
// limits without a default are shown in full.
test.each([
  ['the data', {}, { start: 3, end: 7 }],
  ['a default with an open end', { intervalDefault: { start: 0 } }, { start: 0, end: 7 }],
  ['its limits', { intervalLimits: { start: 0, end: 100 } }, { start: 0, end: 100 }],
])('an axis follows %s until it is set, and again after a fit', async (_, config, expected) => {
  const axis = new ChartAxis()
  bindAxisConfig(axis, config)
  // The ref is empty, so nothing sets the axis and it is free to follow.
  bindAxisRange(axis, ref())
  const follow = () => (axis.follow(() => ({ start: 3, end: 7 })), axis.interval)
  // A narrower extent comes first, to show that the axis goes along when the data grow from 4 to
  // 7.
  axis.follow(() => ({ start: 3, end: 4 }))
  await nextTick()
  expect(follow()).toEqual(expected)
  axis.setInterval({ start: 1, end: 2 })
  expect(follow()).toEqual({ start: 1, end: 2 })
  axis.fit()
  expect(follow()).toEqual(expected)
})

test('a range beyond the limits is corrected in the value too, and a fit keeps an axis inverted', async () => {
  const axis = new ChartAxis()
  const range = ref({ start: 150, end: 20 })
  // The empty default leaves both ends to the data; limits alone would make the fit show 0 to 100.
  bindAxisConfig(axis, { intervalLimits: { start: 0, end: 100 }, intervalDefault: {} })
  bindAxisRange(axis, range)
  // Corrected during the binding itself, without a tick. The start stays above the end, which is
  // what makes the axis inverted.
  expect(range.value).toEqual({ start: 100, end: 20 })
  axis.fit()
  axis.follow(() => ({ start: 3, end: 7 }))
  expect(range.value).toEqual({ start: 7, end: 3 })
})

test('a scrolling window trails the clock, moves by whole pixels, pauses, and takes its span from a zoom', async () => {
  const axis = new ChartAxis()
  const [interval, isPaused] = [ref(60_000), ref(false)]
  // 60,000 ms on 600 pixels make 100 ms per pixel.
  axis.lengthPx = 600
  bindScrollingInterval(axis, interval, isPaused, 5000)
  expect(axis.interval).toEqual({ start: now + 4800 - 60_000, end: now + 4800 })

  const onMove = vi.fn()
  axis.on('intervalchange', onMove)
  // 101 calls cover 1,000 ms, which is ten pixels, so just ten of them move the axis.
  for (let ms = 0; ms <= 1000; ms += 10) axis.advance(now + ms)
  expect(onMove).toHaveBeenCalledTimes(10)

  vi.advanceTimersByTime(1000)
  isPaused.value = true
  interval.value = 10_000
  await nextTick()
  axis.advance(now + 9000)
  // The pause froze the end at 1,000 + 4,800 ms after `now`. The new span moves the start only,
  // and the later `advance` has no effect.
  expect(axis.interval).toEqual({ start: now + 5800 - 10_000, end: now + 5800 })

  axis.setInterval({ start: now - 30_000, end: now })
  isPaused.value = false
  await nextTick()
  axis.advance(now + 20_000)
  // The range set during the pause is 30,000 ms long and becomes the span with which scrolling
  // goes on.
  expect(interval.value).toBe(30_000)
  expect(axis.interval).toEqual({ start: now + 24_800 - 30_000, end: now + 24_800 })
})

test('a window that was not drawn for a while is paused at the present', async () => {
  const [axis, isPaused] = [new ChartAxis(), ref(false)]
  bindScrollingInterval(axis, ref(60_000), isPaused, 200)
  // Time passes without any `advance`, so the axis still has its old window when the pause begins.
  vi.advanceTimersByTime(300_000)
  isPaused.value = true
  await nextTick()
  expect(axis.interval.end).toBe(now + 300_000)
})

test('charts that share their paused window stand together, also one that is made during the pause', async () => {
  const [interval, isPaused, pausedRange] = [ref(60_000), ref(false), ref<AxisRange>()]
  // Each chart has an axis of its own, but all share the same three refs.
  const open = () => {
    const axis = new ChartAxis()
    bindScrollingInterval(axis, interval, isPaused, 200, pausedRange)
    return axis
  }
  const axes = [open()]
  isPaused.value = true
  await nextTick()
  vi.advanceTimersByTime(30_000)
  axes.push(open())
  const readAll = () => axes.map(axis => (axis.advance(Date.now()), axis.interval))
  // The second axis was made 30 seconds into the pause and still gets the window from its
  // beginning.
  expect(readAll()).toEqual(Array(2).fill({ start: now - 60_000, end: now }))

  axes[1].setInterval({ start: now - 90_000, end: now - 80_000 })
  await nextTick()
  // Zooming one paused chart moves the other too, and the shared span becomes 90,000 - 80,000 =
  // 10,000 ms.
  expect([...readAll(), { end: interval.value }]).toMatchObject([
    { end: now - 80_000 },
    { end: now - 80_000 },
    { end: 10_000 },
  ])
  isPaused.value = false
  await nextTick()
  expect(readAll()).toEqual(Array(2).fill({ start: now + 20_000, end: now + 30_000 }))
  isPaused.value = true
  await nextTick()
  // A new pause starts from the present, not from the window of the previous pause.
  expect(readAll()[0].end).toBe(now + 30_000)
})

test('a category axis names the nearest category', () => {
  const axis = new ChartAxis()
  setCategoryTicks(axis, ['A', 'B', 'C'])
  axis.follow(() => undefined)
  // Categories sit at 0, 1 and 2, with a margin of 0.15 at both ends. No data are needed for that.
  expect(axis.interval).toEqual({ start: expect.closeTo(-0.15), end: expect.closeTo(2.15) })
  // 1.4 is nearest to index 1, "B"; 3.2 is nearest to 3, where there is no category, so the text
  // is empty.
  expect([axis.formatValue(1.4), axis.formatValue(3.2)]).toEqual(['B', ''])
})

test('a reset shows data that lie outside the default interval, and all categories', async () => {
  const [x, y] = [new ChartAxis(), new ChartAxis()]
  const follow = () => [x, y].forEach(axis => axis.follow(() => ({ start: 18, end: 19 })))
  setCategoryTicks(x, ['A', 'B'])
  bindAxisConfig(y, { intervalDefault: { start: -5, end: 17 } })
  // The cast is enough because the reset is given just the two axes here.
  await useChartReset({}).resetChart({ x, y } as Chart)
  follow()
  expect([x.interval, y.interval]).toEqual([x.defaultInterval, { start: 18, end: 19 }])
  y.follow(() => ({ start: 18.5, end: 20 }))
  // After the reset the interval grows with the data but does not shrink: the end moves to 20, the
  // start stays at 18 although the data now begin at 18.5.
  expect(y.interval).toEqual({ start: 18, end: 20 })
  y.fit()
  follow()
  // An ordinary fit returns to the default, even though the data lie outside it.
  expect(y.interval).toEqual({ start: -5, end: 17 })
})

test('a reset puts back copies, but leaves a line that had no value', async () => {
  const values = { xLineValue: ref<number>(), xBandValue: ref({ start: 1, end: 2 }) }
  // The initial values are taken here, so this has to come before the changes.
  const { resetChart } = useChartReset(values)
  values.xLineValue.value = 5
  // Changed inside the object, so the reset can restore 2 only from a copy.
  values.xBandValue.value.end = 9
  await resetChart()
  expect([values.xLineValue.value, values.xBandValue.value]).toEqual([5, { start: 1, end: 2 }])
})
