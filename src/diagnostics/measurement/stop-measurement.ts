import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { attempt, type Failed } from '@/instruments/objects/explain-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useOwedSettings } from '@/instruments/running-work/owed-settings'
import { forgetSettings } from '@/instruments/running-work/reread-settings'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { endRecording } from '@/live/recording/recording'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import { measurements, startOrStop } from './measurements'

/** For the guard card of other pages, which reports its failure. */
export async function stopDiagnostics(): Promise<void> {
  const instrumentStore = useInstrumentStore()
  const { instrument } = instrumentStore
  const isLive = instrument && !instrument.isVirtual && instrument.family === 'ORVEX'
  const [failed] = (isLive && (await stopInstrument(instrument))) || []
  if (!instrumentStore.isStreaming) useDiagnosticsStore().resetStreamingState()
  if (failed) throw new Error(failed.reason, { cause: failed.cause })
}

/** For the toolbar and the ways out. Tells whether all went well; the user is told `failureText` and the reason if not. */
export async function stopMeasurement(instrument: OrvexInstrument, failureText: string): Promise<boolean> {
  const instrumentStore = useInstrumentStore()
  const store = useDiagnosticsStore()
  if (instrumentStore.isStopping) return false
  const measurement = measurements[store.isPlayingProbeCheck ? 'probeCheck' : 'spectrum']

  const failures = await stopInstrument(instrument)
  if (!failures) return false
  const [failed] = failures
  if (failed) reportFailure(failed.cause, measurement.stopFailureCode, `${failureText}: ${failed.reason}`)
  // While it measures on, Stop can be pressed again and other pages stay covered.
  if (instrumentStore.isStreaming) return false
  instrumentStore.isStreamingDiagnostics = false
  store[measurement.isPlaying] = false
  if (measurement === measurements.spectrum) store.dataStreamStatus = 'stop'
  return !failed && instrument.isConnected.value
}

/** Undefined when it was not begun, for other work is at the instrument. */
function stopInstrument(instrument: OrvexInstrument): Promise<Failed[] | undefined> {
  return useRunningWork().run({ ...startOrStop, phase: 'isStopping' }, () => stopAndGiveBack(instrument))
}

async function stopAndGiveBack(instrument: OrvexInstrument): Promise<Failed[]> {
  useDiagnosticsStore().isLookingForData = false
  if (instrument.device.isRecording) {
    // The instrument is none the worse for it, so it is no failure of the stop.
    await endRecording(instrument).catch(failure => reportFailure(failure, LogMap.STOP_RECORDING_FAILED))
  }
  const notStopped = await attempt(instrument, () => instrument.stopStreaming())
  if (!notStopped) return useOwedSettings().giveBack(instrument, 'diagnostics')
  // It takes no commands, and each would keep the user waiting for its time-out.
  forgetSettings(instrument)
  return [notStopped]
}
