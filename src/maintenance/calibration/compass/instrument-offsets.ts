import { shallowReactive } from 'vue'
import { findProtocolFunction } from '@/engine/protocol/protocol'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import type { Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { rereadGroup } from '@/instruments/objects/read-outs'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import { magnetometerOf } from '../fit/magnetometers'
import { noOffset, type Offset } from '../fit/points'
import {
  displaceOffset,
  formatOffset,
  isOffsetOwed,
  isReachable,
  keepOffset,
  notRestored,
  putBackOffset,
  readOffset,
} from '../hard-iron'

const failures = { get: 'Failed to get compass offset', set: 'Failed to set compass offset', restore: notRestored }

/** The compass offsets in the instrument. Each operation reports its own failure, and gives whether it succeeded. */
export function useInstrumentOffsets(instrument: Instrument) {
  const { roundForWriting } = magnetometerOf(instrument.type)
  const offsets = shallowReactive({ inForce: noOffset, isKnown: false, isWriting: false })

  async function attempt(verb: keyof typeof failures, work: (live: OrvexInstrument) => Promise<void>) {
    if (!isReachable(instrument)) return false
    offsets.isWriting = verb !== 'get'
    try {
      await work(instrument)
      return true
    } catch (failure) {
      reportFailure(failure, LogMap.COMPASS_CALIBRATION_FAILED, failures[verb])
      return false
    } finally {
      offsets.isWriting = false
    }
  }

  const readOffsets = () =>
    attempt('get', async live => {
      offsets.inForce = await readOffset(live)
      offsets.isKnown = true
      reportSuccess(`Instrument compass offset read: ${formatOffset(offsets.inForce)}`, LogMap.COMPASS_CALIBRATION_OK)
    })

  /** Until they are read, the vertical offset that a 2D calibration must keep would pass for zero. */
  const knowOffsets = async () => offsets.isKnown || readOffsets()

  /** Writes and saves; without `z` the vertical offset stays. What could not be saved is taken back. */
  async function writeOffsets(x: number, y: number, z?: number): Promise<boolean> {
    if (!(await knowOffsets())) return false
    const offset: Offset = [roundForWriting(x), roundForWriting(y), roundForWriting(z ?? offsets.inForce[2])]
    const isSaved = await attempt('set', async live => {
      await displaceOffset(live, offset)
      await live.saveUserCalibration()
      await keepOffset(live)
      offsets.inForce = offset
      reportSuccess(`Compass offset set to ${formatOffset(offset)}`, LogMap.COMPASS_CALIBRATION_OK)
    })
    if (!isSaved) await putBack()
    return isSaved
  }

  const putBack = () =>
    attempt('restore', async live => {
      if (!isOffsetOwed(live)) return
      await putBackOffset(live)
      offsets.inForce = await readOffset(live)
    })

  /** Lets the raw field through, for a calibration. In 2D the vertical offset stays. */
  async function zero(mode3D: boolean): Promise<boolean> {
    if (!(await putBack()) || !(await readOffsets())) return false
    return attempt('set', async live => {
      const zeroed: Offset = [0, 0, mode3D ? 0 : offsets.inForce[2]]
      await displaceOffset(live, zeroed)
      offsets.inForce = zeroed
    })
  }

  /** The instrument resets all its user settings, pressure offset and declination too. In 2D, z is written back. */
  async function setFactoryDefaults(mode3D: boolean): Promise<void> {
    if (!mode3D && !(await knowOffsets())) return
    const [, , z] = offsets.inForce
    const isReset = await attempt('set', async live => {
      await requireSameInstrument(live)
      const setDefault = findProtocolFunction(live.protocol, 'setDefault') ?? live.protocol.loadDefault
      await live.executeCommand(setDefault({ userCalibration: true }))
      await live.saveUserCalibration()
      await keepOffset(live)
      offsets.inForce = noOffset
    })
    if (!isReset) return
    await readOffsets()
    if (!mode3D) await writeOffsets(offsets.inForce[0], offsets.inForce[1], z)
    // The configuration follows what is set, but knows no defaults.
    await attempt('get', async live => void (await rereadGroup(live, 'user')))
  }

  return { offsets, readOffsets, writeOffsets, zero, putBack, setFactoryDefaults }
}
