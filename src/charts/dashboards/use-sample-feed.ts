import { shallowRef, toRaw, watch, type Ref } from 'vue'
import type { AxisStrategy } from '../chart-types'

/** Earlier times are not dates: they count from the start of the measurement. */
const firstDateMs = Date.UTC(2000, 0, 1)
/** How far the heatmap's time cursor starts from the first sample, and from the end of the window. */
export const timeCursorLeadMs = 2000

interface FeedProps<Sample> {
  data?: Sample | null
  multipleData?: readonly Sample[] | null
}

interface FeedTarget<Sample> {
  add(samples: readonly Sample[]): void
  xLineValueTime: Ref<number>
  /** Whether the time cursor does, for want of a heatmap on which the user sets it. */
  followsNewest?(): boolean
}

/** Hands a dashboard's samples on in time order, and gives the strategy of its scrolling time axes. */
export function useSampleFeed<Sample extends { ts: number }>(
  props: Readonly<FeedProps<Sample>>,
  target: FeedTarget<Sample>,
): Ref<AxisStrategy> {
  const strategy = shallowRef<AxisStrategy>({ strategy: 'scrolling', tickFormat: 'dateTime', offset: 0 })
  let newestTime: number | undefined

  function feed(given: readonly Sample[]) {
    // Taken before the work on a long batch.
    const now = Date.now()
    const samples = given.map(toRaw).filter(sample => Number.isFinite(sample.ts))
    if (samples.length === 0) return
    target.add(samples)
    // It is shown wherever the cursor stands.
    const isOnlySample = newestTime === undefined && samples.length === 1
    anchor(samples[0].ts, samples[samples.length - 1].ts, now)
    if (!isOnlySample) followNewest()
  }

  function followNewest() {
    if (newestTime !== undefined && target.followsNewest?.()) target.xLineValueTime.value = newestTime
  }

  /** The window follows the clock from the newest sample on: a batch may begin minutes ago. */
  function anchor(first: number, newest: number, now: number) {
    if (newestTime === undefined) {
      target.xLineValueTime.value = first + timeCursorLeadMs
      const tickFormat = first > firstDateMs ? 'dateTime' : 'time'
      strategy.value = { strategy: 'scrolling', tickFormat, offset: newest - now }
    } else if (hasClockJumped(newest, newestTime, now)) {
      strategy.value = { ...strategy.value, offset: newest - now }
    }
    newestTime = newest
  }

  /** Back, or ahead of the window's end: in both cases the new samples would never be seen in time. */
  function hasClockJumped(newest: number, before: number, now: number) {
    return newest < before - 1000 || newest > now + (strategy.value.offset ?? 0) + 5000
  }

  watch(
    [() => props.multipleData, () => props.data],
    ([batch, single], [batchBefore, singleBefore]) => {
      const samples = batch && batch !== batchBefore ? [...toRaw(batch)] : []
      if (single && single !== singleBefore) samples.push(single)
      feed(samples)
    },
    { immediate: true },
  )
  watch(() => target.followsNewest?.(), followNewest)
  return strategy
}

/** The moment of the time cursor, for the title of the chart that shows it. */
export function formatCursorTime(time: number, strategy: AxisStrategy, formatElapsed: (ms: number) => string): string {
  const isDate = strategy.tickFormat === 'dateTime' && !Number.isNaN(new Date(time).getTime())
  return isDate ? timeOfDay.format(time) : formatElapsed(time)
}

const timeOfDay = new Intl.DateTimeFormat(undefined, { timeStyle: 'medium' })

/** "1d 1h 1m 1s", from the first part that is not 0. */
export function formatElapsedTime(ms: number): string {
  const seconds = Math.floor(Math.abs(ms) / 1000)
  const parts = [
    Math.floor(seconds / 86_400),
    Math.floor(seconds / 3600) % 24,
    Math.floor(seconds / 60) % 60,
    seconds % 60,
  ]
  const texts = parts.map((part, i) => `${part}${'dhms'[i]}`).slice(parts.findIndex(part => part > 0))
  return (ms <= -1000 ? '-' : '') + texts.join(' ')
}

/** The page's state wins, but for the fields that it leaves out. */
export function mergeState<State extends object>(defaults: State, given: Partial<State> | undefined): State {
  const keys = Object.keys(defaults) as (keyof State)[]
  return Object.fromEntries(keys.map(key => [key, given?.[key] ?? defaults[key]])) as State
}
