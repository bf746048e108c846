/*
 * Builds a component's chart on mounting, connects it to the props and two-way values, and builds
 * it anew when the theme or a source in `rebuildOn` changes. Every binding hands its disposer to
 * one list, which `tearDown` empties before it disposes of the chart. What the user has set
 * outlives a rebuild because it is held in the refs, from which the new bindings start. The order
 * inside `build` matters: axes are configured first, then given their ranges, and markers follow,
 * as they depend on the kind of x axis.
 */
import { onBeforeUnmount, onMounted, ref, shallowRef, watch, type Ref, type WatchSource } from 'vue'
import type {
  AxisRange,
  AxisStrategy,
  ChartAxisConfig,
  ChartHeaderConfig,
  ChartLayoutConfig,
  ChartPoint,
  CursorMode,
  Disposer,
} from '../chart-types'
import type { Chart } from '../plot/chart'
import { createChartXY } from '../plot/create-chart'
import {
  bindAxisConfig,
  bindAxisRange,
  bindScrollingInterval,
  bindYAxisWidth,
  setCategoryTicks,
  setDateTimeTicks,
  setScrollingTicks,
} from './axis-bindings'
import { bindChartClicks, bindCursorMode, bindCursorTimestamp, type CursorTimestamp } from './cursor-bindings'
import { bindBand, bindConstantLine, bindScrollingConstantLine } from './marker-bindings'

/** The properties that line charts and heatmaps have in common. */
export interface ChartProps {
  title?: string
  isDark?: boolean
  xAxis?: ChartAxisConfig
  yAxis?: ChartAxisConfig
  xAxisStrategy?: AxisStrategy
  pauseScrolling?: boolean
  layout?: ChartLayoutConfig
  headerConfig?: ChartHeaderConfig
  disableInteractions?: boolean
  alternateBgColor?: boolean
  cursorMode?: CursorMode
}

/** And their two-way values. One that is absent when the chart is built makes no line, band or shared cursor. */
interface ChartValues {
  xLineValue: Ref<number | null | undefined>
  xLineScrollingOffset: Ref<number | undefined>
  yLineValue: Ref<number | null | undefined>
  xBandValue: Ref<AxisRange | undefined>
  /** Of a scrolling chart: where its window stands during a pause. */
  xRange: Ref<AxisRange | undefined>
  yRange: Ref<AxisRange | undefined>
  xInterval: Ref<number>
  cursorPositionX: Ref<number | null | undefined>
}

interface ChartOptions {
  props: Readonly<ChartProps & { yAxisStrategy?: AxisStrategy }>
  values: ChartValues
  getContainer(): HTMLElement | null | undefined
  onClick: Record<'leftClick' | 'ctrlLeftClick', (point: ChartPoint) => void>
  /** Binds what is the component's own, and hands each disposer to `keep`. */
  bindContent(chart: Chart, keep: (disposer: Disposer) => void): void
  /** Besides the theme. */
  rebuildOn?: WatchSource[]
  hasDarkMarkers?: boolean
}

export function isTimeAxis(strategy: AxisStrategy | undefined): boolean {
  return strategy?.strategy === 'dateTime' || strategy?.strategy === 'scrolling'
}

