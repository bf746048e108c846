/**
 * Runs a simulated clock as an offset from the computer's time, so setting it stores one
 * difference and it goes on ticking by itself. `text` and `fields` both start from `now`, the
 * first padded with zeros, the second as plain numbers in text form. `formatTime` and `readTime`
 * turn a time into text and back, in UTC whatever the computer's zone.
 */
const pad = (value: number, digits = 2) => String(value).padStart(digits, '0')

export interface Clock {
  now(): Date
  /** "2026-01-02 03:04:05" */
  text(): string
  set(time: Date): void
  /** YEAR=2026 and so on, as clock queries want them. */
  fields(): [string, string][]
}

/** An instrument's own clock, in UTC, running beside the computer's. */
export function createClock(): Clock {
  let offsetMs = 0
  const now = () => new Date(Date.now() + offsetMs)
  return {
    now,
    text: () => formatTime(now()),
    set: time => void (offsetMs = time.getTime() - Date.now()),
    fields() {
      const time = now()
      return [
        ['YEAR', time.getUTCFullYear()],
        ['MONTH', time.getUTCMonth() + 1],
        ['DAY', time.getUTCDate()],
        ['HOUR', time.getUTCHours()],
        ['MINUTE', time.getUTCMinutes()],
        ['SECOND', time.getUTCSeconds()],
      ].map(([name, value]) => [String(name), String(value)])
    },
  }
}

export function formatTime(time: Date): string {
  const date = [pad(time.getUTCFullYear(), 4), pad(time.getUTCMonth() + 1), pad(time.getUTCDate())].join('-')
  return `${date} ${[time.getUTCHours(), time.getUTCMinutes(), time.getUTCSeconds()].map(value => pad(value)).join(':')}`
}

/** Reads "2026-01-02 03:04:05" as UTC; leading zeros may be missing. */
export function readTime(text: string): Date {
  // Text of another shape leaves all six undefined, which gives an Invalid Date and no exception,
  // so callers have to check.
  const [year, month, day, hour, minute, second] = (/^(\d+)-(\d+)-(\d+) (\d+):(\d+):(\d+)/.exec(text) ?? [])
    .slice(1)
    .map(Number)
  return new Date(Date.UTC(year, month - 1, day, hour, minute, second))
}
