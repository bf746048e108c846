/*
 * Checks how the sensor charts merge batches, follow the instrument's clock and place their time
 * axis, and how long a history or a burst is. The chart tests run the composable through `setUp`
 * with a header ref, so that a test can change the clock's offset midway.
 */
import { expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import { setUp } from '../test-bench'
import { findSeparateBurst } from './burst'
import { historyLengthFromSetting, useHistoryCharts } from './history-charts'

const dates = (...times: number[]) => times.map(time => new Date(time))

function createCharts() {
  const header = ref('GETCLOCKSTR,OFFSET="+00:00"')
  const params = { yTitle: '', yUnit: '', seriesLabels: ['a'] }
  const charts = setUp(
    () => useHistoryCharts({ historyChartParams: [params, params], xTitle: '' }),
    () => header.value,
  )
  // Without this `updateData` throws.
  charts.createDashboard()
  const read = (column: string) => charts.sensorCharts.value.map(({ dataset }) => [...dataset.getColumn(column)!])
  return { charts, header, read }
}

test('overlapping batches add each sample once, chart by chart', () => {
  const { charts, read } = createCharts()
  charts.updateData([[[10, 20]], [[]]], dates(1, 2))
  // Time 2 comes again, so the first chart takes 30 alone. The second was empty before and still
  // takes both values.
  charts.updateData([[[20, 30]], [[2, 3]]], dates(2, 3))
  expect(read('y0')).toEqual([
    [10, 20, 30],
    [2, 3],
  ])
  expect(() => charts.updateData([[[1]], [[]]], dates(4, 5))).toThrow('do not match sample count')
  expect(() => charts.updateData([[[1]]], dates(4))).toThrow('does not match dashboards')
})

test('another clock empties the charts and moves their axis, also backwards', async () => {
  const { charts, header, read } = createCharts()
  const now = Date.now()
  charts.updateData([[[1]], [[]]], dates(now))
  header.value = 'GETCLOCKSTR,OFFSET="+01:00"'
  // The watcher that empties the charts runs only after this tick.
  await nextTick()
  // One hour earlier than the first sample: without the clearing it would be dropped as already
  // seen.
  charts.updateData([[[2]], [[]]], dates(now))
  expect(read('x')[0]).toEqual([now - 3_600_000])
  // A precision of -4 allows 5000 ms either way, which absorbs the time the test takes.
  expect(charts.sensorCharts.value[0].xAxisStrategy.offset).toBeCloseTo(-3_600_000, -4)
})

test('charts that were opened minutes after a record still show the next one', () => {
  const { charts } = createCharts()
  charts.updateData([[[1]], [[]]], dates(Date.now() - 500_000))
  charts.updateData([[[2]], [[]]], dates(Date.now()))
  expect(charts.sensorCharts.value[0].xAxisStrategy.offset).toBeCloseTo(0, -4)
})

test('the lowest chart that is shown has the time axis', () => {
  const { charts } = createCharts()
  charts.showCharts([true, false])
  expect(charts.sensorCharts.value.map(({ xAxis }) => xAxis.isVisible)).toEqual([true, false])
})

test('the history is long enough for the interval, or one burst long', () => {
  expect([9.9, 10, 100, 100.5].map(historyLengthFromSetting)).toEqual([60, 600, 600, 6000])
  const burst = { numSamples: 2048, samplingRate: 4, duration: 10, measurementInterval: 60 }
  // 2048 samples at 4 per second last 512 s, less than the interval of 3600 s; with an interval of
  // 512 s there is no rest.
  expect(findSeparateBurst('welm2', { plan: { burstInterval: 3600 }, burst })).toEqual({
    seconds: 512,
    sampleCount: 2048,
  })
  expect(findSeparateBurst('welm2', { plan: { burstInterval: 512 }, burst })).toBeUndefined()
  // Here `duration` counts instead: 10 s at 8 per second make 80 samples.
  expect(findSeparateBurst('pellix2', { plan: {}, burst, velocity: { samplingRate: 8 } })).toEqual({
    seconds: 10,
    sampleCount: 80,
  })
})
