import { reportFailure } from '@/instruments/logging/report-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useOwedSettings, type Undoing } from '@/instruments/running-work/owed-settings'
import { configOf } from '@/live/start/initial-config'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import type { Measurement } from './measurements'
import { setPlanFilename } from './plan-filename'
import { rereadSettings } from './reread-settings'
import { takeEveryStep } from './take-every-step'

/** All that it takes to undo a measurement, also in another run of the application. */
export interface DiagnosticsDebt {
  measurement: Measurement
  /** Empty where it was started without scripts, whatever a redraw makes of `runScripts` afterwards. */
  stopScript: string
  filename?: string
}

export const findDebt = (instrument: OrvexInstrument) =>
  useOwedSettings().find<DiagnosticsDebt>(instrument, 'diagnostics')

/** For an instrument that takes commands again. All stays owed until both the script and the name were taken. */
export function listUndoSteps(instrument: OrvexInstrument) {
  const debt = findDebt(instrument)
  const reread = () => rereadSettings(instrument)
  if (!debt) return [reread]
  let isScriptTaken = false
  return [
    async () => {
      const failure = debt.stopScript && (await instrument.runScript(debt.stopScript))
      if (failure) throw failure
      isScriptTaken = true
    },
    async () => {
      await setPlanFilename(instrument, debt.filename)
      useDiagnosticsStore()[debt.measurement.originalPlanFilename] = undefined
      if (isScriptTaken) useOwedSettings().forget(instrument)
    },
    reread,
  ]
}

/** For an instrument that comes back after its link was lost in a measurement. */
export async function undoDiagnostics(instrument: OrvexInstrument): Promise<Undoing> {
  const debt = findDebt(instrument)
  if (!debt || !isStillSet(instrument, debt)) {
    useOwedSettings().forget(instrument)
    return 'leftAlone'
  }
  const failed = await takeEveryStep(instrument, listUndoSteps(instrument))
  if (failed) reportFailure(failed.failure, debt.measurement.stopFailureCode, undefined, false)
  return failed ? 'notUndone' : 'undone'
}

/**
 * Any plan has a file name, and switches spectrum and probe check off. After a script the name tells nothing: a profiler
 * that has lost its power wakes with the one that the script saved.
 */
function isStillSet(instrument: OrvexInstrument, { stopScript }: DiagnosticsDebt): boolean {
  const { plan, spectrumSettings, burst } = configOf(instrument)
  if (!stopScript) return plan?.filename === ''
  return Boolean(spectrumSettings?.enable || burst?.useSpectrum || burst?.useProbeCheck)
}
