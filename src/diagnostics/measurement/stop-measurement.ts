import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { endRecording } from '@/live/recording/recording'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import { measurements, type Measurement } from './measurements'
import { restorePlanFilename } from './plan-filename'
import { forgetSettings, rereadSettings } from './reread-settings'
import { takeEveryStep, type StepFailure } from './take-every-step'

/** For the guard card of other pages, which shows that it runs and reports its failure. */
export async function stopDiagnostics(): Promise<void> {
  const { instrument } = useInstrumentStore()
  const isLive = instrument && !instrument.isVirtual && instrument.family === 'ORVEX'
  const failed = isLive ? await stopInstrument(instrument, findPlayingMeasurement()) : undefined
  useDiagnosticsStore().resetStreamingState()
  if (failed) throw new Error(failed.reason, { cause: failed.failure })
}

/** For the toolbar. Never fails: the user is told `failureText` and the reason. */
export async function stopMeasurement(instrument: OrvexInstrument, failureText: string): Promise<void> {
  const instrumentStore = useInstrumentStore()
  const store = useDiagnosticsStore()
  if (instrumentStore.isStopping) return
  const measurement = findPlayingMeasurement()

  instrumentStore.isStopping = true
  const failed = await stopInstrument(instrument, measurement)
  if (failed) reportFailure(failed.failure, measurement.stopFailureCode, `${failureText}: ${failed.reason}`)
  instrumentStore.isStopping = false
  instrumentStore.isStreamingDiagnostics = false
  store[measurement.isPlaying] = false
  if (measurement === measurements.spectrum) store.dataStreamStatus = 'stop'
}

const findPlayingMeasurement = () => measurements[useDiagnosticsStore().isPlayingProbeCheck ? 'probeCheck' : 'spectrum']

async function stopInstrument(instrument: OrvexInstrument, measurement: Measurement): Promise<StepFailure | undefined> {
  const store = useDiagnosticsStore()
  const hasScript = store[measurement.isPlaying] && store.wasStartedWithScripts
  const script = store[measurement.stopScript]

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
  return takeEveryStep(instrument, [
    () => hasScript && instrument.runScript(script),
    () => restorePlanFilename(instrument, measurement),
    () => rereadSettings(instrument),
  ])
}
