/*
 * Checks how live records are kept in rings and handed to subscribers. Records go in with addData
 * at any moment, but subscribers see them only when the refresh timer fires, so most tests add
 * numbered records, advance a fake clock and compare the numbers that arrive. The store is made
 * anew for each test with rings of four, small enough to overflow after a few records. The last
 * two tests use larger rings to check memory.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { createLiveDataStore, type LiveDataStore } from './live-data-store'
import { RecordRingBuffer, type LiveRecord } from './record-ring-buffer'

/**
 * The number n identifies a record in the results. The extra fields are spread last, so a test can
 * replace any default, even toObject.
 */
const record = (n: number, more: object = {}): LiveRecord & object => ({
  className: 'Echo',
  id: 28,
  isValid: true,
  toObject: () => ({ n, dateTime: new Date(n) }),
  ...more,
})

/**
 * The end is exclusive: numbers(3, 5) gives 3 and 4.
 */
const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => from + i)

let store: LiveDataStore
const add = (from: number, to: number) => numbers(from, to).forEach(n => store.addData(record(n)))
/**
 * Equal to the store's period below, so one call brings exactly one refresh.
 */
const refresh = () => vi.advanceTimersByTime(500)

beforeEach(() => {
  // Must come before start, or the store would run on the real clock.
  vi.useFakeTimers()
  store = createLiveDataStore([new RecordRingBuffer('Echo', 4), new RecordRingBuffer('Text', 4)], 500)
  store.start()
})

afterEach(() => {
  // The store stops while the fake clock is still installed, the one its timer was made with.
  store.stop()
  vi.useRealTimers()
})

describe('ring', () => {
  // Totals of 4 and 5 lie on both sides of the first overwrite. After 13 records, 9 to 12 remain.
  test.each([1, 3, 4, 5, 13])('keeps the newest of %i records, oldest first', total => {
    add(0, total)
    expect(store.readRaw('Echo').n).toEqual(numbers(Math.max(0, total - 4), total))
  })

  // After ten records the ring of four holds 6 to 9. Indexes count from the first record ever
  // added and the end is exclusive, so 2 to 8 yields 6 and 7. Overwritten records are left out
  // silently, whereas an index past the newest record throws.
  test.each<[string, number, number | undefined, number[] | string]>([
    ['part', 7, 9, [7, 8]],
    ['partly overwritten', 2, 8, [6, 7]],
    ['wholly overwritten', 0, 3, []],
    ['nothing', 8, 8, []],
    ['behind the newest', 10, undefined, 'From index larger than current index'],
    ['beyond the newest', 8, 11, 'To index larger than or equal current index'],
  ])('reads a range that is %s', (_, from, to, expected) => {
    const ring = new RecordRingBuffer('Echo', 4)
    numbers(0, 10).forEach(n => ring.addData(record(n)))
    const read = () => ring.readData(false, from, to).data.map(({ n }) => n)
    if (typeof expected === 'string') expect(read).toThrow(expected)
    else expect(read()).toEqual(expected)
  })

  test('a record that cannot be read leaves no trace', () => {
    add(0, 1)
    const broken = record(1, {
      toObject() {
        throw new RangeError('short')
      },
    })
    expect(() => store.addData(broken)).toThrow(RangeError)
    expect(() => store.addData(record(1, { className: 'Other' }))).toThrow('Does not have a store with this name Other')
    // The next good record must follow directly on the first; a slot or count taken by one of the
    // failed ones would show here.
    add(1, 2)
    expect(store.readRaw('Echo').n).toEqual([0, 1])
    expect(store.readRawCounts().get('Echo')?.count).toBe(2)
  })
})

test('a damaged record is counted, and reaches no reader', () => {
  const newest = store.instantSubscribe('Echo')
  const { rawRef } = store.rawSubscribe('Echo')
  add(0, 1)
  expect(store.addData(record(44, { isValid: false }))).toBeUndefined()
  refresh()
  expect([newest.value?.n, rawRef.value?.n, store.readRaw('Echo').n]).toEqual([0, [0], [0]])
  // Two records are counted although only the first can be read.
  expect(store.readRawCounts().get('Echo')?.count).toBe(2)
})

test('one refresh brings the newest record to some and every record since the last to others', () => {
  const newest = store.instantSubscribe('Echo')
  const { rawRef } = store.rawSubscribe('Echo')
  add(0, 3)
  // Adding alone changes nothing for subscribers; the value appears with the refresh.
  expect(newest.value).toBeUndefined()
  refresh()
  expect([newest.value?.n, rawRef.value?.n]).toEqual([2, [0, 1, 2]])

  const seen = rawRef.value
  refresh()
  // Compared by identity: without new records a refresh must leave the same object in place, so
  // that watchers are not woken for nothing.
  expect(rawRef.value).toBe(seen)

  add(3, 5)
  refresh()
  // The raw subscriber gets only 3 and 4, not what it has seen before.
  expect([newest.value?.n, rawRef.value?.n]).toEqual([4, [3, 4]])

  store.reset()
  refresh()
  expect([newest.value, rawRef.value]).toEqual([undefined, undefined])
  add(9, 10)
  refresh()
  // Records from before the reset must not come back with the new one.
  expect(rawRef.value?.n).toEqual([9])
})

