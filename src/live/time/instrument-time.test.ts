/*
 * Tests the way from a clock reading to a true instant, first in the plain functions and then
 * through the composables. Readings are written as text and put in a date's UTC fields, as the
 * code expects them. The zone cases sit at the edges of clock changes, where a reading has one
 * instant, two or none. The last two tests run under setUp, which supplies fresh stores and the
 * configuration text.
 */
import { expect, test, vi } from 'vitest'
import { ref, shallowRef } from 'vue'
import { collectNotifications } from '@/instruments/logging/test-notifications'
import { setUp } from '../test-bench'
import { resolveClockMetadata, toInstrumentLocalTime } from './clock-metadata'
import { useInstrumentTime, useLocalSamples } from './instrument-time'

/**
 * The "Z" puts the text in the UTC fields whatever zone the computer is in. Text that is no time
 * gives an invalid date, which one case below needs.
 */
const raw = (text: string) => new Date(`${text}Z`)
const oslo = { timeZone: 'Europe/Oslo' }

// The first case has a zone that doesn't exist, so it passes only if the offset wins: 12:00 less
// one hour is 11:00. For Oslo, 03:00 on 25 October is the first reading after the repeated hour,
// and 01:59:59.999 on 29 March the last before the skipped one.
test.each([
  ['2026-01-02T12:00:00.000', { offset: '+01:00', timeZone: 'Nowhere' }, '2026-01-02T11:00:00.000'],
  ['2026-01-02T12:00:00.000', { offset: '-00:30' }, '2026-01-02T12:30:00.000'],
  ['2026-01-02T00:00:00.250', oslo, '2026-01-01T23:00:00.250'],
  ['2026-10-25T03:00:00.000', oslo, '2026-10-25T02:00:00.000'],
  ['2026-03-29T01:59:59.999', oslo, '2026-03-29T00:59:59.999'],
  ['2026-01-02T12:00:00.000', { timeZone: 'Asia/Kolkata' }, '2026-01-02T06:30:00.000'],
])('%s on a clock at %j', (reading, metadata, instant) => {
  expect(toInstrumentLocalTime(raw(reading), metadata)).toEqual(raw(instant))
})

// In Oslo 02:30 on 25 October happens twice, at 00:30 and 01:30 UTC, and on 29 March not at all.
// Apia skipped the whole of 30 December 2011. The malformed offsets must fail too, and not count
// as zero.
test.each([
  ...['+1:00', '+01:60', '+24:00', '01:00'].map(
    offset => ['2026-01-02T12:00', { offset }, `offset: ${offset}`] as const,
  ),
  ['2026-10-25T02:30', oslo, 'ambiguous or nonexistent in Europe/Oslo'],
  ['2026-03-29T02:30', oslo, 'ambiguous or nonexistent'],
  ['2011-12-30T12:00', { timeZone: 'Pacific/Apia' }, 'ambiguous or nonexistent'],
  ['no time', oslo, 'Invalid raw instrument time'],
] as const)('%s on a clock at %j is no instant', (reading, metadata, message) => {
  expect(() => toInstrumentLocalTime(raw(reading), metadata)).toThrow(message)
})

// A blank TZ is trimmed away. In the third case OFFSET is present but holds no text, so the
// lower-case key isn't tried and the configuration's zone is used.
test.each([
  ['GETCLOCKSTR,TIME="x",OFFSET="+02:00",TZ=" "', { offset: '+02:00' }],
  ['READID,SN=1\r\nREADCLOCKSTR,TZ="UTC"', { timeZone: 'UTC' }],
  ['GETCLOCKSTR,OFFSET=0,offset="+02:00"', oslo],
  ['A comment', oslo],
])('the clock of the header %j, before that of the configuration', (header, metadata) => {
  expect(resolveClockMetadata(header, oslo)).toEqual(metadata)
})

test('without a zone the chart shows the reading as it is', () => {
  vi.stubEnv('TZ', 'America/New_York')
  const { toLocalTime, toChartTimestamp } = setUp(useInstrumentTime)
  expect(toLocalTime(raw('2026-01-02T12:00'))).toBeUndefined()
  // New York is five hours behind UTC in January, so a chart in local time shows 12:00 for the
  // instant 17:00 UTC.
  expect(toChartTimestamp(raw('2026-01-02T12:00'))).toBe(raw('2026-01-02T17:00').getTime())
  vi.unstubAllEnvs()
})

test('samples without an instant are left out, with one notice for a run of them', () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  // Must start before localSamples is first read, since the conversion and its notice happen at
  // that read.
  const told = collectNotifications()
  const header = ref('GETCLOCKSTR,TZ="Europe/Oslo"')
  // The first two readings fall in the repeated hour and fail with the same message, hence a
  // single notice. The third, 03:00, is 02:00 UTC.
  const samples = ['02:10', '02:20', '03:00'].map(time => ({ ts: raw(`2026-10-25T${time}`).getTime() }))
  const { localSamples } = setUp(
    () => useLocalSamples(shallowRef(), shallowRef(samples)),
    () => header.value,
  )
  const first = localSamples.value
  expect(first).toEqual([{ ts: raw('2026-10-25T02:00').getTime() }])
  expect(told).toEqual(['No time'])
  // A dashboard would add a new list to what it has.
  header.value += '\r\nGETPLAN,SO=1'
  // Compares identity, not content: the text has changed but the clock in it hasn't, so the
  // computed list must not be made again.
  expect(localSamples.value).toBe(first)
})
