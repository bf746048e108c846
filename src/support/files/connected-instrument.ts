import { maskSecrets } from '@/engine/masking'
import type { Instrument, LiveInstrument } from '@/instruments/objects/class-lookup'
import type { InstrumentLogItem } from '@/instruments/objects/read-outs'

export function isConnectedRealInstrument(instrument: Instrument | undefined): instrument is LiveInstrument {
  return instrument !== undefined && !instrument.isVirtual && instrument.isConnected.value
}

/** Meant for other people's eyes: without the network password. */
export function describeSettings(instrument: Instrument | undefined) {
  return maskSecrets({
    firmware: instrument?.fwVersion ?? {},
    config: instrument?.config.value ?? {},
    hardware: instrument?.hardware ?? {},
  })
}

/** The instrument as one that keeps logs. */
export function withLogs(instrument: Instrument) {
  if (instrument.isVirtual) throw new Error('Not possible with a virtual instrument')
  if (!('readLog' in instrument)) throw new Error('Not possible with a tessel instrument')
  return instrument
}

export async function readLogItems(instrument: Instrument, logId: string): Promise<InstrumentLogItem[]> {
  return (await withLogs(instrument).readLog(logId)) as InstrumentLogItem[]
}
