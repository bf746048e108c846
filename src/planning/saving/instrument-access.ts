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
  const { serialNumber } = (reply ?? {}) as { serialNumber?: number }
  if (serialNumber === undefined) throw new Error(t('planningContent.unknownInstrument'))
  if (serialNumber !== instrument.serialNumber) throw new Error(t('planningContent.otherInstrument', { serialNumber }))
}
