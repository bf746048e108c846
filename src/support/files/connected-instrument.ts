import { maskSecrets } from '@/engine/masking'
import type { Instrument, LiveInstrument } from '@/instruments/objects/class-lookup'
import type { InstrumentLogItem } from '@/instruments/objects/read-outs'
import { useRunningWork } from '@/instruments/running-work/running-work'

/** Meant for other people's eyes: without the network password. */
export function describeSettings(instrument: Instrument | undefined) {
  return maskSecrets({
    firmware: instrument?.fwVersion ?? {},
    config: instrument?.config.value ?? {},
    hardware: instrument?.hardware ?? {},
  })
}

const logObstacles = {
  // It would refuse, and the refusal would end a compass calibration that runs behind this page.
  stopStreamFirst: 'Not possible while the instrument is streaming: stop the stream first',
  deployedOrBusy: 'Not possible while the instrument is deployed or busy',
}

export type LogObstacle = keyof typeof logObstacles

/** Why the instrument can't be asked for its logs now. */
export function findLogObstacle({ readiness }: LiveInstrument): LogObstacle | undefined {
  if (readiness.value === 'streaming') return 'stopStreamFirst'
  return readiness.value === 'ready' && !useRunningWork().holder ? undefined : 'deployedOrBusy'
}

/** The instrument as one that keeps logs and can be asked for them now. */
export function withLogs(instrument: Instrument) {
  if (instrument.isVirtual) throw new Error('Not possible with a virtual instrument')
  if (!('readLog' in instrument)) throw new Error('Not possible with a tessel instrument')
  const obstacle = findLogObstacle(instrument)
  if (obstacle) throw new Error(logObstacles[obstacle])
  return instrument
}

export async function readLogItems(instrument: Instrument, logId: string): Promise<InstrumentLogItem[]> {
  return (await withLogs(instrument).readLog(logId)) as InstrumentLogItem[]
}
