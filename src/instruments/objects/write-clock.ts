import { formatLocalDateTime, formatUtcDateTime } from '@/base/dates'
import type { LiveInstrument } from './class-lookup'
import { Pellix2Instrument } from './families/pellix2'

/** Older firmware takes no longer name of a time zone. */
const shortZoneNameLength = 11

/** Sets the clock in the best way that the firmware knows, and gives the news for the user. */
export async function writeInstrumentClock(
  instrument: LiveInstrument,
  isUtc: boolean,
  readTime = () => new Date(),
): Promise<string> {
  const [first, ...fallbacks] = listWays(instrument, isUtc)
  // The time is taken anew for each way: one that fails may have taken seconds.
  const attempt = async (setClock: (time: Date) => Promise<unknown>) => {
    const time = readTime()
    await setClock(time)
    return time
  }
  const time = await fallbacks.reduce((earlier, way) => earlier.catch(() => attempt(way)), attempt(first))
  return `Instrument clock set to ${isUtc ? `${formatUtcDateTime(time)} (UTC)` : formatLocalDateTime(time)}`
}

function listWays(instrument: LiveInstrument, isUtc: boolean): ((time: Date) => Promise<unknown>)[] {
  if (instrument instanceof Pellix2Instrument) return [time => instrument.writeClock(time, isUtc)]
  const withoutZone = (time: Date) => instrument.setClock(time, isUtc)
  const knowsZones = instrument.type === 'ondrel2' || instrument.type === 'welm2'
  if (instrument.family === 'TESSEL' || !knowsZones) return [withoutZone]
  const zone = isUtc ? 'UTC' : Intl.DateTimeFormat().resolvedOptions().timeZone.slice(0, shortZoneNameLength)
  return [
    time => instrument.setClockExt(time, isUtc),
    time => instrument.setClockExt(time, isUtc, undefined, zone),
    withoutZone,
  ]
}
