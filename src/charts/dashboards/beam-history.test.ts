/*
 * Checks how much `BeamHistory` keeps as samples arrive, and how it handles a pause, overlapping
 * samples and a change of cursor.
 */
import { expect, test } from 'vitest'
import { BeamHistory } from './beam-history'

const axis = Float64Array.of(0, 1)
const view = { cursor: 0, spanMs: 60_000, isPaused: false }

/**
 * Also checks that both datasets hold the same times, so each use of `feed` tests that too.
 */
function timesOf(history: BeamHistory) {
  const times = [...history.atRangeDataset.getColumn('ts')!]
  expect(history.heatMapDataset.readBack().data.x).toEqual(times)
  return times
}

function feed(history: BeamHistory, [from, to]: number[], binCount: number, more = {}) {
  const beams = [new Float32Array(binCount)]
  for (let second = from; second < to; second++) history.add([{ ts: second * 1000, axis, beams }], { ...view, ...more })
  const times = timesOf(history)
  return (times.at(-1)! - times[0]) / 1000
}

// Samples are a second apart, so 10,000 of them span 9999 seconds. In the last case each takes 2
// ** 20 floats of 4 bytes, 4 MiB; 128 fill 512 MiB and span 127.
test.each([
  ['ten thousand small samples, however old', 2, 60_000, 9999],
  ['large ones for little more than the visible span', 200_000, 60_000, 71],
  ['a long span whole', 100_000, 900_000, 911],
  ['no more than half a gigabyte', 2 ** 20, 900_000, 127],
])('keeps %s', (_, binCount, spanMs, seconds) => {
  expect(feed(new BeamHistory(['beam']), [0, 10_100], binCount, { spanMs })).toBe(seconds)
})

test('what a paused window shows stays until it goes on', () => {
  const history = new BeamHistory(['beam'])
  feed(history, [0, 100], 200_000)
  // The pause begins with 28 to 99 kept. Nothing is dropped until 299 arrives, and 299 - 28 is
  // 271.
  expect(feed(history, [100, 300], 200_000, { isPaused: true })).toBe(271)
  expect(feed(history, [300, 301], 200_000)).toBe(71)
})

test('samples from the past replace what they overlap, and another cursor rewrites the series', () => {
  const history = new BeamHistory(['beam'])
  const samples = (...times: number[]) => times.map(ts => ({ ts, axis, beams: [Float32Array.of(ts, -ts)] }))
  history.add(samples(1, 2, 3, 4), view)
  history.add(samples(3, 4, 5), view)
  expect(timesOf(history)).toEqual([1, 2, 3, 4, 5])
  // Cursor 1 picks the second value of each sample, also for the five that were added with cursor
  // 0.
  history.add(samples(6), { ...view, cursor: 1 })
  expect([...history.atRangeDataset.getColumn('beam')!]).toEqual([-1, -2, -3, -4, -5, -6])
})
