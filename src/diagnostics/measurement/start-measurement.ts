import { reportFailure } from '@/instruments/logging/report-failure'
import { explainFailure } from '@/instruments/objects/explain-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import type { Measurement } from './measurements'
import { rememberPlanFilename, restorePlanFilename, setPlanFilename } from './plan-filename'
import { rereadSettings } from './reread-settings'
import { takeEveryStep } from './take-every-step'

/** Never fails: the user is told `failureText` and the reason, and the plan gets its name back. */
export async function startMeasurement(
  instrument: OrvexInstrument,
  measurement: Measurement,
  failureText: string,
): Promise<void> {
  const instrumentStore = useInstrumentStore()
  const store = useDiagnosticsStore()
  if (instrumentStore.isStarting || instrumentStore.isStopping) return
  const { runScripts } = store[measurement.pageState]
  // Any other refuses the start, and may be deployed: the roll-back would end that.
  const takesCommands = instrument.eState.value === 'Command'

  if (takesCommands) rememberPlanFilename(instrument, measurement)
  instrumentStore.isStarting = true
  try {
    // A line that is refused ends the script, not the start.
    if (runScripts) await instrument.runScript(store[measurement.startScript])
    await setPlanFilename(instrument, '')
    await instrument.startStreaming()
    store.wasStartedWithScripts = runScripts
    store[measurement.isPlaying] = true
    store.isLookingForData = true
    store.dataStreamStatus = 'play'
    instrumentStore.isStreamingDiagnostics = true
  } catch (failure) {
    reportFailure(failure, measurement.startFailureCode, `${failureText}: ${await explainFailure(instrument, failure)}`)
    if (takesCommands) await rollBack(instrument, measurement)
  } finally {
    instrumentStore.isStarting = false
  }
}

/** A failure only goes to the log: it has the cause that the user has just read. */
async function rollBack(instrument: OrvexInstrument, measurement: Measurement): Promise<void> {
  const failed = await takeEveryStep(instrument, [
    () => instrument.stopStreaming(),
    () => restorePlanFilename(instrument, measurement),
    () => rereadSettings(instrument),
  ])
  if (failed) reportFailure(failed.failure, measurement.startFailureCode, undefined, false)
}
