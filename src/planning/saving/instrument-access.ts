import type { Instrument } from '@/instruments/objects/class-lookup'
import { OrvexInstrument } from '@/instruments/objects/orvex-instrument'

/** Planning talks only to a live, connected instrument of the second generation that takes commands. */
export function isCommandReady(instrument: Instrument | undefined): instrument is OrvexInstrument {
  return instrument instanceof OrvexInstrument && instrument.readiness.value === 'ready'
}
