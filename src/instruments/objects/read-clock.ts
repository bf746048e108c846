import type { LiveInstrument } from './class-lookup'
import { readClockFields, type ClockFields } from './clock-fields'
import { Pellix2Instrument } from './families/pellix2'

/** The instant that the instrument's clock shows, which runs in UTC or in the computer's local time. */
export async function readInstrumentClock(instrument: LiveInstrument, isUtc: boolean): Promise<Date> {
  const { year, month, day, hour, minute, second } = await readFields(instrument)
  const fields = [year, month - 1, day, hour, minute, second] as const
  // Not by today's offset: the clock may stand in the other half of the year.
  const date = isUtc ? new Date(Date.UTC(...fields)) : new Date(...fields)
  if (Number.isNaN(date.getTime())) throw new Error('The instrument did not tell a time')
  return date
}

async function readFields(instrument: LiveInstrument): Promise<ClockFields> {
  // The first generation's reply is a date with the clock's figures as its UTC fields.
  if (instrument.family === 'TESSEL') return readClockFields(await instrument.getClock(), true)
  return (await (instrument instanceof Pellix2Instrument
    ? instrument.readClock()
    : instrument.getClock())) as ClockFields
}