test('a late subscriber gets the past up to what the others have seen, and the rest with the next refresh', () => {
  // Asking for the past of an empty ring is an error, not an empty result.
  expect(() => store.rawSubscribe('Echo', { includePast: -1 })).toThrow('Data is empty')
  add(0, 3)
  refresh()
  // Record 3 is added after the refresh, so it is stored but not yet seen by subscribers.
  add(3, 4)
  // Record 3 is held back here because the next refresh delivers it; including it would hand it
  // out twice.
  expect(store.rawSubscribe('Echo', { includePast: -1 }).pastData?.n).toEqual([0, 1, 2])
  expect(store.rawSubscribe('Echo', { includePast: 1 }).pastData?.n).toEqual([1, 2])
  // A direct read does not wait for the refresh and already contains 3.
  expect(store.readRaw('Echo', -1).n).toEqual([1, 2, 3])
  const { rawRef, pastData } = store.rawSubscribe('Echo')
  expect(pastData).toBeUndefined()
  refresh()
  expect(rawRef.value?.n).toEqual([3])
})

test('subscriptions end one by one, never below none, and a pause holds everything back', () => {
  // Unsubscribing without a subscription must not take the number below zero. If it went to -1,
  // the two subscriptions and one cancellation that follow would end at 0 instead of 1, and the
  // value expected after the pause would never come.
  expect(store.instantUnsubscribe('Echo')).toBe(true)
  const newest = store.instantSubscribe('Echo')
  store.instantSubscribe('Echo')
  store.instantUnsubscribe('Echo')
  expect(store.togglePause()).toBe(true)
  add(0, 1)
  refresh()
  expect(newest.value).toBeUndefined()
  expect(store.togglePause()).toBe(false)
  // The record added during the pause was stored all the same and arrives with the first refresh
  // afterwards.
  refresh()
  expect(newest.value?.n).toBe(0)
  store.instantUnsubscribe('Echo')
  add(1, 2)
  refresh()
  // Nobody is subscribed any more, so the value stays at 0 although record 1 has come in.
  expect(newest.value?.n).toBe(0)
})

test('counts tell the validity of the last record and are announced although their map stays the same', () => {
  const beams = { beam1FomValid: true, beam2FomValid: true, beam3FomValid: true }
  const announced = vi.fn()
  const counts = store.counterSubscribe()
  // With a synchronous flush each trigger calls the mock at once, so several triggers would not be
  // merged into one call.
  watch(counts, announced, { flush: 'sync' })
  // One bad beam is enough to make the data invalid.
  store.addData(record(0, { id: 180, status: { ...beams, beam2FomValid: false }, isValid: false }))
  expect(counts.value.get('Echo')).toEqual({ count: 1, isPackageValid: false, isDataValid: false })
  store.addData(record(1, { id: 180, status: beams }))
  expect(counts.value.get('Echo')).toEqual({ count: 2, isPackageValid: true, isDataValid: true })
  // For id 170 the altimeter flag alone does not make the data valid.
  store.addData(record(2, { id: 170, status: { altimeterDistanceValid: true } }))
  expect(counts.value.get('Echo')?.isDataValid).toBe(false)
  // The default id has no validity flags, so isDataValid is absent rather than false.
  store.addData(record(3))
  expect(counts.value.get('Echo')).toEqual({ count: 4, isPackageValid: true })
  refresh()
  // Four records were added, yet the watcher ran once, with the refresh.
  expect(announced).toHaveBeenCalledTimes(1)
  store.reset()
  // A reset empties the data but keeps the counts.
  expect(store.readRawCounts().get('Echo')?.count).toBe(4)
})

test('a long fast stream loses no record and takes no more memory than its beginning', () => {
  // A context created after this flag is set has a gc function, so the test can collect garbage
  // without a special start of node.
  setFlagsFromString('--expose_gc')
  const collectGarbage = runInNewContext('gc') as () => void
  const fast = createLiveDataStore([new RecordRingBuffer('Echo', 5120)], 50)
  fast.start()
  const { rawRef } = fast.rawSubscribe('Echo')
  let received = 0
  let next = 0
  // Each number must equal the running counter. One lost or repeated record shifts all later
  // comparisons, so the total falls short.
  watch(rawRef, columns => columns?.n.forEach(n => (received += Number(n === next++))), { flush: 'sync' })
  const perRefresh = 8
  const refreshes = 12_000
  let early = 0
  for (let i = 0; i < refreshes; i++) {
    for (let j = 0; j < perRefresh; j++) fast.addData(record(i * perRefresh + j))
    vi.advanceTimersByTime(50)
    // By then more than 9,600 records have filled the ring of 5120, so its normal growth is over
    // and any later increase is memory that was not released.
    if (i === refreshes / 10) {
      collectGarbage()
      early = process.memoryUsage().heapUsed
    }
  }
  fast.stop()
  expect(received).toBe(refreshes * perRefresh)
  collectGarbage()
  expect(process.memoryUsage().heapUsed - early).toBeLessThan(2_000_000)
})

test('fewer records are kept when they are huge', () => {
  const ring = new RecordRingBuffer('Echo', 1024)
  // One array of 8 MiB is shared by all ten records, so the test itself stays small.
  const rawData = new Uint8Array(8 * 1024 * 1024)
  for (const n of numbers(0, 10)) ring.addData(record(n, { rawData }))
  // Four records remain, 32 MiB by their sizes, although the ring has room for 1024.
  expect(ring.readData(true).data.n).toEqual([6, 7, 8, 9])
})
