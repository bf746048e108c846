import { formatUtcDateTime } from '@/base/dates'
import { parseInstant } from '@/components/fields/date-time-text'
import type { AxisRange, ChartSeries } from '../chart-types'
import { XYDataSet } from '../data/xy-data-set'

export type TimedValue = readonly [Date, number]

export interface RangeSelectorSeries {
  label: string
  /** In time order. */
  data: readonly TimedValue[]
  color?: string
}

export type RangeSelectorData = readonly RangeSelectorSeries[] | readonly TimedValue[]

export function normalizeRangeSelectorSeries(data: RangeSelectorData = []): readonly RangeSelectorSeries[] {
  return Array.isArray(data[0]) ? [{ label: 'Value', data: data as TimedValue[] }] : (data as RangeSelectorSeries[])
}

/** All series over one column of all their times. */
export function buildRangeSelectorDataset(data?: RangeSelectorData): {
  dataset: XYDataSet
  series: ChartSeries[]
  range?: AxisRange
} {
  const kept = normalizeRangeSelectorSeries(data).filter(series => series.data.length > 0)
  const valuesByTime = kept.map(series => new Map(series.data.map(([time, value]) => [+time, value])))
  const times = Float64Array.from(new Set(valuesByTime.flatMap(values => [...values.keys()])))
    .filter(Number.isFinite)
    .sort()
  const columns = valuesByTime.map((values, i) => [`value${i}`, times.map(time => values.get(time) ?? NaN)] as const)
  const dataset = new XYDataSet({
    schema: { timestamp: { pattern: 'progressive' }, ...Object.fromEntries(columns.map(([key]) => [key, {}])) },
  })
  dataset.setSamples({ timestamp: times, ...Object.fromEntries(columns) })
  return {
    dataset,
    series: kept.map(({ label, color }, i) => ({ label, color, mapping: { x: 'timestamp', y: `value${i}` } })),
    range: times.length > 0 ? { start: times[0], end: times[times.length - 1] } : undefined,
  }
}

/** A span keeps its length and is shifted inside; one that is too long becomes the bounds. */
export function clampRangeInto(range: AxisRange, bounds: AxisRange): AxisRange {
  const length = range.end - range.start
  if (length >= bounds.end - bounds.start) return { ...bounds }
  if (range.start < bounds.start) return { start: bounds.start, end: bounds.start + length }
  if (range.end > bounds.end) return { start: bounds.end - length, end: bounds.end }
  return range
}

// Records have the time of the instrument's clock, whatever its zone, and it counts as UTC: shown in that way, it is the
// time that the clock showed.

/** Nothing for a time that never was, such as 30 February. */
export function parseRangeField(text: string): Date | undefined {
  const instant = parseInstant(text, true)
  return instant === undefined ? undefined : new Date(instant)
}

export const toRangeFieldText = formatUtcDateTime

export function rangeFieldRule(text: string): true | string {
  return parseRangeField(text) !== undefined || 'Format: YYYY-MM-DD HH:mm:ss'
}

export function formatFullRangeEnd(date: Date): string {
  const digits = '2-digit'
  return date.toLocaleString(undefined, {
    year: digits,
    month: digits,
    day: digits,
    hour: digits,
    minute: digits,
    hourCycle: 'h23',
    timeZone: 'UTC',
  })
}
