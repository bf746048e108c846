import { reactive } from 'vue'
import { confirmDialog } from '@/components/confirm-dialog'
import type { Translate } from '@/i18n/messages'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'

type Step = 'setDefaults' | 'clearLogs' | 'formatRecorder'
export type ResetName = Step | 'factoryReset'

interface Reset {
  steps: Step[]
  /** Key of the question. */
  question: string
  success: Parameters<typeof reportSuccess>
  failure: [code: number, message: string]
}

const steps: Record<Step, (instrument: OrvexInstrument) => Promise<unknown>> = {
  async setDefaults(instrument) {
    await instrument.setDefault()
    await instrument.saveSettings()
    await useInstrumentStore().updateInstrument()
  },
  clearLogs: instrument => instrument.clearLog('DEPLOYMENT'),
  formatRecorder: instrument => instrument.formatRecorder({ timeout: 10_000 }),
}

const resets: Record<ResetName, Reset> = {
  setDefaults: {
    steps: ['setDefaults'],
    question: 'thisWillSet',
    success: ['Set instrument defaults complete', LogMap.SET_DEFAULTS_OK],
    failure: [LogMap.SET_DEFAULTS_FAILED, 'Failed to set instrument defaults'],
  },
  clearLogs: {
    steps: ['clearLogs'],
    question: 'thisWillClear',
    success: ['Log cleared', LogMap.CLEAR_LOG_OK, 'Deployment log cleared'],
    failure: [LogMap.CLEAR_LOG_FAILED, 'Failed to clear the deployment log'],
  },
  formatRecorder: {
    steps: ['formatRecorder'],
    question: 'thisWillFormat',
    success: ['Recorder formatted', LogMap.FORMAT_RECORDER_OK],
    failure: [LogMap.FORMAT_RECORDER_FAILED, 'Failed to format recorder'],
  },
  factoryReset: {
    steps: ['formatRecorder', 'setDefaults', 'clearLogs'],
    question: 'thisWillReset',
    success: ['Reset instrument complete', LogMap.INSTRUMENT_RESET_OK],
    failure: [LogMap.INSTRUMENT_RESET_FAILED, 'Failed to reset instrument'],
  },
}

/** Resets, one at a time and each after its question. A failure stops one where it is: what was done stays done. */
export function useReset(getInstrument: () => OrvexInstrument, t: Translate) {
  /** The reset that is asked about or runs, and those of its steps that are not done yet. */
  const busy = reactive(new Set<ResetName>())

  const ask = (question: string) =>
    confirmDialog(
      t('resetInstrument.confirm'),
      t(`resetInstrument.${question}`),
      t('resetInstrument.ok'),
      t('resetInstrument.cancel'),
      { isDestructive: true, isPersistent: false },
    )

  async function run(name: ResetName): Promise<void> {
    if (busy.size > 0) return
    const reset = resets[name]
    const instrument = getInstrument()
    busy.add(name)
    try {
      if (!(await ask(reset.question))) return
      await useRunningWork().run({ name: 'reset', needs: 'instrument', page: 'maintenance' }, async () => {
        for (const step of reset.steps) busy.add(step)
        await requireSameInstrument(instrument)
        for (const step of reset.steps) {
          await steps[step](instrument)
          busy.delete(step)
        }
        reportSuccess(...reset.success)
      })
    } catch (failure) {
      reportFailure(failure, ...reset.failure)
    } finally {
      busy.clear()
    }
  }

  return { busy, run }
}
