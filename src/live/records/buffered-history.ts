import { computed, ref, shallowRef, watch, type Ref } from 'vue'

interface BufferedHistoryOptions<Sample> {
  isPaused: Readonly<Ref<boolean>>
  /** The samples of the held records with times strictly between the bounds, in ms. */
  readHistory(from?: number, to?: number): Sample[]
  /** The time of the record shown last. */
  getLatestTimestamp?(): number | undefined
}

/**
 * Feeds a dashboard, which takes single samples and lists: at first all that the live data store holds, after a pause
 * what came meanwhile, otherwise each new sample. Each is handed over once, for dashboards add whatever they are given.
 *
 *     const history = useBufferedHistory({ isPaused, readHistory })
 *     watch(latest, record => isPaused.value || history.advance(toSample(record), record.dateTime.getTime()))
 *
 *     <Dashboard v-if="history.hasSamples" :data="history.currentSample" :multiple-data="history.multipleSamples" />
 */
export function useBufferedHistory<Sample extends { ts: number }>(options: BufferedHistoryOptions<Sample>) {
  const { isPaused, readHistory, getLatestTimestamp } = options
  const currentSample = shallowRef<Sample>()
  const multipleSamples = shallowRef<Sample[]>()
  let hasLoadedInitialBufferedData = false
  let pauseStartTimestamp: number | undefined
  let lastEmittedTimestamp: number | undefined

  watch(
    isPaused,
    isOn => {
      if (isOn) pauseStartTimestamp ??= getLatestTimestamp?.() ?? lastEmittedTimestamp ?? Date.now()
    },
    { flush: 'sync' },
  )

  function loadBufferedHistory(from?: number, to?: number, latest?: Sample): void {
    const samples = readHistory(from, to)
    if (latest && samples.at(-1)?.ts !== latest.ts) samples.push(latest)
    if (samples.length === 0) return
    multipleSamples.value = samples
    // A dashboard that is made anew adds the list first, and this one behind it.
    currentSample.value = undefined
    lastEmittedTimestamp = samples[samples.length - 1].ts
  }

  function emitSample(sample: Sample): void {
    if (sample.ts === lastEmittedTimestamp) return
    currentSample.value = sample
    lastEmittedTimestamp = sample.ts
  }

  /** For every record that is shown; a record may give no sample. */
  function advance(sample: Sample | undefined, recordTime: number): void {
    if (!hasLoadedInitialBufferedData) loadBufferedHistory()
    else if (pauseStartTimestamp !== undefined) loadBufferedHistory(pauseStartTimestamp, recordTime, sample)
    // The store may hold newer records than the one that it has published.
    const isInHistory = !hasLoadedInitialBufferedData && recordTime <= (lastEmittedTimestamp ?? -Infinity)
    if (sample && !isInHistory) emitSample(sample)
    hasLoadedInitialBufferedData = true
    // A view can be opened, or redrawn, in the middle of a pause.
    pauseStartTimestamp = isPaused.value ? lastEmittedTimestamp : undefined
  }

  function reset(): void {
    currentSample.value = undefined
    multipleSamples.value = undefined
    hasLoadedInitialBufferedData = false
    pauseStartTimestamp = undefined
    lastEmittedTimestamp = undefined
  }

  const hasSamples = computed(() => currentSample.value !== undefined || multipleSamples.value !== undefined)
  return { currentSample, multipleSamples, hasSamples, advance, loadBufferedHistory, emitSample, reset }
}

export function useVelocityHistory<Sample extends { ts: number }>(options: BufferedHistoryOptions<Sample>) {
  return {
    ...useBufferedHistory(options),
    coordinateSystem: ref('Unknown'),
    beamCount: ref(3),
    /** The id of the records that are drawn, where several kinds may come. */
    recordId: ref<number>(),
  }
}
