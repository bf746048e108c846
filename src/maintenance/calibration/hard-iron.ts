import { defineStore } from 'pinia'
import type {} from 'pinia-plugin-persistedstate'
import { ref } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import { isConnectedRealInstrument, type Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { readHardIron } from '@/instruments/objects/read-outs'
import { keyOf } from '@/instruments/running-work/owed-settings'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { features } from '@/shell/features'
import type { Offset } from './fit/points'

/** Whether commands reach this very instrument. */
export function isReachable(instrument: Instrument): instrument is OrvexInstrument {
  return instrument === useInstrumentStore().instrument && isConnectedRealInstrument(instrument)
}

export async function readOffset(instrument: OrvexInstrument): Promise<Offset> {
  const { hardIronX = 0, hardIronY = 0, hardIronZ = 0 } = (await readHardIron(instrument)) ?? {}
  return [hardIronX, hardIronY, hardIronZ]
}

/** In force at once, but not saved. */
async function sendOffset(instrument: OrvexInstrument, [hardIronX, hardIronY, hardIronZ]: Offset) {
  await instrument.configure({ user: { hardIronX, hardIronY, hardIronZ } }, false)
}

export const formatOffset = (offset: Offset) => `[${offset.map(value => value.toFixed(4)).join(', ')}]`

export const notRestored = 'Failed to restore compass offset. Switch the instrument off and on before you deploy it.'

const isSame = (first: Offset, second: Offset) => first.every((value, axis) => value === second[axis])

/**
 * A calibration zeroes the compass offsets while it streams. The old ones are owed to the instrument: it would measure
 * wrong headings without them, and the next SAVE,USER would make that permanent. The debt outlasts the application,
 * for the instrument's batteries keep the zeros.
 */
export const useDisplacedOffsets = defineStore(
  'displacedOffsets',
  () => {
    const debts = ref<Partial<Record<string, { original: Offset; standIn: Offset }>>>({})
    /** An instrument is another object with each connection. */
    const displacedIn = new WeakSet<Instrument>()
    let restoring: Promise<Offset | undefined> | undefined

    const isOwed = (instrument: Instrument) => keyOf(instrument) in debts.value
    const forget = (instrument: Instrument) => void delete debts.value[keyOf(instrument)]

    async function restore(instrument: OrvexInstrument) {
      const debt = debts.value[keyOf(instrument)]
      if (!debt) return undefined
      // Between two connections it may have been restarted, or calibrated elsewhere.
      const isStillOwed = displacedIn.has(instrument) || isSame(await readOffset(instrument), debt.standIn)
      if (isStillOwed) await sendOffset(instrument, debt.original)
      forget(instrument)
      return isStillOwed ? debt.original : undefined
    }

    return {
      debts,
      isOwed,
      isOwedFromBefore: (instrument: Instrument) => isOwed(instrument) && !displacedIn.has(instrument),
      /** The offsets in force are the wanted ones. */
      forget,
      /** Sends `standIn`, and remembers what the instrument had before the first such change. */
      async displace(instrument: OrvexInstrument, before: Offset, standIn: Offset): Promise<void> {
        const key = keyOf(instrument)
        // First: a command whose reply is lost may have been carried out.
        if (!isSame(before, standIn)) debts.value[key] = { original: debts.value[key]?.original ?? before, standIn }
        displacedIn.add(instrument)
        await sendOffset(instrument, standIn)
      },
      /** Writes back what is owed, if anything is, and gives it. After a failure it stays owed. */
      putBack(instrument: OrvexInstrument): Promise<Offset | undefined> {
        return (restoring ??= restore(instrument).finally(() => (restoring = undefined)))
      },
    }
  },
  { persist: { key: 'quorvaneDisplacedOffsets' } },
)

/** While it is set other pages are covered, and every way out first ends the calibration. */
export function setCalibrating(instrument: Instrument, isCalibrating: boolean): void {
  const instrumentStore = useInstrumentStore()
  instrumentStore.isStreamingCalibration = isCalibrating
  const stop = async () => {
    await features.stopCalibration()
    return !instrumentStore.isStreamingCalibration && !useDisplacedOffsets().isOwed(instrument)
  }
  useRunningWork().keep({ name: 'calibration', needs: 'link', stop }, () => instrumentStore.isStreamingCalibration)
}

/** Gives the current instrument the offsets back that a calibration of an earlier connection has left zero. */
export async function restoreCompassOffsets(): Promise<void> {
  const displaced = useDisplacedOffsets()
  const { instrument } = useInstrumentStore()
  if (!instrument || !isReachable(instrument) || !displaced.isOwedFromBefore(instrument)) return
  try {
    const restored = await displaced.putBack(instrument)
    if (!restored) return
    const message = `A compass calibration was not finished. Compass offset restored to ${formatOffset(restored)}`
    reportSuccess(message, LogMap.COMPASS_CALIBRATION_OK)
  } catch (failure) {
    reportFailure(failure, LogMap.COMPASS_CALIBRATION_FAILED, notRestored)
    // The card that now covers the other pages tries again.
    if (isReachable(instrument)) setCalibrating(instrument, true)
  }
}
