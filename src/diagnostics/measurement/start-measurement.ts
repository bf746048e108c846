import { reportFailure } from '@/instruments/logging/report-failure'
import { explainFailure } from '@/instruments/objects/explain-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useOwedSettings } from '@/instruments/running-work/owed-settings'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { sayOfWork, warnOfWork } from '@/instruments/running-work/work-texts'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import { startOrStop, type Measurement } from './measurements'
import { rememberPlanFilename, setPlanFilename } from './plan-filename'
import { stopMeasurement } from './stop-measurement'
import { takeEveryStep } from './take-every-step'
import { findDebt, listUndoSteps, type DiagnosticsDebt } from './undo-measurement'

/** What the user is told before the reason. */
export interface FailureTexts {
  start: string
  script: string
  stop: string
}

/** Never fails: the user is told, and what was sent is undone. */
export async function startMeasurement(
  instrument: OrvexInstrument,
  measurement: Measurement,
  texts: FailureTexts,
): Promise<void> {
  const instrumentStore = useInstrumentStore()
  if (instrumentStore.isStarting || instrumentStore.isStopping) return
  await useRunningWork().run(startOrStop, () => {
    instrumentStore.isStarting = true
    return start(instrument, measurement, texts).finally(() => (instrumentStore.isStarting = false))
  })
}

async function start(instrument: OrvexInstrument, measurement: Measurement, texts: FailureTexts): Promise<void> {
  const instrumentStore = useInstrumentStore()
  const store = useDiagnosticsStore()
  const { runScripts } = store[measurement.pageState]
  const stopScript = runScripts ? store[measurement.stopScript] : ''
  const report = async (failure: unknown, text: string) =>
    reportFailure(failure, measurement.startFailureCode, `${text}: ${await explainFailure(instrument, failure)}`)
  // Any other refuses the start, and may be deployed: the roll-back would end that.
  const takesCommands = instrument.eState.value === 'Command'

  if (takesCommands) {
    const filename = rememberPlanFilename(instrument, measurement)
    useOwedSettings().note(instrument, 'diagnostics', { measurement, stopScript, filename } satisfies DiagnosticsDebt)
    // Until it is undone, which a failed start or stop leaves to the next way out.
    useRunningWork().keep(
      { name: 'diagnostics', needs: 'link', stop: () => stopMeasurement(instrument, texts.stop) },
      () => instrument.isConnected.value && findDebt(instrument) !== undefined,
    )
  }
  try {
    // A line that is not taken ends the script, not the start.
    const scriptFailure = runScripts && (await instrument.runScript(store[measurement.startScript]))
    if (scriptFailure) await report(scriptFailure, texts.script)
    await setPlanFilename(instrument, '')
    await instrument.startStreaming()
    store[measurement.isPlaying] = true
    store.isLookingForData = true
    store.dataStreamStatus = 'play'
    instrumentStore.isStreamingDiagnostics = true
  } catch (failure) {
    await report(failure, texts.start)
    if (takesCommands) await rollBack(instrument, measurement, stopScript, texts.stop)
  }
}

/** Its failure is told too: the instrument is then left with the script's settings. */
async function rollBack(
  instrument: OrvexInstrument,
  measurement: Measurement,
  stopScript: string,
  failureText: string,
) {
  const steps = [() => instrument.stopStreaming(), ...listUndoSteps(instrument)]
  const failed = await takeEveryStep(instrument, steps)
  if (!failed) return
  const isNews = stopScript !== '' && instrument.isConnected.value
  reportFailure(failed.failure, measurement.stopFailureCode, `${failureText}: ${failed.reason}`, isNews)
  if (isNews) warnOfWork(sayOfWork('diagnostics.cost', 'diagnostics'))
}
