/*
 * Checks the steps between units at powers of 1024, the rounding to two decimals, and a missing
 * count.
 */
import { expect, it } from 'vitest'
import { formatByteCount } from './byte-count'

it.each([
  [undefined, '0B'],
  [1023, '1023B'],
  [1024, '1KB'],
  [1536, '1.5KB'],
  [1_048_576, '1MB'],
  [5_000_000_000, '4.66GB'],
])('writes %s bytes as %s', (count, text) => {
  expect(formatByteCount(count)).toBe(text)
})
