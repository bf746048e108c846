import { parseInstant } from '@/components/fields/date-time-text'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { Pellix2Instrument } from '@/instruments/objects/families/pellix2'

export async function writeInstrumentClock(instrument: LiveInstrument, date: Date, isUtc: boolean): Promise<void> {
  const knowsZones = instrument.family === 'ORVEX' && (instrument.type === 'ondrel2' || instrument.type === 'welm2')
  if (instrument instanceof Pellix2Instrument) await instrument.writeClock(date, isUtc)
  else if (knowsZones) await instrument.setClockExt(date, isUtc)
  else await instrument.setClock(date, isUtc)
}

/** A local time with or without its seconds; nothing for any other text, and for a time that never was. */
export function parseLocalTime(text: string): Date | undefined {
  const instant = parseInstant(text.trim(), false) ?? parseInstant(`${text.trim()}:00`, false)
  return instant === undefined ? undefined : new Date(instant)
}
