import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref, shallowReactive } from 'vue'
import { formatElapsedTime, useSampleFeed } from './use-sample-feed'

const now = Date.UTC(2026, 0, 1)
beforeEach(() => void vi.useFakeTimers({ now }))
afterEach(() => void vi.useRealTimers())

function open(data?: number, multipleData?: number[]) {
  const props = shallowReactive({
    data: data === undefined ? undefined : { ts: data },
    multipleData: multipleData?.map(ts => ({ ts })),
  })
  const times: number[] = []
  const xLineValueTime = ref(0)
  const strategy = useSampleFeed(props, { add: samples => times.push(...samples.map(s => s.ts)), xLineValueTime })
  const send = (ts: number) => ((props.data = { ts }), nextTick())
  return { times, xLineValueTime, strategy, send }
}

test('the window is set by the newest sample of a batch, the time cursor and the ticks by its first', () => {
  const { strategy, xLineValueTime } = open(undefined, [now - 500_000, now - 3000])
  expect([strategy.value.offset, strategy.value.tickFormat, xLineValueTime.value]).toEqual([
    -3000,
    'dateTime',
    now - 498_000,
  ])
  expect(open(1000).strategy.value).toMatchObject({ offset: 1000 - now, tickFormat: 'time' })
})

test('a record that comes both ways is added once, after the batch', async () => {
  expect(open(3, [1, 2, 3]).times).toEqual([1, 2, 3])
  expect(open(4, [1, 2, 3]).times).toEqual([1, 2, 3, 4])
  const { times, send } = open(undefined, [1, 2])
  for (const ts of [2, 3, NaN, 3]) await send(ts)
  expect(times).toEqual([1, 2, 3, 3])
})

test('the window stays with a late sample, and follows a clock that jumps', async () => {
  const { strategy, send } = open(now)
  const offsets = []
  vi.advanceTimersByTime(30_000)
  for (const ts of [now + 1000, now - 3_600_000, now + 90_000]) offsets.push((await send(ts), strategy.value.offset))
  expect(offsets).toEqual([0, -3_630_000, 60_000])
})

test.each([
  [90_061_000, '1d 1h 1m 1s'],
  [3_601_000, '1h 0m 1s'],
  [61_000, '1m 1s'],
  [999, '0s'],
  [-2200, '-2s'],
])('%d ms have elapsed', (ms, text) => expect(formatElapsedTime(ms)).toBe(text))
