import { pad } from '@/base/bytes'

export interface Tick {
  value: number
  /** May have two lines. */
  label: string
  /** Has no grid line. */
  isMinor?: boolean
}

/** How an axis is marked and read. */
export interface TickStrategy {
  /** `low` is below `high` by a span that can be drawn. */
  list(low: number, high: number, lengthPx: number, isVertical: boolean): Tick[]
  /** The text of a cursor; its precision follows the visible span. */
  format(value: number, span: number): string
  /** What is shown around a single value. */
  emptySpan?: number
}

/** No axis has room for more; it also ends every loop over ticks, whatever the numbers are. */
export const maxTickCount = 200

export const numericTicks: TickStrategy = {
  list(low, high, lengthPx, isVertical) {
    const isVast = Math.max(-low, high) >= 1e15
    const label = (value: number, step: number) =>
      isVast ? value.toExponential(3) : formatNumber(value, decimalsOf(step))
    const roomFor = (step: number) =>
      isVertical
        ? Math.min(32, Math.max(16, lengthPx / 4))
        : Math.max(labelWidth(label(low, step)), labelWidth(label(high, step))) + Math.min(40, 8 + lengthPx / 20)
    const step = findRoundStep(high - low, lengthPx, roomFor)
    const values = multiplesBetween(low, high, step)
    if (values.length >= 2) return values.map(value => ({ value, label: label(value, step) }))
    // One tick gives no scale: a short axis has a round value near each of its ends.
    const fine = Number(`1e${Math.floor(Math.log10((high - low) / 4))}`)
    const near = multiplesBetween(low, high, fine)
    const ends = [near[0], near[near.length - 1]].map(value => ({ value, label: label(value, fine) }))
    const room = isVertical ? 13 : (labelWidth(ends[0].label) + labelWidth(ends[1].label)) / 2 + 4
    return ((ends[1].value - ends[0].value) / (high - low)) * lengthPx >= room ? ends : ends.slice(0, 1)
  },
  format: (value, span) => formatNumber(value, decimalsOf(span / 1000)),
}

/** Steps that a clock has, in milliseconds, up to half a day. */
export const clockStepsMs = [
  ...[1, 2, 5, 10, 20, 50, 100, 200, 500],
  ...[1, 2, 5, 10, 15, 30].map(seconds => seconds * 1000),
  ...[1, 2, 5, 10, 15, 30].map(minutes => minutes * 60_000),
  ...[1, 2, 3, 6, 12].map(hours => hours * 3_600_000),
]

/** Hours, minutes and seconds since the axis' 0, counted from `origin`. */
export function elapsedTimeTicks(origin = 0): TickStrategy {
  return {
    list(low, high, lengthPx) {
      const fits = (step: number) =>
        (step / (high - low)) * lengthPx >= labelWidth(formatClock(high + origin, step < 1000)) + 32
      const step = clockStepsMs.find(fits) ?? findRoundStep((high - low) / 3_600_000, lengthPx, () => 120) * 3_600_000
      return multiplesBetween(low + origin, high + origin, step).map(time => ({
        value: time - origin,
        label: formatClock(time, step < 1000),
      }))
    },
    format: (value, span) => formatClock(value + origin, span <= 60_000),
    emptySpan: 2000,
  }
}

export function categoryTicks(labels: readonly string[]): TickStrategy {
  return {
    list: (low, high) =>
      labels.map((label, value) => ({ value, label })).filter(t => t.value >= low && t.value <= high),
    format: value => labels[Math.round(value)] ?? '',
  }
}

/** Pixels of the longest line, reckoned generously: measuring on the canvas would cost more than drawing. */
export function labelWidth(label: string): number {
  let widest = 0
  let width = 0
  for (const character of label) {
    if (character === '\n') width = 0
    else width += character > '\u2e7f' ? 12 : '.,: '.includes(character) ? 3.5 : 7.6
    widest = Math.max(widest, width)
  }
  return widest
}

export function multiplesBetween(low: number, high: number, step: number): number[] {
  // The ends are often multiples themselves, but for rounding.
  const first = Math.ceil(low / step - 1e-9)
  const count = Math.min(maxTickCount, Math.floor(high / step + 1e-9) - first + 1)
  return Array.from({ length: count }, (_, i) => (first + i) * step)
}

/** The smallest of 1, 2, 5, 10, 20 … that leaves each tick the pixels that it needs. */
function findRoundStep(span: number, lengthPx: number, roomFor: (step: number) => number): number {
  const firstPower = Math.floor(Math.log10(span / Math.max(1, lengthPx)))
  for (let power = firstPower; power < firstPower + 6; power++) {
    for (const digit of [1, 2, 5]) {
      const step = Number(`${digit}e${power}`)
      if ((step / span) * lengthPx >= roomFor(step)) return step
    }
  }
  return span
}

function decimalsOf(step: number) {
  return step > 0 ? Math.min(12, Math.max(0, -Math.floor(Math.log10(step) + 1e-9))) : 2
}

function formatNumber(value: number, decimals: number) {
  const text = value.toFixed(decimals)
  return Number(text) === 0 ? text.replace('-', '') : text
}

function formatClock(ms: number, hasFraction: boolean) {
  const whole = Math.round(Math.abs(ms))
  const seconds = Math.floor(whole / 1000)
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
  const clock = parts.map(part => pad(part, 2)).join(':')
  return `${ms < 0 ? '-' : ''}${clock}${hasFraction ? `.${pad(whole % 1000, 3)}` : ''}`
}
