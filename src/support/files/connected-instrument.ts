import { maskSecrets } from '@/engine/masking'
import type { Instrument } from '@/instruments/objects/class-lookup'
import type { InstrumentLogItem } from '@/instruments/objects/read-outs'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { sayOfWork } from '@/instruments/running-work/work-texts'

/** Meant for other people's eyes: without the network password. */
export function describeSettings(instrument: Instrument | undefined) {
  return maskSecrets({
    firmware: instrument?.fwVersion ?? {},
    config: instrument?.config.value ?? {},
    hardware: instrument?.hardware ?? {},
  })
}

/** The instrument as one that keeps logs and can be asked for them now. */
export function withLogs(instrument: Instrument) {
  if (instrument.isVirtual) throw new Error('Not possible with a virtual instrument')
  if (!('readLog' in instrument)) throw new Error('Not possible with a tessel instrument')
  // It would refuse, and the refusal would end a compass calibration that runs behind this page.
  if (instrument.isStreaming.value)
    throw new Error('Not possible while the instrument is streaming: stop the stream first')
  const { holder } = useRunningWork()
  if (holder) throw new Error(sayOfWork('notFinished', holder.name))
  return instrument
}

export async function readLogItems(instrument: Instrument, logId: string): Promise<InstrumentLogItem[]> {
  return (await withLogs(instrument).readLog(logId)) as InstrumentLogItem[]
}
