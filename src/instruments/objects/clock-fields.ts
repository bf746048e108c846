import { pad2 } from '@/base/bytes'

/** The fields of a date as instruments take them; the month counts from 1. */
export interface ClockFields {
  year: number
  month: number
  day: number
  hour: number
  minute: number
  second: number
}

export function readClockFields(date: Date, utc: boolean): ClockFields {
  if (utc) {
    return {
      year: date.getUTCFullYear(),
      month: date.getUTCMonth() + 1,
      day: date.getUTCDate(),
      hour: date.getUTCHours(),
      minute: date.getUTCMinutes(),
      second: date.getUTCSeconds(),
    }
  }
  return {
    year: date.getFullYear(),
    month: date.getMonth() + 1,
    day: date.getDate(),
    hour: date.getHours(),
    minute: date.getMinutes(),
    second: date.getSeconds(),
  }
}

/** The local offset at that date, not today's, as +HH:MM east of Greenwich. */
export function formatUtcOffset(date: Date): string {
  const minutes = -date.getTimezoneOffset()
  const size = Math.abs(minutes)
  return `${minutes < 0 ? '-' : '+'}${pad2(Math.floor(size / 60))}:${pad2(size % 60)}`
}

/** The date whose UTC fields are the local fields of the given one: dates go out as their UTC fields. */
export function toLocalWallClock(date: Date): Date {
  const { year, month, day, hour, minute, second } = readClockFields(date, false)
  return new Date(Date.UTC(year, month - 1, day, hour, minute, second, date.getMilliseconds()))
}
