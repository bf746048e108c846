import { formatLocalDateTime, formatUtcDateTime } from '@/base/dates'
import { Pellix2Instrument } from '@/instruments/objects/families/pellix2'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'

/** Older firmware takes no longer name of a time zone. */
const shortZoneNameLength = 11

export const toDateTimeText = (date: Date, utc: boolean) => (utc ? formatUtcDateTime(date) : formatLocalDateTime(date))

/** Sets the clock in the best way that the firmware knows, and gives the time that it was set to. */
export async function synchronizeClock(instrument: OrvexInstrument, utc: boolean): Promise<Date> {
  const [first, ...fallbacks] = listWays(instrument, utc)
  // The time is taken anew for each way: one that fails may have taken seconds.
  const attempt = async (setClock: (now: Date) => Promise<unknown>) => {
    const now = new Date()
    await setClock(now)
    return now
  }
  return fallbacks.reduce((earlier, way) => earlier.catch(() => attempt(way)), attempt(first))
}

function listWays(instrument: OrvexInstrument, utc: boolean): ((now: Date) => Promise<unknown>)[] {
  if (instrument instanceof Pellix2Instrument) return [now => instrument.writeClock(now, utc)]
  const withoutZone = (now: Date) => instrument.setClock(now, utc)
  if (instrument.type !== 'ondrel2' && instrument.type !== 'welm2') return [withoutZone]
  const zone = utc ? 'UTC' : Intl.DateTimeFormat().resolvedOptions().timeZone.slice(0, shortZoneNameLength)
  return [
    now => instrument.setClockExt(now, utc),
    now => instrument.setClockExt(now, utc, undefined, zone),
    withoutZone,
  ]
}
