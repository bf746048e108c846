/*
 * Checks the shared helpers for text, bytes, dates, timing, errors, versions, lists, file access
 * and instrument identity. Each case feeds a helper small fixed inputs and compares the outcome
 * with literal values, mostly at the edges: rounding, clamping, empty results and refused input.
 * The cases don't pass data to one another. Only the timeout case changes something global, the
 * timers, and it puts the real ones back at its end.
 */
import { expect, it, vi } from 'vitest'
import { createBlobReader } from '@/base/blob-reader'
import { concatBytes, formatBytes, pad2, toHex, toHexList, trimChar } from '@/base/bytes'
import { CodedError } from '@/base/coded-error'
import { formatUtcDate, splitTimeSpan, type UtcDateStyle } from '@/base/dates'
import { downsampleEvenly, findRangeIndices } from '@/base/lists'
import { formatIpv4, isSameSerialNumber, matchesDiscoveredInstrument } from '@/base/network-identity'
import { assignKnownKeys } from '@/base/objects'
import { withTimeout } from '@/base/timing'
import { compareVersions } from '@/base/versions'

it('writes numbers and sizes as texts', () => {
  expect([toHex(10, { lowerCase: true, addPrefix: true }), toHex(255), toHexList(Uint8Array.of(1, 171, 255))]).toEqual([
    '0x0a',
    'FF',
    '01:AB:FF',
  ])
  // A unit is taken only when the size exceeds it, so 1024 stays in bytes, while 1025 / 1024 =
  // 1.001 is rounded to 1 KB. The text '1' is not converted but counts as no number.
  expect([formatBytes(1024), formatBytes(1025), formatBytes(1536, 1), formatBytes('1')]).toEqual([
    '1024 B',
    '1 KB',
    '1.5 KB',
    '-1',
  ])
  // 123 becomes '0123' and is cut to '23'. A negative number keeps its sign and is filled up only
  // above -10.
  expect([5, 123, -1, -10].map(pad2)).toEqual(['05', '23', '-01', '-10'])
  expect([trimChar('""a"b""', '"'), trimChar('"""', '"')]).toEqual(['a"b', ''])
})

it('joins only lists of bytes', () => {
  expect(concatBytes([Uint8Array.of(1), Uint8Array.of(2, 3)])).toEqual(Uint8Array.of(1, 2, 3))
  // The cast gets a bare byte array past the type check. Array.isArray is false for typed arrays,
  // so it is refused before its numbers are taken for parts.
  expect(() => concatBytes(Uint8Array.of(1) as never)).toThrow('Input is not an array')
})

it('writes UTC dates in each style, whatever the time zone', () => {
  const date = new Date(Date.UTC(2031, 0, 9, 4, 5, 6))
  // 'other' is not a declared style; it stands for whatever falls through to the default branch,
  // which also writes the pretty style.
  const styles = ['compact', 'kebab', 'instrument', 'other'] as UtcDateStyle[]
  expect(styles.map(style => formatUtcDate(date, style))).toEqual([
    '20310109T040506UTC',
    '2031-01-09-04-05-06-UTC',
    '2031-01-09 04:05:06',
    '2031-01-09 04:05:06 UTC',
  ])
})

it('splits a time span without leftover seconds', () => {
  const after = (seconds: number) => splitTimeSpan(new Date(seconds * 1000), new Date(0))
  expect(after(59)).toEqual([{ unit: 'second', value: 59 }])
  // 86430 seconds are 1440 full minutes and 30 seconds: one day, no hours, no minutes, and the
  // rest is dropped.
  expect(after(86430)).toEqual([{ unit: 'day', value: 1 }])
  expect(after(-5)).toEqual([{ unit: 'second', value: 0 }])
})

