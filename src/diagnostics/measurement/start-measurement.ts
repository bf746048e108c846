import { reportFailure } from '@/instruments/logging/report-failure'
import { attempt, explainFailure } from '@/instruments/objects/explain-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useOwedSettings } from '@/instruments/running-work/owed-settings'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { sayOfWork, warnOfWork } from '@/instruments/running-work/work-texts'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import { startOrStop, type Measurement } from './measurements'
import { stopMeasurement } from './stop-measurement'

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
  await useRunningWork().run({ ...startOrStop, phase: 'isStarting' }, () => start(instrument, measurement, texts))
}

async function start(instrument: OrvexInstrument, measurement: Measurement, texts: FailureTexts): Promise<void> {
  const instrumentStore = useInstrumentStore()
  const store = useDiagnosticsStore()
  const { runScripts } = store[measurement.pageState]
  const report = async (failure: unknown, text: string) =>
    reportFailure(failure, measurement.startFailureCode, `${text}: ${await explainFailure(instrument, failure)}`)
  // Any other refuses the start, and may be deployed: the roll-back would end that.
  const takesCommands = instrument.readiness.value === 'ready'

  try {
    if (takesCommands) await borrow(instrument, runScripts ? store[measurement.stopScript] : undefined, texts.stop)
    // A line that is not taken ends the script, not the start.
    const scriptFailure = runScripts && (await instrument.runScript(store[measurement.startScript]))
    if (scriptFailure) await report(scriptFailure, texts.script)
    await instrument.configure({ plan: { filename: '' } }, false)
    // After a script the name tells nothing: a profiler that has lost its power wakes with the one that the script saved.
    const mark = runScripts ? measurement.getMark(instrument.type) : { plan: { filename: '' } }
    await useOwedSettings().mark(instrument, 'diagnostics', mark)
    await instrument.startStreaming()
    store[measurement.isPlaying] = true
    store.isLookingForData = true
    store.dataStreamStatus = 'play'
    instrumentStore.isStreamingDiagnostics = true
  } catch (failure) {
    await report(failure, texts.start)
    // Nothing was sent to one that did not tell its settings: it may be another one on the same cable, and deployed.
    const isBegun = takesCommands && useOwedSettings().isOwed(instrument, 'diagnostics')
    if (isBegun) await rollBack(instrument, measurement, texts.stop)
  }
}

async function borrow(instrument: OrvexInstrument, endScript: string | undefined, failureText: string): Promise<void> {
  const owed = useOwedSettings()
  await owed.borrow(instrument, 'diagnostics', [{ group: 'plan', standIn: { filename: '' }, failureText: '' }], {
    endScript,
  })
  // Until it is undone, which a failed start or stop leaves to the next way out.
  useRunningWork().keep(
    { name: 'diagnostics', needs: 'link', stop: () => stopMeasurement(instrument, failureText) },
    () => instrument.isConnected.value && owed.isOwed(instrument, 'diagnostics'),
  )
}

/** Its failure is told too: the instrument is then left with the script's settings. */
async function rollBack(instrument: OrvexInstrument, measurement: Measurement, text: string) {
  const notStopped = await attempt(instrument, () => instrument.stopStreaming())
  const notTaken = await useOwedSettings().giveBack(instrument, 'diagnostics')
  const failed = notStopped ?? notTaken[0]
  if (!failed) return
  const isNews = useDiagnosticsStore()[measurement.pageState].runScripts && instrument.isConnected.value
  reportFailure(failed.cause, measurement.stopFailureCode, `${text}: ${failed.reason}`, isNews)
  if (isNews) warnOfWork(sayOfWork('diagnostics.cost', 'diagnostics'))
}
