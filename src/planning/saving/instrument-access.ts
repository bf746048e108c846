import { findProtocolFunction } from '@/engine/protocol/protocol'
import type { Translate } from '@/i18n/messages'
import type { Instrument } from '@/instruments/objects/class-lookup'
import { OrvexInstrument } from '@/instruments/objects/orvex-instrument'

/** Planning talks only to a live, connected instrument of the second generation that takes commands. */
export function isCommandReady(instrument: Instrument | undefined): instrument is OrvexInstrument {
  return instrument instanceof OrvexInstrument && instrument.readiness.value === 'ready'
}

/** Before anything is changed: a serial line doesn't tell when its cable is moved to another instrument. */
export async function requireSameInstrument(instrument: OrvexInstrument, t: Translate): Promise<void> {
  const { protocol } = instrument
  const getId = findProtocolFunction(protocol, 'getId') ?? protocol.readId
  const reply = await instrument.executeCommand(getId()).catch(() => undefined)
  // One that was never given a number counts as 0, as at the connect.
  const serialNumber = reply && ((reply as { serialNumber?: number }).serialNumber ?? 0)
  if (serialNumber === instrument.serialNumber) return
  if (!serialNumber) throw new Error(t('planningContent.unknownInstrument'))
  throw new Error(t('planningContent.otherInstrument', { serialNumber }))
}
