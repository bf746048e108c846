import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { endRecording } from '@/live/recording/recording'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import { measurements, startOrStop } from './measurements'
import { forgetSettings } from './reread-settings'
import { takeEveryStep, type StepFailure } from './take-every-step'
import { listUndoSteps } from './undo-measurement'

/** For the guard card of other pages, which reports its failure. */
export async function stopDiagnostics(): Promise<void> {
  const instrumentStore = useInstrumentStore()
  const { instrument } = instrumentStore
  const isLive = instrument && !instrument.isVirtual && instrument.family === 'ORVEX'
  const failed = isLive ? await stopInstrument(instrument) : undefined
  if (!instrumentStore.isStreaming) useDiagnosticsStore().resetStreamingState()
  if (failed) throw new Error(failed.reason, { cause: failed.failure })
}

/** For the toolbar and the ways out. Tells whether all went well; the user is told `failureText` and the reason if not. */
export async function stopMeasurement(instrument: OrvexInstrument, failureText: string): Promise<boolean> {
  const instrumentStore = useInstrumentStore()
  const store = useDiagnosticsStore()
  if (instrumentStore.isStopping) return false
  const measurement = measurements[store.isPlayingProbeCheck ? 'probeCheck' : 'spectrum']

  const failed = await stopInstrument(instrument)
  if (failed) reportFailure(failed.failure, measurement.stopFailureCode, `${failureText}: ${failed.reason}`)
  // While it measures on, Stop can be pressed again and other pages stay covered.
  if (instrumentStore.isStreaming) return false
  instrumentStore.isStreamingDiagnostics = false
  store[measurement.isPlaying] = false
  if (measurement === measurements.spectrum) store.dataStreamStatus = 'stop'
  return !failed && instrument.isConnected.value
}

function stopInstrument(instrument: OrvexInstrument): Promise<StepFailure | undefined> {
  const instrumentStore = useInstrumentStore()
  return useRunningWork().run(startOrStop, () => {
    instrumentStore.isStopping = true
    useDiagnosticsStore().isLookingForData = false
    return stopAndUndo(instrument).finally(() => (instrumentStore.isStopping = false))
  })
}

async function stopAndUndo(instrument: OrvexInstrument): Promise<StepFailure | undefined> {
  if (instrument.device.isRecording) {
    // The instrument is none the worse for it, so it is no failure of the stop.
    await endRecording(instrument).catch(failure => reportFailure(failure, LogMap.STOP_RECORDING_FAILED))
  }
  const notStopped = await takeEveryStep(instrument, [() => instrument.stopStreaming()])
  if (notStopped) {
    // It takes no commands, and each would keep the user waiting for its time-out.
    forgetSettings(instrument)
    return notStopped
  }
  return takeEveryStep(instrument, listUndoSteps(instrument))
}
