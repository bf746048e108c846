import { parseInstant } from '@/components/fields/date-time-text'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { readClockFields, type ClockFields } from '@/instruments/objects/clock-fields'
import { Pellix2Instrument } from '@/instruments/objects/families/pellix2'

/** The instant that the instrument's clock shows, which runs in UTC or in the computer's local time. */
export async function readInstrumentClock(instrument: LiveInstrument, isUtc: boolean): Promise<Date> {
  const { year, month, day, hour, minute, second } = await readFields(instrument)
  const fields = [year, month - 1, day, hour, minute, second] as const
  // Not by today's offset: the clock may stand in the other half of the year.
  const date = isUtc ? new Date(Date.UTC(...fields)) : new Date(...fields)
  if (Number.isNaN(date.getTime())) throw new Error('The instrument did not tell a time')
  return date
}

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

async function readFields(instrument: LiveInstrument): Promise<ClockFields> {
  // The first generation's reply is a date with the clock's figures as its UTC fields.
  if (instrument.family === 'TESSEL') return readClockFields(await instrument.getClock(), true)
  return (await (instrument instanceof Pellix2Instrument
    ? instrument.readClock()
    : instrument.getClock())) as ClockFields
}
