/*
 * Gathers what a plan has to know of an instrument: who it is, what it is set to, how full its
 * recorder is and what it says of its power use and velocity range. The snapshot sends no command
 * and is handed a recorder state that was read before. Both readers ask only an instrument that is
 * ready for commands and only with queries that its protocol has. A query that fails gives
 * undefined values, so planning can go on without them.
 */
import { isPlainRecord } from '@/base/objects'
import { findProtocolFunction } from '@/engine/protocol/protocol'
import { LogMap } from '@/instruments/logging/logger'
import type { Instrument } from '@/instruments/objects/class-lookup'
import { explainFailure } from '@/instruments/objects/explain-failure'
import type { RecorderState } from '@/instruments/objects/orvex-instrument'
import { reportFailedRead } from '@/instruments/stores/report-failed-read'
import { deepCopy } from '../document/field'
import type { InstrumentSnapshot } from '../document/snapshot'
import type { ReadOuts } from '../performance/anchor'
import { isCommandReady } from '../saving/instrument-access'

// Of an instrument that takes no commands now nothing is read.

export function takeSnapshot(instrument: Instrument, recorderState?: RecorderState): InstrumentSnapshot {
  const { id, headId = '', serialNumber, type, hardware, limits, config } = instrument
  const identity = { id, headId, serialNumber: String(serialNumber), type }
  return deepCopy({ ...identity, recorderState, hardware, limits: limits.value, config: config.value })
}

/** Undefined for an instrument without a recorder, and after a failure, which the user is told. */
export async function readRecorderState(instrument: Instrument): Promise<RecorderState | undefined> {
  if (!isCommandReady(instrument)) return undefined
  const queries = ['getRecorderState', 'readRecorderStatus']
  // Either name in the protocol is enough. With neither, no command is sent and the user is told
  // nothing.
  if (!queries.some(name => findProtocolFunction(instrument.protocol, name))) return undefined
  try {
    return await instrument.getRecorderState()
  } catch (failure) {
    // This failure means that the reading isn't there for the instrument, so it counts like a
    // missing recorder and raises no notice.
    if (String(failure).includes('not implemented yet')) return undefined
    const reason = await explainFailure(instrument, failure)
    reportFailedRead(failure, LogMap.COMMAND_ERROR, `Could not read recorder state. ${reason}`)
    return undefined
  }
}

/** Read anew, for they don't follow the settings written since the connect. A failure leaves the models unscaled. */
export async function readReadOuts(instrument: Instrument): Promise<ReadOuts | undefined> {
  if (!isCommandReady(instrument)) return undefined
  const read = async (name: string) => {
    const query = findProtocolFunction(instrument.protocol, name)
    // A query that the protocol lacks and one that is refused both end as an empty record, whose
    // figures are undefined.
    const reply = query && (await instrument.executeCommand(query()).catch(() => undefined))
    return (isPlainRecord(reply) ? reply : {}) as Partial<Record<string, number>>
  }
  if (instrument.type !== 'pellix2') return { power: (await read('getPowerUse')).total }
  const { total } = await read('readPowerUse')
  const { horizontal, vertical } = await read('readVelocityRange')
  return { power: total, horizontalVelocityRange: horizontal, verticalVelocityRange: vertical }
}
