/*
 * Checks the spectrum dashboard from its input end: spectra go in through addData or
 * addMultipleData, and the datasets, ranges and cursor readings that come out are compared with
 * means and percentages worked out by hand. Two pure helpers, the distribution and the threshold
 * polyline, are tested directly. A change of the frequency cursor or of the limits reaches the
 * data through watchers, so the first test awaits a tick before it reads the result.
 */
import { expect, test } from 'vitest'
import { nextTick, ref, type Ref } from 'vue'
import type { XYDataSet } from '../../data/xy-data-set'
import { computeDistribution } from './distribution'
import { thresholdPolyline } from './threshold-boxes'
import { useSpectrumDashboardData } from './use-spectrum-dashboard-data'

const limits = { frequency: { start: 10, end: 110 }, amplitude: { start: -50, end: 100 } }
const open = () => useSpectrumDashboardData({ axisLimits: limits })
/**
 * One beam, with bins from 10 on in steps of 1: two values lie at 10 and 11.
 */
const spectrum = (ts: number, ...values: number[]) => ({
  ts,
  frequency: values.map((_, bin) => 10 + bin),
  amplitudes: [values],
})
const beam1 = (dataset: Readonly<Ref<XYDataSet | undefined>>) => [...dataset.value!.getColumn('amplitudeBeam1')!]

test('the first spectrum settles ranges and cursors; later limits move only the amplitudes', async () => {
  const axisLimits = ref(limits)
  const data = useSpectrumDashboardData({ axisLimits })
  expect(data.xRangeBottom.value).toEqual({ start: 10, end: 110 })
  data.addData({
    ts: 0,
    frequency: [10, 12, 14],
    amplitudes: [
      [1, 2, 3],
      [4, 5, 6],
    ],
  })
  expect([data.yLineValue.value, data.yStartStepHeatMap]).toEqual([12, { start: 10, step: 2 }])
  expect(data.yData.value).toEqual([
    { name: 'Beam 1', values: [2] },
    { name: 'Beam 2', values: [5] },
  ])

  // 99 is far past the last bin, so the reading is clamped to the one at 14, where beam 2 has 6.
  data.xLineValueFrequency.value = 99
  axisLimits.value = { frequency: { start: 0, end: 1 }, amplitude: { start: 0, end: 20 } }
  await nextTick()
  expect(data.yData.value?.[1].values).toEqual([6])
  expect([data.xRangeTop.value, data.axisAmplitudeRangeBottom.value]).toEqual([
    { start: 10, end: 14 },
    { start: 0, end: 20 },
  ])
})

test('the window holds exactly 60 seconds, and a missing bin spoils no mean', () => {
  const data = open()
  // The sample at 0 is exactly 60 s old and still counts: (3 + 6 + 9) / 3 = 6. The -Infinity is
  // left out of sum and count: (10 + 20) / 2 = 15.
  data.addMultipleData([spectrum(0, 3, -Infinity), spectrum(30_000, 6, 10), spectrum(60_000, 9, 20)])
  expect(beam1(data.datasetAvgLast60)).toEqual([6, 15])
  // Now the sample at 0 falls out: (6 + 9 + 12) / 3 = 9, while the cumulative mean keeps it: 30 /
  // 4 = 7.5.
  data.addData(spectrum(61_000, 12, 30))
  expect([beam1(data.datasetAvgLast60), beam1(data.datasetAvgCumulative)]).toEqual([
    [9, 20],
    [7.5, 20],
  ])
  data.addData(spectrum(200_000, 1, 2))
  expect(beam1(data.datasetAvgLast60)).toEqual([1, 2])
})

test('after a clock that was set back, the window holds no time twice', () => {
  const data = open()
  data.addMultipleData([spectrum(0, 0), spectrum(1000, 3)])
  // Only the second run counts, (1 + 3 + 8) / 3 = 4. With the first run still in the window it
  // would be 3.
  data.addMultipleData([spectrum(0, 1), spectrum(1000, 3), spectrum(2000, 8)])
  expect(beam1(data.datasetAvgLast60)).toEqual([4])
})

test('the slice is the spectrum under the time cursor at any rate, and stays when the cursor leaves the history', () => {
  const data = open()
  // The time cursor starts at 2000 ms, and 40 * 50 = 2000.
  data.addMultipleData(Array.from({ length: 100 }, (_, i) => spectrum(i * 50, i, 0)))
  expect(beam1(data.atTimeDataset)).toEqual([40, 0])
  data.xLineValueTime.value = 60_000
  data.addData(spectrum(5000, 100, 0))
  expect(beam1(data.atTimeDataset)).toEqual([40, 0])
})

test('the time series follows its cursor with the next spectrum, and holds copies', () => {
  const data = open()
  // The first spectrum puts the cursor on the middle bin, 11. At 10.5 the lower bin is taken, and
  // its old value is still 1 although the caller's array was zeroed.
  const reused = spectrum(0, 1, 2, 3)
  data.addData(reused)
  reused.amplitudes[0].fill(0)
  data.yLineValue.value = 10.5
  expect(beam1(data.atRangeDataset)).toEqual([2])
  data.addData(spectrum(1000, 11, 5, 6))
  expect(beam1(data.atRangeDataset)).toEqual([1, 11])
  expect(beam1(data.histogramDataset)).toEqual([50, 0, 0, 0, 0, 0, 0, 0, 0, 50])
})

test('a distribution spans all beams, and each beam sums to 100', () => {
  // The span 0 to 10 comes from all beams together, so the lone 10 lands in the last bar. NaN is
  // not counted, and a beam of nothing else stays at 0.
  const { x, percentages } = computeDistribution([[0, 1.05, NaN], [10], [NaN]])
  expect([x[1], x[9]]).toEqual([10 / 9, 10])
  expect(percentages.map(bars => bars.join(' '))).toEqual([
    '50 50 0 0 0 0 0 0 0 0',
    '0 0 0 0 0 0 0 0 0 100',
    '0 0 0 0 0 0 0 0 0 0',
  ])
  expect(computeDistribution([[5, 5]])).toEqual({
    x: Array(10).fill(5),
    percentages: [[0, 0, 0, 0, 0, 100, 0, 0, 0, 0]],
  })
})

test.each([
  [5, { start: 0, end: 100 }, { x: [0, 45, 45, 55, 55, 100], y: [-10, -10, 20, 20, -10, -10] }],
  [80, { start: 0, end: 100 }, { x: [0, 0, 0, 100, 100, 100], y: [-10, -10, 20, 20, -10, -10] }],
  [NaN, { start: 0, end: 100 }, { x: [0, 50, 50, 50, 50, 100], y: [0, 0, 0, 0, 0, 0] }],
  [5, { start: 100, end: 0 }, undefined],
])('a threshold box of radius %d over %j', (thresholdBoxRadius, range, polyline) => {
  const state = { showThresholdBox: true, thresholdBoxFloor: -10, thresholdBoxRoof: 20, thresholdBoxRadius }
  expect(thresholdPolyline(state, range)).toEqual(polyline)
})
