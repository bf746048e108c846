import { Advice } from '@/base/failures'
import { isRefusal } from '@/engine/replies/reply-lines'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { isOffsetOwed, isReachable, notRestored, setCalibrating } from '../hard-iron'
import { startCompassStream, stopCompassStream, type CompassListener } from './compass-stream'

const settingsLeft =
  'The connection ended during the compass calibration, and the instrument still has the settings for it. ' +
  'Connect again to have yours written back, or switch the instrument off and on.'

/** The stream behind a calibration or verification. Once it has ended the old offsets are back, however it ended. */
export function createCalibrationStream(instrument: Instrument, putBack: () => Promise<unknown>) {
  const instrumentStore = useInstrumentStore()
  /** From the start until the instrument takes commands again. */
  let isOpen = false
  let stopListening: (() => void) | undefined

  /** At once, not at Cancel: whoever leaves, disconnects or closes the window without an Update leaves no zeros. */
  async function restoreInstrument() {
    await putBack()
    if (!isReachable(instrument) && isOffsetOwed(instrument)) {
      reportFailure(new Error(settingsLeft), LogMap.COMPASS_CALIBRATION_FAILED)
    }
  }

  return {
    isOpen: () => isOpen,
    /** `prepare` sees to the offsets first. Gives whether the samples come, and reports when they don't. */
    async start(live: OrvexInstrument, prepare: () => Promise<void>, listener: CompassListener): Promise<boolean> {
      setCalibrating(live, true)
      try {
        await prepare()
        stopListening = await startCompassStream(live, listener).catch(async failure => {
          // Its reply may be lost: one that measures takes none of its settings back.
          if (!isRefusal(failure)) await live.stopStreaming().catch(() => undefined)
          throw failure
        })
        isOpen = true
      } catch (failure) {
        reportFailure(failure, LogMap.START_CALIBRATION_FAILED, 'Failed to start compass calibration.')
        await restoreInstrument()
      }
      return isOpen
    },
    /** False when the instrument won't stop. It is asked again with the next click. */
    async end(): Promise<boolean> {
      stopListening?.()
      stopListening = undefined
      const failure = isReachable(instrument) ? await stopCompassStream(instrument) : undefined
      isOpen = failure !== undefined && isReachable(instrument)
      if (!isOpen) await restoreInstrument()
      // With another one on the cable, that would be switched off, in the midst of its deployment.
      else if (isOffsetOwed(instrument) && !(failure instanceof Advice)) {
        reportFailure(new Error(notRestored), LogMap.COMPASS_CALIBRATION_FAILED)
      }
      return failure === undefined
    },
    /** Other pages stay covered for as long as they would work with a zeroed compass. */
    coverOtherPages(): void {
      if (isReachable(instrument)) setCalibrating(instrument, isOpen || isOffsetOwed(instrument))
      else if (instrument === instrumentStore.instrument) instrumentStore.isStreamingCalibration = false
    },
  }
}
