/*
 * Checks how the date-time text is parsed, stepped and divided into segments. The cases use UTC or
 * plain text, so they hold in whatever zone the tests run; only the last group switches the zone
 * of the process.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { formatInstant, parseInstant, segmentIndexAt, listSegments, stepSegment } from './date-time-text'

test.each([
  ['2024-02-29 23:59:59', Date.UTC(2024, 1, 29, 23, 59, 59)],
  ['2024-02-31 00:00:00', undefined],
  ['2023-02-29 00:00:00', undefined],
  ['2024-01-01 24:00:00', undefined],
  ['2024-1-01 00:00:00', undefined],
  ['', undefined],
])('%s names a real instant or none', (text, instant) => {
  expect(parseInstant(text, true)).toBe(instant)
})

// A month after 31 January lands on the 29th, the last day of February 2024.
test.each([
  ['2024-12-31 23:59:59', 'second', 1, '2025-01-01 00:00:00'],
  ['2024-01-31 10:00:00', 'month', 1, '2024-02-29 10:00:00'],
  ['2024-02-29 10:00:00', 'year', -1, '2023-02-28 10:00:00'],
  ['2024-05-01 00:30:00', 'hour', -1, '2024-04-30 23:30:00'],
  ['2024-13-01 00:00:00', 'month', 1, undefined],
] as const)('%s steps its %s by %i', (text, name, by, stepped) => {
  expect(stepSegment(text, name, by)).toBe(stepped)
})

// The segments start at 0, 5, 7 and 10. Caret 4 stands behind the year, before the dash, and still
// counts as the year.
test('every caret position belongs to a segment, also in a half-typed text', () => {
  const segments = listSegments('2024-5-01 1')
  expect([0, 4, 5, 6, 7, 9, 10, 11].map(caret => segments[segmentIndexAt(segments, caret)].name)).toEqual([
    'year',
    'year',
    'month',
    'month',
    'day',
    'day',
    'hour',
    'hour',
  ])
})

describe('where clocks change', () => {
  const zone = process.env.TZ
  beforeEach(() => void (process.env.TZ = 'Europe/Oslo'))
  afterEach(() => {
    // Assigning undefined to an environment variable would store the text "undefined", so the key
    // is deleted.
    if (zone === undefined) delete process.env.TZ
    else process.env.TZ = zone
  })

  // Oslo jumps from 02:00 to 03:00 that night; 02:30 would be read as 03:30, and the text no
  // longer matches.
  test('the hour that spring leaves out is no time', () => {
    expect(parseInstant('2024-03-31 02:30:00', false)).toBeUndefined()
    expect(parseInstant('2024-03-31 03:30:00', false)).toBe(Date.UTC(2024, 2, 31, 1, 30))
    expect(formatInstant(Date.UTC(2024, 6, 1), false)).toBe('2024-07-01 02:00:00')
  })
})
