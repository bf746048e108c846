import type { Instrument } from '@/instruments/objects/class-lookup'
import { OrvexInstrument } from '@/instruments/objects/orvex-instrument'

/** Planning talks only to a live, connected instrument of the second generation that takes commands. */
export function isCommandReady(instrument: Instrument | undefined): instrument is OrvexInstrument {
  return instrument instanceof OrvexInstrument && instrument.isConnected.value && instrument.eState.value === 'Command'
}

/** Why something failed: in the instrument's own words when it refused and still answers, else in the failure's. */
export async function explainFailure(instrument: Instrument | undefined, failure: unknown): Promise<string> {
  const message = failure instanceof Error ? failure.message : String(failure)
  const isRefusal = /ERROR|CLI command failed/.test(message)
  if (!isRefusal || !(instrument instanceof OrvexInstrument)) return message
  return (await instrument.getError().catch(() => '')) || message
}
