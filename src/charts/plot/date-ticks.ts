import {
  clockStepsMs,
  labelWidth,
  maxTickCount,
  multiplesBetween,
  numericTicks,
  type Tick,
  type TickStrategy,
} from './ticks'

interface DateTickOptions {
  origin?: number
  locale?: string
  isUTC?: boolean
  /** The date or the year gets a line of its own, instead of taking the place of the tick at which it changes. */
  showGreatTicks?: boolean
  hour12?: boolean
}

const hourMs = 3_600_000
const dayMs = 24 * hourMs
const monthMs = 30.44 * dayMs
/** Well inside what a `Date` can hold. */
const latestTime = 8e15
const minorSpacingPx = 12

const minute = { hour: '2-digit', minute: '2-digit' } as const
const second = { ...minute, second: '2-digit' } as const
const millisecond = { ...second, fractionalSecondDigits: 3 } as const
const date = { year: 'numeric', month: 'short', day: '2-digit' } as const
const formatOptions = {
  year: { year: 'numeric' },
  month: { month: 'short' },
  day: { month: 'short', day: '2-digit' },
  date,
  minute,
  second,
  millisecond,
  dateMinute: { ...date, ...minute },
  dateSecond: { ...date, ...second },
  dateMillisecond: { ...date, ...millisecond },
} satisfies Record<string, Intl.DateTimeFormatOptions>
type Format = keyof typeof formatOptions

interface Step {
  ms: number
  format: Format
  /** What the ticks leave unsaid. */
  great?: Format
  days?: number
  months?: number
}

const steps: Step[] = [
  ...clockStepsMs.map((ms): Step => {
    return { ms, format: ms < 1000 ? 'millisecond' : ms < 60_000 ? 'second' : 'minute', great: 'date' }
  }),
  ...[1, 2, 7, 14].map((days): Step => ({ ms: days * dayMs, days, format: 'day', great: 'year' })),
  ...[1, 2, 3, 6].map((months): Step => ({ ms: months * monthMs, months, format: 'month', great: 'year' })),
  ...[1, 2, 5, 10, 20, 50, 100, 1000].map((years): Step => {
    return { ms: years * 12 * monthMs, months: years * 12, format: 'year' }
  }),
]

/** Ticks at round times of the wall clock and the calendar. */
export function dateTimeTicks(options: DateTickOptions = {}): TickStrategy {
  const { origin = 0, isUTC = false, showGreatTicks = false } = options
  const format = createFormatter(options)
  const sampleTime = Date.UTC(2024, 11, 28, 22, 58, 58, 888)

  function label(times: number[], index: number, { format: name, great }: Step) {
    const own = format(name, times[index])
    if (!great) return own
    const greatText = format(great, times[index])
    const isNew = index > 0 && greatText !== format(great, times[index - 1])
    if (showGreatTicks) return isNew || index === 0 ? `${own}\n${greatText}` : own
    return isNew && name !== 'day' ? format(great === 'date' ? 'day' : great, times[index]) : own
  }

  return {
    list(low, high, lengthPx, isVertical) {
      const step = steps.find(({ ms, format: name, great }) => {
        const widths = [name, ...(showGreatTicks && great ? [great] : [])].map(f => labelWidth(format(f, sampleTime)))
        return (ms / (high - low)) * lengthPx >= Math.max(44, ...widths) + 14
      })
      if (!step || Math.max(-low - origin, high + origin) > latestTime) {
        return numericTicks.list(low, high, lengthPx, isVertical).map(tick => ({ ...tick, label: '' }))
      }
      const pxPerMs = lengthPx / (high - low)
      const timesOf = (by: Step) => listTimes(low + origin, high + origin, by, isUTC)
      const ticksOf = (by: Step): Tick[] =>
        timesOf(by).map((time, index, times) => ({ value: time - origin, label: label(times, index, by) }))
      const isWhole = (tick: Tick) => (high - tick.value) * pxPerMs >= labelWidth(tick.label) / 2
      const finer = steps.filter(other => divides(other, step))

      let majors = ticksOf(step)
      // A short axis may hold no round time whose label fits: it tells a less round one instead of none.
      if (!majors.some(isWhole)) {
        const other = finer.flatMap(by => ticksOf(by).find(isWhole) ?? []).at(-1)
        if (other) majors = [other]
      }
      const minorStep = finer.find(({ ms }) => ms * pxPerMs >= minorSpacingPx)
      const minors = (minorStep ? timesOf(minorStep) : [])
        .map(time => ({ value: time - origin, label: '', isMinor: true }))
        .filter(minor => !majors.some(major => major.value === minor.value))
      return [...majors, ...minors].sort((a, b) => a.value - b.value)
    },
    format(value, span) {
      if (!(Math.abs(value + origin) < latestTime)) return ''
      return format(span <= 60_000 ? 'dateMillisecond' : span <= dayMs ? 'dateSecond' : 'dateMinute', value + origin)
    },
    emptySpan: 2000,
  }
}

