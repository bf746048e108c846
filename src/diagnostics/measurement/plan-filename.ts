import { findProtocolFunction } from '@/engine/protocol/protocol'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { configOf } from '@/live/start/initial-config'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import type { Measurement } from './measurements'

/** An empty name is a name: with it the instrument records nothing. */
export async function setPlanFilename(instrument: LiveInstrument, filename: string | undefined): Promise<void> {
  if (filename === undefined) return
  const setPlan = findProtocolFunction(instrument.protocol, 'setPlan')
  if (!setPlan) throw new Error('Instrument does not support setting a plan filename')
  await instrument.executeCommand(setPlan({ filename }))
}

/** Gives the name that is to come back. */
export function rememberPlanFilename(instrument: LiveInstrument, { originalPlanFilename }: Measurement) {
  const store = useDiagnosticsStore()
  // One that was never given back is still the right one: the configuration has held an empty name since.
  if (store[originalPlanFilename]?.instrumentId !== instrument.id) {
    store[originalPlanFilename] = { instrumentId: instrument.id, filename: configOf(instrument).plan?.filename }
  }
  return store[originalPlanFilename].filename
}