/** The life of a component's chart: built when it is mounted, built anew from the two-way values, torn down. */
export function useChart({ props, values, getContainer, onClick, bindContent, ...options }: ChartOptions) {
  const chart = shallowRef<Chart>()
  const yAxisWidth = ref(0)
  const timestamp = shallowRef<CursorTimestamp>()
  const disposers: Disposer[] = []
  const keep = (disposer: Disposer) => void disposers.push(disposer)
  const cursorMode = () => props.cursorMode ?? 'all'

  function build() {
    const container = getContainer()
    // Checked before `tearDown`, so that a missing element leaves an earlier chart as it was.
    if (!container) throw new Error('no chart div')
    // Must be taken before `tearDown`, which clears `chart.value`; `keepFollowing` compares the
    // new axes with it.
    const previous = chart.value
    tearDown()
    const built = createChartXY(container, !!props.isDark, props.xAxisStrategy, props.disableInteractions)
    chart.value = built
    keep(bindCursorMode(built, cursorMode))
    keep(bindAxisConfig(built.x, () => props.xAxis))
    keep(bindAxisConfig(built.y, () => props.yAxis))
    keep(bindChartClicks(built, onClick))
    bindXAxis(built)
    // Has to come after `bindAxisConfig`, which also writes `defaultInterval`, even if the config
    // has none, and would wipe out this one. Three labels give -0.15 to 2.15.
    if (props.yAxisStrategy?.strategy === 'category') setCategoryTicks(built.y, props.yAxisStrategy.enumArray ?? [])
    else keep(bindAxisRange(built.y, values.yRange))
    // Only now do the new axes have the ranges from the refs, which are what is compared.
    if (previous) keepFollowing(previous, built)
    bindMarkers(built)
    if (isTimeAxis(props.xAxisStrategy)) {
      keep(bindCursorTimestamp({ chart: built, cursorPositionX: values.cursorPositionX, cursorMode, timestamp }))
    }
    keep(bindYAxisWidth(built, yAxisWidth))
    bindContent(built, keep)
  }

  function bindXAxis({ x }: Chart) {
    const { strategy, origin = 0, locale, showInUTC, showGreatTicks, hour12, tickFormat } = props.xAxisStrategy ?? {}
    if (strategy === 'dateTime') setDateTimeTicks(x, origin, locale, showInUTC, showGreatTicks, hour12)
    // A `dateTime` axis leaves here too: it has its ticks by now, and otherwise takes a plain
    // range like an axis without a strategy.
    if (strategy !== 'scrolling') return keep(bindAxisRange(x, values.xRange))
    setScrollingTicks(x, origin, tickFormat)
    const isPaused = () => !!props.pauseScrolling
    // Pause and offset are passed as getters, so they are followed without a rebuild, while the
    // origin and tick format are read once for each chart.
    keep(bindScrollingInterval(x, values.xInterval, isPaused, () => props.xAxisStrategy?.offset, values.xRange))
  }

  /** A range that the old chart only wrote while it followed its data must not hold the new one still. */
  function keepFollowing(previous: Chart, built: Chart) {
    for (const side of ['x', 'y'] as const) {
      const { isStopped, interval, fitTarget } = previous[side]
      const { start, end } = built[side].interval
      // If the old axis followed its data at 0 to 100 and the new one opens at exactly that, it is
      // fitted again. A stopped axis, or one whose ref now says 20 to 80, keeps its range.
      if (!isStopped && start === interval.start && end === interval.end) built[side].fit(fitTarget)
    }
  }

  function bindMarkers(built: Chart) {
    const isDark = !!(options.hasDarkMarkers || props.isDark)
    keep(bindBand(built, values.xBandValue, isDark))
    keep(
      built.x.isScrolling
        ? bindScrollingConstantLine(built, values.xLineScrollingOffset, values.xLineValue, isDark)
        : bindConstantLine(built, 'x', values.xLineValue, isDark),
    )
    keep(bindConstantLine(built, 'y', values.yLineValue, isDark))
  }

  function tearDown() {
    // `splice(0)` empties the list while handing it over, so no disposer runs twice. Bindings go
    // before the chart that they refer to.
    for (const dispose of disposers.splice(0)) dispose()
    chart.value?.dispose()
    chart.value = undefined
  }

  onMounted(build)
  // Runs after Vue has updated the DOM, so `getContainer` sees the current element. Other props
  // that are read only in `build`, such as `disableInteractions`, wait for the next one.
  watch([() => props.isDark, ...(options.rebuildOn ?? [])], build, { flush: 'post' })
  onBeforeUnmount(tearDown)
  return { chart, yAxisWidth, timestamp, cursorMode }
}
