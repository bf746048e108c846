/*
 * Checks how axes are marked, through the two calls of a tick strategy: `list` for the marks of an
 * interval and `format` for the text at the cursor. Some cases pin exact labels for one interval
 * and length; others sweep over many intervals and check a rule that has to hold throughout. One
 * case changes the time zone of the process, which the hook restores afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ChartAxis, ordered } from './axis'
import { dateTimeTicks } from './date-ticks'
import { elapsedTimeTicks, labelWidth, maxTickCount, numericTicks, type Tick } from './ticks'

const labelsOf = (ticks: Tick[]) => ticks.map(tick => tick.label).filter(Boolean)
const utc = { locale: 'en-GB', isUTC: true }
afterEach(() => void vi.unstubAllEnvs())

test('numbers are round, and an axis too short for two of them marks its ends', () => {
  expect(labelsOf(numericTicks.list(-0.1, 0.3, 160, true))).toEqual(['-0.1', '0.0', '0.1', '0.2', '0.3'])
  // A step needs 16 px here, which makes it 5 and leaves 0 as the one multiple. The fallback then
  // takes the outermost multiples of 1, and their 20 px are more than the 13 that two labels need.
  expect(labelsOf(numericTicks.list(-2, 2, 20, true))).toEqual(['-2', '2'])
  expect(labelsOf(elapsedTimeTicks().list(-30_000, 90_000, 400, false))).toEqual([
    '-00:00:30',
    '00:00:00',
    '00:00:30',
    '00:01:00',
    '00:01:30',
  ])
  expect(elapsedTimeTicks().format(360_000_000, 3_600_000)).toBe('100:00:00')
})

test.each([
  ['numbers', numericTicks],
  ['elapsed times', elapsedTimeTicks()],
  ['dates', dateTimeTicks({ locale: 'en-US' })],
  ['Japanese dates', dateTimeTicks({ locale: 'ja', showGreatTicks: true })],
])('%s never collide and never run away, whatever the interval', (_, strategy) => {
  const axis = new ChartAxis()
  axis.restyle({ ticks: strategy })
  // The list holds an empty span, a reversed one and some that vanish when added to a large start.
  // `list` needs `low` below `high`, so the bounds are read back from the axis instead of being
  // passed on directly.
  const spans = [0, -5, 1e-300, ...Array.from({ length: 50 }, (_, i) => 3 ** (i - 15))]
  for (const start of [0, -37.5, 1.77e12, 1e17]) {
    for (const span of spans) {
      for (const length of [40, 300, 2000]) {
        axis.setInterval({ start, end: start + span })
        const { start: low, end: high } = ordered(axis.drawnInterval)
        const all = strategy.list(low, high, length, false)
        // `multiplesBetween` cuts off at this count, so reaching it means that the step was far
        // too small.
        expect(all.length).toBeLessThan(maxTickCount)
        const ticks = all.filter(tick => !tick.isMinor)
        const collision = ticks.slice(1).find((tick, i) => {
          const distance = ((tick.value - ticks[i].value) / (high - low)) * length
          // Labels are taken as centred on their ticks. The negated comparison makes a NaN
          // distance count as a collision too.
          return !(distance > (labelWidth(tick.label) + labelWidth(ticks[i].label)) / 2)
        })
        expect(collision, `${span} from ${start} on ${length} px`).toBeUndefined()
      }
    }
  }
})

test('hours stay round on the wall clock when summer time begins', () => {
  vi.stubEnv('TZ', 'Europe/Oslo')
  const ticks = dateTimeTicks({ locale: 'en-IE' }).list(
    Date.UTC(2026, 2, 28, 16),
    Date.UTC(2026, 2, 29, 17),
    300,
    false,
  )
  // Midnight and 06:00 are five hours apart in this night; adding a fixed six hours would give
  // 07:00.
  expect(labelsOf(ticks)).toEqual(['18:00', '29 Mar', '06:00', '12:00', '18:00'])
})

test('days and months follow the calendar, counted from the origin', () => {
  const origin = Date.UTC(2025, 10, 20)
  const ticks = dateTimeTicks({ ...utc, origin }).list(0, 110 * 86_400_000, 300, false)
  expect(labelsOf(ticks)).toEqual(['Dec', '2026', 'Feb', 'Mar'])
  // Tick values count from the origin: 1 March is 101 days after 20 November.
  expect(ticks[3].value + origin).toBe(Date.UTC(2026, 2, 1))
})

test('minor ticks part the time between the labels', () => {
  const ticks = dateTimeTicks(utc).list(0, 60_000, 200, false)
  expect(ticks.map(tick => (tick.isMinor ? '.' : tick.label)).join('')).toBe('00:00:00.....00:00:30.....00:01:00')
})

test('a narrow window tells a time wherever it has scrolled to', () => {
  const strategy = dateTimeTicks({ locale: 'en-US' })
  for (let start = 0; start < 60_000; start += 500) {
    // 60 000 ms on 120 px make 500 ms a pixel, so the loop scrolls pixel by pixel. A label counts
    // if its right half still ends inside the window.
    const whole = strategy
      .list(start, start + 60_000, 120, false)
      .filter(({ value, label }) => label && (value - start) / 500 + labelWidth(label) / 2 <= 120)
    expect(whole, `from ${start}`).toHaveLength(1)
  }
})

test.each([
  [30_000, undefined, /Mar 04, 2026, 12:06:07\.089\sAM/],
  [120_000, false, /Mar 04, 2026, 00:06:07$/],
  [2 * 86_400_000, false, /Mar 04, 2026, 00:06$/],
])('the cursor over %d ms with hour12 %s', (span, hour12, text) => {
  const ticks = dateTimeTicks({ locale: 'en-US', isUTC: true, hour12 })
  // The `\s` also matches the narrow no-break space that some ICU data put before AM.
  expect(ticks.format(Date.UTC(2026, 2, 4, 0, 6, 7, 89), span)).toMatch(text)
})
