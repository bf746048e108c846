import { onBeforeRouteLeave } from 'vue-router'
import { confirmDialog } from '@/components/confirm-dialog'
import { askInTurn } from '@/instruments/running-work/may-leave'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { sayOfWork, type WorkName } from '@/instruments/running-work/work-texts'

/**
 * For a page whose work ends with it, and may have taken hours: a stray click must not cost them. Gives the question, for
 * the page's own ways to cut that work.
 */
export function useQuestionOnLeaving(name: WorkName): () => Promise<boolean> {
  const runningWork = useRunningWork()
  const say = (key: string) => sayOfWork(key, name)
  let asked: Promise<boolean> | undefined
  // One answer for all: after a Yes the work goes on until the page is gone.
  const mayEnd = () => (asked ??= askInTurn(ask).finally(() => (asked = undefined)))
  onBeforeRouteLeave(mayEnd)
  return mayEnd

  async function ask(): Promise<boolean> {
    const work = runningWork.all.find(work => work.name === name)
    if (!work) return true
    // Once the work has ended, the question is no longer true.
    const done = new AbortController()
    void work.ended.then(() => done.abort())
    return confirmDialog(say('notFinished'), say('mayEndNow'), say('endNow'), say('letFinish'), {
      isDestructive: true,
      signal: done.signal,
    })
  }
}
