/*
 * Checks how samples given as props are handed on, and how the window's offset and the time cursor
 * follow them. The clock is faked, so an offset, which is the newest sample's time minus now, can
 * be compared exactly. Each test opens a feed, replaces its props and waits a tick for the
 * watcher.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref, shallowReactive } from 'vue'
import { formatElapsedTime, useSampleFeed } from './use-sample-feed'

const now = Date.UTC(2026, 0, 1)
beforeEach(() => void vi.useFakeTimers({ now }))
afterEach(() => void vi.useRealTimers())

function open(data?: number, multipleData?: number[], followsNewest = false) {
  // Shallow is enough, since the feed watches for a new object and not for changes within one.
  const props = shallowReactive({
    data: data === undefined ? undefined : { ts: data },
    multipleData: multipleData?.map(ts => ({ ts })),
  })
  const times: number[] = []
  const xLineValueTime = ref(0)
  const strategy = useSampleFeed(props, {
    add: samples => times.push(...samples.map(s => s.ts)),
    xLineValueTime,
    followsNewest: () => followsNewest,
  })
  // Returns the promise of the next tick: the feed has run once it is awaited.
  const send = (ts: number) => ((props.data = { ts }), nextTick())
  const sendBatch = (...batch: number[]) => ((props.multipleData = batch.map(ts => ({ ts }))), nextTick())
  return { times, xLineValueTime, strategy, send, sendBatch }
}

test('the window is set by the newest sample of a batch, the time cursor and the ticks by its first', () => {
  // The cursor starts 2000 ms after the first sample: 500,000 - 2000 = 498,000 before now.
  const { strategy, xLineValueTime } = open(undefined, [now - 500_000, now - 3000])
  expect([strategy.value.offset, strategy.value.tickFormat, xLineValueTime.value]).toEqual([
    -3000,
    'dateTime',
    now - 498_000,
  ])
  // 1000 ms lies before the year 2000, so it is shown as elapsed time.
  expect(open(1000).strategy.value).toMatchObject({ offset: 1000 - now, tickFormat: 'time' })
})

test('the newest sample is added after the batch, and one without a time not at all', async () => {
  const { times, send } = open(4, [1, 2, 3])
  for (const ts of [5, NaN]) await send(ts)
  expect(times).toEqual([1, 2, 3, 4, 5])
})

test('the time cursor follows the newest sample where no heatmap sets it, after a batch too', async () => {
  // Without followsNewest the cursor stays at 1000 + 2000 = 3000 whatever comes later.
  const cursors = [true, false].map(async followsNewest => {
    const { xLineValueTime, send, sendBatch } = open(undefined, [1000, 9000], followsNewest)
    const seen = [xLineValueTime.value]
    for (const sent of [() => send(10_000), () => sendBatch(11_000, 20_000)]) {
      await sent()
      seen.push(xLineValueTime.value)
    }
    return seen
  })
  expect(await Promise.all(cursors)).toEqual([
    [9000, 10_000, 20_000],
    [3000, 3000, 3000],
  ])
})

test('the window stays with a late sample, and follows a clock that jumps', async () => {
  const { strategy, send } = open(now)
  const offsets = []
  vi.advanceTimersByTime(30_000)
  // The window now ends at now + 30,000. A sample at now + 1000 is late but no jump, so the offset
  // stays 0. An hour back gives -3,600,000 - 30,000, and 90,000 lies more than 5000 past the end,
  // which gives 60,000.
  for (const ts of [now + 1000, now - 3_600_000, now + 90_000]) offsets.push((await send(ts), strategy.value.offset))
  expect(offsets).toEqual([0, -3_630_000, 60_000])
})

// With no part above 0, as for 999 ms, the last part is kept, so the text is never empty.
test.each([
  [90_061_000, '1d 1h 1m 1s'],
  [3_601_000, '1h 0m 1s'],
  [61_000, '1m 1s'],
  [999, '0s'],
  [-2200, '-2s'],
])('%d ms have elapsed', (ms, text) => expect(formatElapsedTime(ms)).toBe(text))
