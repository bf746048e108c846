import { afterEach, expect, test, vi } from 'vitest'
import { rangeAsExported } from './panel-rules'

afterEach(() => vi.unstubAllEnvs())

test.each([
  ['Pacific/Auckland', '2025-03-01 23:00:00 - 2025-04-02 00:00:00'],
  // Only the end lies in summer time.
  ['Europe/London', '2025-03-01 23:00:00 - 2025-04-02 00:00:00'],
  ['Atlantic/Reykjavik', undefined],
])('in %s the range is told again as %s', (zone, text) => {
  vi.stubEnv('TZ', zone)
  expect(rangeAsExported([new Date('2025-03-01T23:00Z'), new Date('2025-04-02T00:00Z')])).toBe(text)
})
