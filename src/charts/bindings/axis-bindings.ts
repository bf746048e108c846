import { nextTick, shallowRef, toValue, watch, type MaybeRefOrGetter, type Ref } from 'vue'
import type { AxisRange, AxisStrategy, ChartAxisConfig, Disposer } from '../chart-types'
import { disposeAll } from '../data/events'
import { isSameRange, type ChartAxis } from '../plot/axis'
import type { Chart } from '../plot/chart'
import { dateTimeTicks } from '../plot/date-ticks'
import { categoryTicks, elapsedTimeTicks } from '../plot/ticks'

/** Samples take a moment to arrive: so far behind the clock, the line reaches the edge of the window. */
const windowLagMs = 200

/** Only `isVisible` is followed; the rest is read once. */
export function bindAxisConfig(axis: ChartAxis, config: MaybeRefOrGetter<ChartAxisConfig | undefined>): Disposer {
  const { title = '', unit = '', thickness, scrollMargins, intervalLimits, intervalDefault } = toValue(config) ?? {}
  const defaultInterval = intervalDefault ?? intervalLimits
  axis.defaultInterval = defaultInterval && { ...defaultInterval }
  axis.restrictions = intervalLimits && { startMin: intervalLimits.start, endMax: intervalLimits.end }
  if (scrollMargins) axis.scrollMargins = { ...scrollMargins }
  axis.restyle({ title, unit, thickness })
  return watch(
    () => toValue(config)?.isVisible ?? true,
    isVisible => axis.restyle({ isVisible }),
    { immediate: true },
  )
}

export function bindAxisRange(axis: ChartAxis, range: Ref<AxisRange | undefined>): Disposer {
  let isFirst = true
  return disposeAll(
    axis.on('intervalchange', () => {
      if (!isSameRange(range.value, axis.interval)) range.value = { ...axis.interval }
    }),
    watch(
      [() => range.value?.start, () => range.value?.end],
      () => {
        // The first value also holds the axis when it happens to be the one that an axis starts with.
        if (range.value && (isFirst || !isSameRange(range.value, axis.interval))) axis.setInterval(range.value)
        isFirst = false
      },
      { immediate: true },
    ),
  )
}

/**
 * A window of `interval` milliseconds that ends at the clock. Charts that share `pausedRange` show the same window during
 * a pause, also those that are made meanwhile.
 */
export function bindScrollingInterval(
  axis: ChartAxis,
  interval: Ref<number>,
  isPaused: MaybeRefOrGetter<boolean>,
  offset: MaybeRefOrGetter<number | undefined> = 0,
  pausedRange: Ref<AxisRange | undefined> = shallowRef(),
): Disposer {
  let span = Number.isFinite(interval.value) ? interval.value : 60_000

  function liveWindow(now: number): AxisRange {
    const end = now + (toValue(offset) ?? 0) - windowLagMs
    return { start: end - span, end }
  }

  function follow() {
    const isStill = toValue(isPaused)
    axis.setLiveWindow(isStill ? undefined : liveWindow)
    if (Number.isFinite(interval.value)) span = interval.value
    if (!isStill) return void (pausedRange.value = undefined)
    const { end } = pausedRange.value ?? axis.interval
    axis.setInterval({ start: end - span, end })
    share()
  }

  function share() {
    if (!isSameRange(pausedRange.value, axis.interval)) pausedRange.value = { ...axis.interval }
  }

  axis.isScrolling = true
  axis.setLiveWindow(liveWindow)
  follow()
  return disposeAll(
    watch([() => toValue(isPaused), interval, () => pausedRange.value?.end], follow),
    axis.on('intervalchange', () => {
      const shown = axis.interval.end - axis.interval.start
      // The difference of two times is never quite exact.
      if (Math.abs(shown - span) >= 1) interval.value = span = Math.round(shown)
      if (!axis.isLive) share()
    }),
  )
}

export function setDateTimeTicks(
  axis: ChartAxis,
  origin: number,
  locale?: string,
  isUTC = false,
  showGreatTicks = false,
  hour12?: boolean,
): void {
  axis.restyle({ ticks: dateTimeTicks({ origin, locale, isUTC, showGreatTicks, hour12 }) })
}

export function setScrollingTicks(axis: ChartAxis, origin = 0, tickFormat: AxisStrategy['tickFormat'] = 'time'): void {
  axis.restyle({ ticks: tickFormat === 'time' ? elapsedTimeTicks(origin) : dateTimeTicks({ origin }) })
}

export function setCategoryTicks(axis: ChartAxis, labels: readonly string[]): void {
  const margin = 0.05 * labels.length
  axis.defaultInterval = { start: -margin, end: labels.length - 1 + margin }
  axis.isInteractive = false
  axis.restyle({ ticks: categoryTicks(labels) })
}

/** Remembers what the values hold now. */
export function useChartReset(values: Record<string, Ref<unknown>>): { resetChart(chart?: Chart): Promise<void> } {
  const copyOf = (value: unknown) => (typeof value === 'object' && value !== null ? { ...value } : value)
  const copies = Object.entries(values).map(([name, { value }]) => [name, copyOf(value)] as const)
  return {
    async resetChart(chart) {
      for (const [name, copy] of copies) {
        // A scrolling line writes this one itself.
        if (name !== 'xLineValue' || copy !== undefined) values[name].value = copyOf(copy)
      }
      await nextTick()
      chart?.x.fit('data')
      chart?.y.fit('data')
    },
  }
}

export function bindYAxisWidth(chart: Chart, width: Ref<number>): Disposer {
  return watch(chart.layout, ({ left }) => (width.value = left))
}

export function bindXAxisHeight(chart: Chart, height: Ref<number>): Disposer {
  return watch(chart.layout, ({ bottom }) => (height.value = bottom))
}
