import { defineStore } from 'pinia'
import { computed, effectScope, ref, shallowReactive, shallowRef, watch } from 'vue'
import { useInstrumentStore } from '../stores/instrument-store'
import { sayOfWork, warnOfWork, type WorkName } from './work-texts'

/** What long work says of itself. It knows of no button: pages and ways out look here. */
export interface Work {
  /** Key of its two texts: what it is called, and what cutting it costs. */
  name: WorkName
  /** "instrument": for itself, so that nothing else may be sent. "link": it ends with the link. "window": only with that. */
  needs: 'instrument' | 'link' | 'window'
  /** The page that shows how it goes, and so is not covered while it has the instrument. */
  page?: string
  /** It is over within seconds: a way out waits for it, and doesn't ask. */
  isBrief?: boolean
  /** The flag of the instrument store that tells the pages of it. */
  phase?: 'isStarting' | 'isStopping'
  /** Ends and undoes it as its own Stop does, and tells whether that went well. Never fails. Other work is asked about. */
  stop?(): Promise<boolean>
  /** Breaks it off, when the user has said so. Without it the work fails by itself, once its instrument is gone. */
  cancel?(): void
}

export interface RunningWork extends Work {
  /** Completes when it has left, however it went. */
  ended: Promise<void>
  /** Takes it out before its time. */
  drop(): void
}

/**
 * The one place that knows what runs. An entry lives as long as its work, whichever page is shown:
 *
 *     await useRunningWork().run({ name: 'reset', needs: 'instrument', page: 'maintenance' }, () => reset(instrument))
 *
 * Other pages are then covered (`src/shell/guards`), and every way out asks `mayLeave`.
 */
export const useRunningWork = defineStore('runningWork', () => {
  const instrumentStore = useInstrumentStore()
  const entries = shallowReactive(new Set<RunningWork>())
  const all = computed(() => [...entries])
  const holder = computed(() => all.value.find(({ needs }) => needs === 'instrument'))
  const holderWhosePageWasLeft = shallowRef<RunningWork>()

  function keep(work: Work, lasts: () => boolean): void {
    if (!lasts()) return
    // Its own scope: the caller may be a page, which the work outlives.
    const scope = effectScope(true)
    let end: () => void
    const entry: RunningWork = {
      ...work,
      ended: new Promise(resolve => (end = resolve)),
      drop() {
        scope.stop()
        entries.delete(entry)
        end()
      },
    }
    entries.add(entry)
    scope.run(() => watch(lasts, entry.drop, { flush: 'sync' }))
  }

  /** Streams are not in the way: their guards keep other pages out, and their own stop needs the instrument. */
  const findObstacle = () => all.value.find(({ needs, stop }) => needs !== 'window' && !stop)

  async function run<T>(work: Work, task: () => Promise<T>): Promise<T | undefined> {
    const obstacle = work.needs === 'window' ? undefined : findObstacle()
    if (obstacle) {
      warnOfWork(`${sayOfWork('notFinished', obstacle.name)}. ${sayOfWork('tryAfterwards', obstacle.name)}`)
      return undefined
    }
    const { instrument } = instrumentStore
    const isCutOff = () => work.needs !== 'window' && instrument?.isVirtual === false && !instrument.isConnected.value
    const isDone = ref(false)
    keep(work, () => !isDone.value && !isCutOff())
    const { phase } = work
    if (phase) instrumentStore[phase] = true
    try {
      return await task()
    } finally {
      if (phase) instrumentStore[phase] = false
      isDone.value = true
    }
  }

  return {
    all,
    /** The work that has the instrument for itself. */
    holder,
    /** Whether that page has to wait for it. Its own page has too, once it was left: it opens anew, and knows nothing. */
    keepsOut: (page: string) =>
      holder.value !== undefined && (holder.value.page !== page || holder.value === holderWhosePageWasLeft.value),
    notePageLeft: () => void (holderWhosePageWasLeft.value = holder.value),
    /**
     * Runs the task as that work, which leaves when the task ends or its instrument is gone. While other work is at the
     * instrument the task is not begun: the user is told, and the result is undefined.
     */
    run,
    /** For work that is no single task, such as a stream: it is here, once, until `lasts` no longer holds. */
    keep(work: Work, lasts: () => boolean): void {
      if (!all.value.some(({ name, isBrief }) => name === work.name && !isBrief)) keep(work, lasts)
    },
  }
})
