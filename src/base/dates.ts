/*
 * Turns dates into fixed-width texts, in UTC or local time, and time spans into parts. The fields
 * are padded by the helpers of the bytes module, and no state is kept between calls.
 */
import { pad, pad2 } from '@/base/bytes'

export type UtcDateStyle = 'pretty' | 'compact' | 'kebab' | 'instrument'

export function formatUtcDate(date: Date, style: UtcDateStyle = 'pretty'): string {
  const year = date.getUTCFullYear()
  // Months count from 0 in Date, hence the 1 added.
  const [month, day, hours, minutes, seconds] = [
    date.getUTCMonth() + 1,
    date.getUTCDate(),
    date.getUTCHours(),
    date.getUTCMinutes(),
    date.getUTCSeconds(),
  ].map(pad2)
  switch (style) {
    case 'compact':
      return `${year}${month}${day}T${hours}${minutes}${seconds}UTC`
    case 'kebab':
      return `${year}-${month}-${day}-${hours}-${minutes}-${seconds}-UTC`
    case 'instrument':
      return `${year}-${month}-${day} ${hours}:${minutes}:${seconds}`
    default:
      return `${year}-${month}-${day} ${hours}:${minutes}:${seconds} UTC`
  }
}

/** YYYY-MM-DD HH:mm:ss in local time. */
export function formatLocalDateTime(date: Date): string {
  const day = `${pad(date.getFullYear(), 4)}-${pad2(date.getMonth() + 1)}-${pad2(date.getDate())}`
  return `${day} ${pad2(date.getHours())}:${pad2(date.getMinutes())}:${pad2(date.getSeconds())}`
}

/** YYYY-MM-DD HH:mm:ss in UTC. */
export function formatUtcDateTime(date: Date): string {
  // The first 19 characters of the ISO text end with the seconds, leaving out milliseconds and Z.
  // An invalid date makes toISOString throw.
  return date.toISOString().slice(0, 19).replace('T', ' ')
}

interface TimeSpanPart {
  unit: 'day' | 'hour' | 'minute' | 'second'
  value: number
}

/** The time left until `end` in days, hours and minutes; seconds only when there is nothing longer. */
export function splitTimeSpan(end: Date, start = new Date()): TimeSpanPart[] {
  // An end that has passed counts as 0 seconds left, and fractions of a second are dropped.
  const seconds = Math.max(0, Math.floor((end.getTime() - start.getTime()) / 1000))
  const minutes = Math.floor(seconds / 60)
  const parts: TimeSpanPart[] = [
    { unit: 'day', value: Math.floor(minutes / 1440) },
    { unit: 'hour', value: Math.floor((minutes % 1440) / 60) },
    { unit: 'minute', value: minutes % 60 },
  ]
  // 93784 seconds are 1563 minutes: 1 day, 2 hours and 3 minutes, the last 4 seconds being lost.
  // Parts of 0 are left out, even between two others.
  const filled = parts.filter(part => part.value > 0)
  return filled.length > 0 ? filled : [{ unit: 'second', value: seconds }]
}