/** Into a few equal parts. */
function divides(fine: Step, coarse: Step) {
  const parts = coarse.months ? coarse.months / (fine.months ?? NaN) : coarse.ms / fine.ms
  return Number.isInteger(parts) && parts > 1 && parts <= 7
}

function listTimes(low: number, high: number, step: Step, isUTC: boolean): number[] {
  const wallTime = (time: number) => (isUTC ? time : time - new Date(time).getTimezoneOffset() * 60_000)
  if (step.ms <= 900_000) return multiplesBetween(low, high, step.ms)
  const times: number[] = []
  if (step.ms < dayMs) {
    // Every time zone, summer time included, is a whole number of quarter hours from UTC.
    for (let time = Math.ceil(low / 900_000) * 900_000; time <= high && times.length < maxTickCount; time += 900_000) {
      if (wallTime(time) % step.ms === 0) times.push(time)
    }
    return times
  }
  const midnight = (month: number, day: number) =>
    isUTC ? Date.UTC(1970, month, day) : new Date(1970, month, day).getTime()
  const wall = new Date(wallTime(low))
  const { days = 1, months } = step
  // Days are counted from 5 January 1970, a Monday; months from the year 0.
  const first = months
    ? Math.floor((wall.getUTCFullYear() * 12 + wall.getUTCMonth()) / months)
    : Math.floor((wall.getTime() / dayMs - 4) / days)
  for (let n = first; n < first + maxTickCount; n++) {
    const time = months ? midnight(n * months - 1970 * 12, 1) : midnight(0, 5 + n * days)
    if (!(time <= high)) break
    if (time >= low) times.push(time)
  }
  return times
}

/** Making a format takes a good part of a frame: all charts share them. */
const sharedFormats = new Map<string, Intl.DateTimeFormat>()

function createFormatter({ locale, isUTC, hour12 }: DateTickOptions) {
  // A scrolling axis asks for the same few texts many times a second.
  const texts = new Map<string, string>()

  function formatNamed(name: Format) {
    const key = [name, locale, isUTC, hour12].join()
    // With `hour12: false`, some locales call midnight 24:00.
    const hourCycle = hour12 === undefined ? undefined : hour12 ? 'h12' : 'h23'
    const format =
      sharedFormats.get(key) ??
      new Intl.DateTimeFormat(locale, { ...formatOptions[name], hourCycle, timeZone: isUTC ? 'UTC' : undefined })
    sharedFormats.set(key, format)
    return format
  }

  function write(name: Format, time: number) {
    if (name !== 'day' && name !== 'date') return formatNamed(name).format(time)
    // Some languages decline the month inside a date; on an axis it reads the same at every level. Where the month is
    // a number, its sign is a part of its own already.
    return formatNamed(name)
      .formatToParts(time)
      .map(({ type, value }) => (type === 'month' && !/^\d+$/.test(value) ? formatNamed('month').format(time) : value))
      .join('')
  }

  return (name: Format, time: number) => {
    if (texts.size > 500) texts.clear()
    const key = `${name}${time}`
    const text = texts.get(key) ?? write(name, time)
    texts.set(key, text)
    return text
  }
}
