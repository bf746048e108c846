import { pad2 } from '@/base/bytes'
import { formatLocalDateTime, formatUtcDateTime } from '@/base/dates'

/** The six groups of digits of "YYYY-MM-DD HH:mm:ss". */
const segmentNames = ['year', 'month', 'day', 'hour', 'minute', 'second'] as const
type SegmentName = (typeof segmentNames)[number]

export interface Segment {
  name: SegmentName
  start: number
  end: number
}

/** The instant as "YYYY-MM-DD HH:mm:ss"; empty for what is no instant. */
export function formatInstant(instant: number, isUTC: boolean): string {
  const date = new Date(instant)
  if (Number.isNaN(date.getTime())) return ''
  return isUTC ? formatUtcDateTime(date) : formatLocalDateTime(date)
}

/** Nothing for a text in another form, and for a time that never was: 31 February, or the hour that spring leaves out. */
export function parseInstant(text: string, isUTC: boolean): number | undefined {
  if (!/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/.test(text)) return undefined
  const [year, month, day, hour, minute, second] = text.split(/\D/).map(Number)
  const instant = isUTC
    ? Date.UTC(year, month - 1, day, hour, minute, second)
    : new Date(year, month - 1, day, hour, minute, second).getTime()
  // The calendar rolls impossible dates over in silence.
  return formatInstant(instant, isUTC) === text ? instant : undefined
}

export function listSegments(text: string): Segment[] {
  const groups = [...text.matchAll(/\d+/g)].slice(0, segmentNames.length)
  return groups.map((group, index) => ({
    name: segmentNames[index],
    start: group.index,
    end: group.index + group[0].length,
  }))
}

/** Index of the segment that the caret stands in, or last passed. */
export function segmentIndexAt(segments: Segment[], caret: number): number {
  return Math.max(
    0,
    segments.findLastIndex(segment => segment.start <= caret),
  )
}

/** Past its limit a segment carries into the next greater one; a day that the new month lacks becomes its last day. */
export function stepSegment(text: string, name: SegmentName, by: 1 | -1): string | undefined {
  // The fields are stepped as if in UTC, which has every hour once.
  const instant = parseInstant(text, true)
  if (instant === undefined) return undefined
  const date = new Date(instant)
  switch (name) {
    case 'year':
    case 'month': {
      const day = date.getUTCDate()
      date.setUTCDate(1)
      date.setUTCMonth(date.getUTCMonth() + (name === 'year' ? 12 * by : by))
      const daysInMonth = new Date(Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + 1, 0)).getUTCDate()
      date.setUTCDate(Math.min(day, daysInMonth))
      break
    }
    default:
      date.setTime(instant + by * { day: 86_400_000, hour: 3_600_000, minute: 60_000, second: 1000 }[name])
  }
  const stepped = formatInstant(date.getTime(), true)
  return parseInstant(stepped, true) === undefined ? undefined : stepped
}

/** "UTC", or the local zone as its distance from UTC at that instant. */
export function timeZoneLabelOf(instant: number, isUTC: boolean): string {
  const offset = -new Date(instant).getTimezoneOffset()
  if (isUTC || Number.isNaN(offset)) return 'UTC'
  const minutes = Math.abs(offset)
  return `UTC${offset < 0 ? '−' : '+'}${pad2(Math.floor(minutes / 60))}:${pad2(minutes % 60)}`
}
