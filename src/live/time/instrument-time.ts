import { computed, inject, type InjectionKey, type Ref } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { rawTimeAsLocalClock, resolveClockMetadata, toInstrumentLocalTime, type ClockMetadata } from './clock-metadata'

export interface InstrumentTimeContext {
  /** The text of the latest string record. */
  header(): string | undefined
  /** What the user is told when a time can't be converted. */
  errorMessage(): string
}

/** A page provides it to all its views. */
export const instrumentTimeContext: InjectionKey<InstrumentTimeContext> = Symbol('instrumentTimeContext')

/**
 * Turns readings of the instrument's clock into true instants, where the instrument tells its zone. Charts show this
 * computer's local time; without a zone they are given the instants at which they show the reading unchanged.
 */
export function useInstrumentTime() {
  const context = inject(instrumentTimeContext, undefined)
  const instrumentStore = useInstrumentStore()
  let lastReported: string | undefined

  const metadata = computed<ClockMetadata | undefined>(previous => {
    const found = resolveClockMetadata(context?.header(), instrumentStore.instrument?.config.value.clockAsString)
    // A new header with the same clock must not hand the charts their samples once more.
    return toKey(found) === toKey(previous) ? previous : found
  })

  function toLocalTime(rawTime: Date): Date | undefined {
    try {
      const time = toInstrumentLocalTime(rawTime, metadata.value)
      lastReported = undefined
      return time
    } catch (failure) {
      if (!(failure instanceof RangeError)) throw failure
      if (failure.message !== lastReported) reportFailure(failure, LogMap.UPDATE_DATA_FAILED, context?.errorMessage())
      lastReported = failure.message
      return undefined
    }
  }

  return {
    metadata,
    /** Changes with the metadata: what was drawn by then stands in the wrong place. */
    timeKey: computed(() => toKey(metadata.value)),
    toLocalTime,
    toChartTimestamp: (rawTime: Date): number | undefined =>
      metadata.value ? toLocalTime(rawTime)?.getTime() : rawTimeAsLocalClock(rawTime),
  }
}

/** The samples with `ts` in chart time; those that have none are left out. */
export function useLocalSamples<Sample extends { ts: number }>(
  sample: Readonly<Ref<Sample | undefined>>,
  samples: Readonly<Ref<Sample[] | undefined>>,
) {
  const { toChartTimestamp, timeKey } = useInstrumentTime()

  function toLocal(raw: Sample): Sample | undefined {
    const ts = toChartTimestamp(new Date(raw.ts))
    if (ts === undefined) return undefined
    return ts === raw.ts ? raw : { ...raw, ts }
  }

  return {
    localSample: computed(() => sample.value && toLocal(sample.value)),
    localSamples: computed(() => samples.value?.map(toLocal).filter(local => local !== undefined)),
    timeKey,
  }
}

const toKey = (metadata: ClockMetadata | undefined) => (metadata ? JSON.stringify(metadata) : '')