it('limits the time of an operation and hands on its failure as text', async () => {
  vi.useFakeTimers()
  const late = withTimeout(500, new Promise(() => {}))
  // The expectation is attached before the clock moves. Otherwise the promise would be rejected
  // while nothing handles it, and the run would report an unhandled rejection.
  const refused = expect(late).rejects.toThrow(/^Error: Timed out in 500 ms\.$/)
  await vi.advanceTimersByTimeAsync(500)
  await refused
  await expect(withTimeout(500, Promise.reject('refused'))).rejects.toThrow(/^refused$/)
  await expect(withTimeout(500, Promise.resolve(7))).resolves.toBe(7)
  // The clock has not moved since the last two calls, so a timer that either had left running
  // would still be counted here.
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
})

it('copies only keys that the target has', () => {
  expect(assignKnownKeys({ a: 1, b: 2 }, { b: 3, c: 4 })).toEqual({ a: 1, b: 3 })
})

it('takes over message, cause and stack of an error', () => {
  const failure = new Error('no reply', { cause: 'cable' })
  const coded = new CodedError(failure, 1051)
  expect(coded).toMatchObject({ message: 'no reply', cause: 'cable', stack: failure.stack, code: 1051 })
  expect(String(new CodedError('no reply', 1))).toBe('CodedError: no reply')
})

// By number 8 is below 10, as text '8' comes after '1'. NaN can be expected like the other results
// because toBe compares with Object.is.
it.each([
  ['10002.8', '10002.10', {}, -1],
  ['10002.8', '10002.10', { lexicographical: true }, 1],
  ['1.2', '1.2.0', {}, -1],
  ['1.2', '1.2.0', { zeroExtend: true }, 0],
  ['1.2.0', '1.2', {}, 1],
  ['1.0', '1.a', {}, NaN],
])('compares version %s with %s (%o)', (a, b, options, expected) =>
  expect(compareVersions(a, b, options)).toBe(expected),
)

it('thins a list and finds the range above a threshold', () => {
  const list = Array.from({ length: 101 }, (_, i) => i)
  expect(downsampleEvenly(list, 5)).toEqual([0, 25, 50, 75, 100])
  // With fewer elements than asked for, the very same array comes back, not a copy.
  expect(downsampleEvenly(list, 102)).toBe(list)
  // The index becomes x. Threshold 5 is reached at 1 and 3, and the dip between them doesn't end
  // the range; 7 is reached nowhere, which gives the whole list.
  const points = [0, 5, 1, 6, 0].map((y, x) => [x, y] as const)
  expect([findRangeIndices(points, 5), findRangeIndices(points, 7)]).toEqual([
    [1, 3],
    [0, 4],
  ])
})

it('reads parts of a file, clamped to its ends', async () => {
  const reader = createBlobReader(new Blob([Uint8Array.of(1, 2, 3, 4)]))
  // The negative offset is raised to 0 before the length is added, so two bytes still come back.
  expect(await reader.read(-2, 2)).toEqual(Uint8Array.of(1, 2))
  expect(await reader.read(2, 9)).toEqual(Uint8Array.of(3, 4))
  expect(await reader.read(4, 1)).toEqual(new Uint8Array(0))
})

it('recognises an instrument by its own or its board’s serial number', () => {
  // The bitwise OR turns the number into a negative signed 32-bit integer with the same bits,
  // which must give the same address.
  expect([formatIpv4(0xc0a80101), formatIpv4(0xc0a80101 | 0)]).toEqual(['192.168.1.1', '192.168.1.1'])
  expect([
    isSameSerialNumber(' 000123 ', '123'),
    isSameSerialNumber('000', '0'),
    isSameSerialNumber(1230, '123'),
  ]).toEqual([true, true, false])
  const identity = { dataVersion: 4, instrumentType: 'Veyra', serialNo: '7', BBPSerialNo: '0042' }
  expect(matchesDiscoveredInstrument(identity, '42')).toBe(true)
  // With this type the instrument's own number matches although a board number is present; below,
  // a blank board number leaves the own number to decide.
  expect(matchesDiscoveredInstrument({ ...identity, instrumentType: 'Pellix2' }, '7')).toBe(true)
  expect(matchesDiscoveredInstrument({ ...identity, BBPSerialNo: ' ' }, '7')).toBe(true)
})
