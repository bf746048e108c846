import { isPlainRecord } from '@/base/objects'
import { parseSensorConfig } from '@/records/orvex/sensor-config'

/** What an instrument tells of the zone of its clock; at least one of the two. */
export interface ClockMetadata {
  /** As "+01:00"; wins over the zone. */
  offset?: string
  /** As "Europe/Oslo". */
  timeZone?: string
}

const minuteMs = 60_000
const dayMs = 86_400_000

/** From the configuration text in the stream, else from the configuration that was read when connecting. */
export function resolveClockMetadata(header: string | undefined, clockAsString: unknown): ClockMetadata | undefined {
  const tree = header ? parseSensorConfig(header) : undefined
  return readClockFields(tree?.GETCLOCKSTR) ?? readClockFields(tree?.READCLOCKSTR) ?? readClockFields(clockAsString)
}

export function readClockFields(entry: unknown): ClockMetadata | undefined {
  if (!isPlainRecord(entry)) return undefined
  const read = (argument: string, name: string) => {
    const value = entry[argument in entry ? argument : name]
    return typeof value === 'string' ? value.trim() : ''
  }
  const [offset, timeZone] = [read('OFFSET', 'offset'), read('TZ', 'timeZone')]
  if (!offset && !timeZone) return undefined
  return { ...(offset && { offset }), ...(timeZone && { timeZone }) }
}

/** The true instant of a clock reading that stands in a date's UTC fields. A RangeError says why there is none. */
export function toInstrumentLocalTime(rawTime: Date, metadata: ClockMetadata | undefined): Date | undefined {
  const { offset, timeZone } = metadata ?? {}
  if (!offset && !timeZone) return undefined
  const reading = rawTime.getTime()
  if (!Number.isFinite(reading)) throw new RangeError('Invalid raw instrument time')
  return new Date(offset ? reading - parseClockOffset(offset) : findInstant(reading, timeZone!))
}

/** In ms. */
export function parseClockOffset(offset: string): number {
  const [, sign, hours, minutes] = /^([+-])([01]\d|2[0-3]):([0-5]\d)$/.exec(offset) ?? []
  if (!sign) throw new RangeError(`Invalid instrument clock offset: ${offset}`)
  return (sign === '-' ? -1 : 1) * (Number(hours) * 60 + Number(minutes)) * minuteMs
}

/** The instant, in ms, at which this computer's wall clock shows the reading. */
export function rawTimeAsLocalClock(rawTime: Date): number {
  return new Date(
    rawTime.getUTCFullYear(),
    rawTime.getUTCMonth(),
    rawTime.getUTCDate(),
    rawTime.getUTCHours(),
    rawTime.getUTCMinutes(),
    rawTime.getUTCSeconds(),
    rawTime.getUTCMilliseconds(),
  ).getTime()
}

function findInstant(reading: number, timeZone: string): number {
  const offsets = new Set([reading - dayMs, reading, reading + dayMs].map(time => zoneOffsetAt(time, timeZone)))
  const instants = [...offsets]
    .map(offset => reading - offset)
    .filter(instant => instant + zoneOffsetAt(instant, timeZone) === reading)
  if (instants.length === 1) return instants[0]
  throw new RangeError(`Instrument clock time is ambiguous or nonexistent in ${timeZone}; a numeric offset is required`)
}

/** Asking the zone database is slow, and a history brings thousands of records, many to the second. */
let zone: { name: string; format: Intl.DateTimeFormat; offsets: Map<number, number> } | undefined

function zoneOffsetAt(instant: number, timeZone: string): number {
  if (zone?.name !== timeZone) zone = { name: timeZone, format: createWallClock(timeZone), offsets: new Map() }
  const { format, offsets } = zone
  const wholeSecond = Math.floor(instant / 1000) * 1000
  const known = offsets.get(wholeSecond)
  if (known !== undefined) return known

  const parts = Object.fromEntries(format.formatToParts(wholeSecond).map(({ type, value }) => [type, Number(value)]))
  const offset = Date.UTC(parts.year, parts.month - 1, parts.day, parts.hour, parts.minute, parts.second) - wholeSecond
  if (offsets.size >= 64) offsets.clear()
  offsets.set(wholeSecond, offset)
  return offset
}

function createWallClock(timeZone: string): Intl.DateTimeFormat {
  return new Intl.DateTimeFormat('en-US', {
    timeZone,
    // The other 24-hour clock reads 24 at midnight.
    hourCycle: 'h23',
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    minute: 'numeric',
    second: 'numeric',
  })
}
