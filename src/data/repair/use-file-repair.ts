/*
 * Asks for a target, writes a repaired copy of a recording to it and shows the page how that goes
 * through the refs `working`, `progress` and `outcome`. `start` has the target chosen first, loads
 * coefficients if the fault needs them, and passes the job to `saveRepaired` as running work.
 * `start` and `cancel` share one abort controller, and while it is set a further `start` does
 * nothing. `saveRepaired` closes the output on success; on failure it aborts the output and throws
 * on, so that `start` can put the outcome into words.
 */
import { onScopeDispose, ref, shallowRef } from 'vue'
import { messageOf } from '@/base/failures'
import { chooseFileToSave, type SaveTarget } from '@/engine/files/save-file'
import type { Translate } from '@/i18n/messages'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { MissingCompensationError, loadCompensationList } from './compensation'
import type { RecordingBugs } from './recording-bugs'
import { repairRecording, type RepairJob } from './repair-recording'

/** How the last run ended, in words for the user. */
interface RepairOutcome {
  kind: 'positive' | 'warning' | 'negative'
  message: string
}

const progressRestMs = 1000

/** Saves a repaired copy of a recording: the whole of it, or no file at all. */
export function useFileRepair(t: Translate) {
  const working = ref(false)
  const progress = ref(0)
  const outcome = shallowRef<RepairOutcome>()
  let running: AbortController | undefined
  let progressReset: ReturnType<typeof setTimeout> | undefined
  // The run goes on when its page is left.
  let isPageGone = false
  onScopeDispose(() => (isPageGone = true))

  const cancel = () => running?.abort()

  /** Never fails: the user has been told. */
  async function start(input: File, bugs: RecordingBugs, compensationFile?: Blob): Promise<void> {
    // Nothing is awaited between this check and the assignment, so two quick calls cannot both get
    // through.
    if (running) return
    running = new AbortController()
    const { signal } = running
    // A timer left from the last run would otherwise set the progress of this one to 0.
    clearTimeout(progressReset)
    progress.value = 0
    outcome.value = undefined
    try {
      // Inside the `try`, so that a file name without an extension is reported like other
      // failures.
      const target = await chooseTarget(input, t('compassBug.btnRepair'))
      // Without a target there is no outcome to show; `finally` still frees the way for the next
      // start.
      if (!target) return
      working.value = true
      const compensationList = bugs.hasFWMagTempBug ? await loadCompensationList(compensationFile) : undefined
      const job = { input, bugs, compensationList, signal, onProgress: (now: number) => (progress.value = now) }
      await useRunningWork().run({ name: 'repair', needs: 'window', cancel }, () => saveRepaired(target, job))
      outcome.value = { kind: 'positive', message: t('outcome.done', { fileName: target.name }) }
      if (isPageGone) reportSuccess(outcome.value.message, LogMap.FILE_EXPORT_OK)
    } catch (failure) {
      // Once the run was cancelled, whatever it threw counts as the cancellation and is not
      // reported as a failure.
      outcome.value = signal.aborted ? { kind: 'warning', message: t('outcome.canceled') } : report(failure)
    } finally {
      running = undefined
      working.value = false
      // The final progress stays visible for a moment before it falls back to 0.
      progressReset = setTimeout(() => (progress.value = 0), progressRestMs)
    }
  }

  function report(failure: unknown): RepairOutcome {
    const brief = t('outcome.failed', { reason: messageOf(failure) })
    reportFailure(failure, LogMap.FILE_EXPORT_ERROR, brief)
    if (!(failure instanceof MissingCompensationError)) return { kind: 'negative', message: brief }
    return { kind: 'negative', message: t('outcome.noCompensation', { serialNumber: failure.serialNumber }) }
  }

  return { working, progress, outcome, start, cancel }
}

export function repairedFileName({ name }: { name: string }): string {
  const dot = name.lastIndexOf('.')
  if (dot < 0) throw new Error('No extension found in file name')
  // Cut at the last dot: `a.b.odl` becomes `a.b_fixed.odl`.
  return `${name.slice(0, dot)}_fixed${name.slice(dot)}`
}

function chooseTarget(input: File, title: string): Promise<SaveTarget | undefined> {
  return chooseFileToSave({ title, suggestedName: repairedFileName(input) })
}

async function saveRepaired(target: SaveTarget, job: Omit<RepairJob, 'output'>): Promise<void> {
  // Stands before the `try`: if no output can be opened, there is none to abort.
  const output = await target.createWritable()
  try {
    const count = await repairRecording({ ...job, output })
    await output.close()
    console.log(`[FileRepair] Done. ${count} datasets repaired.`)
  } catch (failure) {
    // A cut copy would carry the markers, and the converter would take it for the whole.
    await output.abort(failure).catch(() => undefined)
    throw failure
  }
}
