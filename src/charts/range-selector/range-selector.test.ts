/*
 * Drives the range selection without a component, by changing its props and calling its functions,
 * and compares the list of reports to the owner. Times are written as seconds after `zero`, so a
 * report reads as a pair of small numbers, or as an empty list for all the data. The last case
 * checks the merging of series and the clamping of a range directly.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { nextTick, shallowReactive } from 'vue'
import { buildRangeSelectorDataset, clampRangeInto, toRangeFieldText, type TimedValue } from './range-selector-data'
import { useRangeSelection } from './use-range-selection'

// The fields show the clock of the records, whatever that of this computer.
beforeAll(() => void vi.stubEnv('TZ', 'Asia/Tokyo'))
afterAll(() => void vi.unstubAllEnvs())

/**
 * The 250 ms are there because the fields show whole seconds: a time typed in lands a quarter of a
 * second before the sample of the same second.
 */
const zero = Date.UTC(2026, 0, 10, 12, 0, 0, 250)
const at = (seconds: number) => new Date(zero + seconds * 1000)
const pairs = (...values: number[]) => values.map((value, i): TimedValue => [at(i * 10), value])

/** With an owner that hands back what it is told. */
function open(data: TimedValue[], range?: Date[]) {
  const props = shallowReactive({ data, range })
  const reports: number[][] = []
  // The data are loaded during this call, so the first report is already in the list when `open`
  // returns.
  const selector = useRangeSelection(props, reported => {
    reports.push(reported.map(date => (+date - zero) / 1000))
    props.range = reported
  })
  return { props, reports, ...selector }
}

test('ticking the box picks the time in the water, clearing it everything', async () => {
  const { reports, setRangeSelected, ratio } = open(pairs(1, 5, 5, 1))
  setRangeSelected(true)
  await nextTick()
  expect(ratio.value).toBeCloseTo(1 / 3)
  setRangeSelected(false)
  await nextTick()
  // One report each for loading, ticking and clearing. A further one would mean that a range
  // handed back had been taken for a new one.
  expect(reports).toEqual([[], [10, 20], []])
})

test('with a NaN in the data, the box stays ticked over the full range', async () => {
  const { reports, setRangeSelected, isRangeSelected } = open(pairs(1, 5, NaN, 1))
  setRangeSelected(true)
  await nextTick()
  // The range handed back equals the full one, and treating it as new would clear the box.
  expect([isRangeSelected.value, reports.at(-1)]).toEqual([true, [0, 30]])
})

test('the threshold is that of the thinned series, the ends are those of the full one', () => {
  const values = Array.from({ length: 5000 }, (_, i) => (i === 2 ? 1000 : i > 1001 && i < 4002 ? 10 : 0))
  const { reports, setRangeSelected, shownSeries } = open(pairs(...values))
  setRangeSelected(true)
  expect(shownSeries.value[0].data).toHaveLength(1000)
  // Thinning drops the lone 1000 at index 2, so the threshold is half of 10. In the full series
  // index 2 is the first above 5 and index 4001 the last; half of 1000 would have left index 2
  // alone.
  expect(reports.at(-1)).toEqual([20, 40_010])
})

test.each([
  [
    [at(5), at(15)],
    [5, 15],
  ],
  [
    [at(25), at(35)],
    [20, 30],
  ],
  [[at(-5), at(50)], []],
])('a given range is brought inside the data', (range, reported) => {
  expect(open(pairs(1, 5, 5, 1), range).reports).toEqual([reported])
})

test('fields and arrows move an end only to a time that exists and keeps the order', () => {
  const { reports, texts, commitText, step } = open(pairs(1, 5, 5, 1), [at(10), at(11)])
  // This would put the start on the end, at 11, so it is refused and reports nothing.
  step('start', 1)
  for (const text of ['2026-02-30 10:00:00', 'soon', toRangeFieldText(at(20)), toRangeFieldText(at(10))]) {
    texts.start = text
    commitText('start')
    expect(texts.start).toBe('2026-01-10 12:00:10')
  }
  texts.end = '2026-01-10 12:00:25'
  commitText('end')
  step('start', -1)
  expect(reports).toEqual([
    [10, 11],
    [10, 24.75],
    [9, 24.75],
  ])
})

test('data that go away leave the empty state', async () => {
  const { props, texts, isRangeSelected, ratio } = open(pairs(1, 5, 5, 1), [at(10), at(11)])
  props.data = []
  await nextTick()
  expect([texts.start, isRangeSelected.value, ratio.value]).toEqual(['', false, 1])
})

test('series are merged over all their times', () => {
  const { dataset, range } = buildRangeSelectorDataset([
    { label: 'a', data: pairs(1, 2) },
    { label: 'empty', data: [] },
    {
      label: 'b',
      data: [
        [at(5), 3],
        [at(10), 4],
        [at(10), 5],
      ],
    },
  ])
  // The empty series is dropped before the columns are numbered, and of two values at the same
  // time the later one stays.
  expect(['value0', 'value1'].map(key => [...dataset.getColumn(key)!])).toEqual([
    [1, NaN, 2],
    [NaN, 3, 5],
  ])
  expect(clampRangeInto({ start: zero - 3000, end: zero + 1000 }, range!)).toEqual({ start: zero, end: zero + 4000 })
})
