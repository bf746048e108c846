import { reportFailure } from '@/instruments/logging/report-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useOwedSettings, type Undoing } from '@/instruments/work/owed-settings'
import { configOf } from '@/live/start/initial-config'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import type { Measurement } from './measurements'
import { restorePlanFilename } from './plan-filename'
import { rereadSettings } from './reread-settings'
import { takeEveryStep } from './take-every-step'

/** All that it takes to undo a measurement, also in another run of the application. */
export interface DiagnosticsDebt {
  measurement: Measurement
  /** Empty where it was started without scripts. */
  stopScript: string
  filename?: string
}

/** For an instrument that takes commands again. */
export function listUndoSteps(instrument: OrvexInstrument, measurement: Measurement, stopScript: string) {
  return [
    async () => {
      const failure = stopScript && (await instrument.runScript(stopScript))
      if (failure) throw failure
    },
    () => restorePlanFilename(instrument, measurement),
    () => rereadSettings(instrument),
  ]
}

/** For an instrument that comes back after its link was lost in a measurement. */
export async function undoDiagnostics(instrument: OrvexInstrument): Promise<Undoing> {
  const owed = useOwedSettings()
  const debt = owed.find<DiagnosticsDebt>(instrument, 'diagnostics')
  if (!debt || !isStillSet(instrument, debt)) {
    owed.forget(instrument)
    return 'leftAlone'
  }
  const { measurement, stopScript, filename } = debt
  useDiagnosticsStore()[measurement.originalPlanFilename] = { instrumentId: instrument.id, filename }
  const failed = await takeEveryStep(instrument, listUndoSteps(instrument, measurement, stopScript))
  if (failed) reportFailure(failed.failure, measurement.stopFailureCode, undefined, false)
  return failed ? 'notUndone' : 'undone'
}

/** Any plan has a file name, and switches spectrum and probe check off. */
function isStillSet(instrument: OrvexInstrument, { stopScript }: DiagnosticsDebt): boolean {
  const { plan, spectrumSettings, burst } = configOf(instrument)
  const measures = Boolean(spectrumSettings?.enable || burst?.useSpectrum || burst?.useProbeCheck)
  return plan?.filename === '' && (measures || !stopScript)
}
