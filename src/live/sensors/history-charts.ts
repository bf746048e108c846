/*
 * Keeps one dataset per chart and derives from it, the handler, the switches and the ranges what
 * each chart needs to be drawn. `createDashboard` has to come before `updateData`, which turns
 * record times into chart times, sets the shared axis offset and appends to each chart what is
 * newer than its last sample. Changes to texts, ranges or switches go through the handler
 * functions and leave the samples alone. A change of the instrument's clock empties all charts,
 * and `redrawKey` rises when they must be rebuilt.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import type { AxisRange, AxisStrategy, ChartAxisConfig, ChartSeries } from '@/charts/chart-types'
import { XYDataSet } from '@/charts/data/xy-data-set'
import { useInstrumentTime } from '../time/instrument-time'

export interface HistoryChartParams {
  yTitle: string
  /** Wins over `yTitle` as the chart's title. */
  chartTitle?: string
  yUnit: string
  seriesLabels: string[]
  seriesColors?: string[]
  yMin?: number
  yMax?: number
}

export interface HistoryChartsHandler {
  /** One per chart, from the top. */
  historyChartParams: HistoryChartParams[]
  /** In seconds. */
  historyLength?: number
  xTitle: string
  switches?: boolean[]
}

type HandlerChange = Partial<Pick<HistoryChartsHandler, 'historyLength' | 'xTitle'>> & {
  historyChartParams?: Partial<HistoryChartParams>[]
}

/** What a line chart needs to draw one history. */
export interface SensorChart {
  dataset: XYDataSet
  isShown: boolean
  title: string
  series: ChartSeries[]
  xAxis: ChartAxisConfig
  yAxis: ChartAxisConfig
  xAxisStrategy: AxisStrategy
  yRange: AxisRange
}

/** Per chart, per series, one value for each time. */
export type SeriesLists = number[][][]

const defaultHistorySeconds = 60
const tolerableLeadMs = 5000
const palette = ['#ffc107', '#1976d2', '#20ba45', '#f88379', '#ff00ff']

/** A column of scrolling charts over one clock. Batches may overlap: each sample is added once. */
export function useHistoryCharts(initial: HistoryChartsHandler) {
  const { toChartTimestamp, timeKey } = useInstrumentTime()
  const handler = shallowRef(initial)
  // Made once, from the initial labels: a later handler can rename series, but it adds neither
  // charts nor columns. Each chart has its own `lastTime`, since a sensor may start to deliver
  // later than the others.
  const histories = initial.historyChartParams.map(({ seriesLabels }) => ({
    dataset: createDataset(seriesLabels.length),
    lastTime: -Infinity,
  }))
  const switches = shallowRef(initial.switches ?? histories.map(() => true))
  const yRanges = ref(initial.historyChartParams.map(rangeOf))
  /** All charts have one time axis: its span in ms, and where it stands during a pause. */
  const xInterval = ref(spanOf(initial))
  const pausedRange = shallowRef<AxisRange>()
  /** By how many ms the data's clock is ahead of the computer's. */
  const axisOffset = ref<number>()
  const isDashboardCreated = ref(false)
  /** Changes when the charts must be made anew. */
  const redrawKey = ref(0)

  const sensorCharts = computed(() =>
    handler.value.historyChartParams.map((params, index): SensorChart => ({
      dataset: histories[index].dataset,
      isShown: switches.value[index],
      title: params.chartTitle ?? params.yTitle,
      series: params.seriesLabels.map((label, position) => ({
        label,
        mapping: { x: 'x', y: `y${position}` },
        color: params.seriesColors?.[position] ?? palette[position % palette.length],
      })),
      xAxis: { title: handler.value.xTitle, isVisible: index === switches.value.lastIndexOf(true), thickness: 32 },
      yAxis: { unit: params.yUnit, thickness: 75, intervalDefault: rangeOf(params) },
      xAxisStrategy: { strategy: 'scrolling', tickFormat: 'dateTime', offset: axisOffset.value ?? 0 },
      yRange: yRanges.value[index],
    })),
  )

  function updateData(lists: SeriesLists, rawTimes: Date[]): void {
    if (!isDashboardCreated.value) throw new Error('Dashboard is undefined')
    if (lists.length !== histories.length) throw new Error('Data dimensions does not match dashboards')
    const times = rawTimes.map(toChartTimestamp)
    // A single time that cannot be converted drops the whole batch, before the axis or a dataset
    // is touched.
    if (times.length === 0 || !times.every(time => time !== undefined)) return
    const lastTime = times[times.length - 1]
    // Unset at first and after a change of clock. A first record 500 s old sets about -500000;
    // when a current one follows, 0 exceeds -495000 and the offset moves to 0. It moves forward
    // only, so late records do not pull the window back.
    if (axisOffset.value === undefined) {
      axisOffset.value = lastTime - Date.now()
      redrawKey.value++
    } else if (lastTime - Date.now() > axisOffset.value + tolerableLeadMs) {
      // The record that set the axis was old by then: all that follow would lie beyond the window's end.
      axisOffset.value = lastTime - Date.now()
    }
    lists.forEach((series, index) => {
      const count = Math.max(0, ...series.map(values => values.length))
      // An empty chart keeps its `lastTime`, so a later batch can still bring it samples from
      // these times.
      if (count === 0) return
      if (count !== times.length) throw new Error('Sensor timestamps do not match sample count')
      const history = histories[index]
      // Relies on times in ascending order: everything from the first newer one on is appended.
      // With `lastTime` 2 and times 2 and 3, `first` is 1 and just 3 is added.
      const first = times.findIndex(time => time > history.lastTime)
      if (first < 0) return
      const columns = series.map((values, position) => [`y${position}`, values.slice(first)])
      history.dataset.appendSamples({ x: times.slice(first), ...Object.fromEntries(columns) })
      history.lastTime = lastTime
    })
  }

  function clearRawData(): void {
    for (const history of histories) {
      history.dataset.clear()
      // Otherwise samples up to the old last time would still be refused after the clearing.
      history.lastTime = -Infinity
    }
  }

  function updateHandler(change: HandlerChange): HistoryChartsHandler {
    const changes = change.historyChartParams ?? []
    // Merged by position; entries beyond the existing charts are ignored.
    const historyChartParams = handler.value.historyChartParams.map((old, index) => ({ ...old, ...changes[index] }))
    // The merged list must come after `...change`, whose own list holds partial entries.
    handler.value = { ...handler.value, ...change, historyChartParams }
    if (change.historyLength !== undefined) xInterval.value = spanOf(change)
    // A bound that the change leaves out keeps its present value, even one set by `updateYRange`,
    // not the handler's.
    yRanges.value = yRanges.value.map(({ start, end }, index) => {
      const { yMin = start, yMax = end } = changes[index] ?? {}
      return { start: yMin, end: yMax }
    })
    // A new history length alone needs no redraw, for the charts follow `xInterval`.
    if (change.xTitle !== undefined || change.historyChartParams) redrawKey.value++
    return handler.value
  }

  // The new clock may run behind the old one, and its samples would then count as already seen.
  // With the offset unset, the next batch places the axis anew and asks for a redraw.
  watch(timeKey, () => {
    clearRawData()
    axisOffset.value = undefined
  })

  return {
    sensorCharts,
    xInterval,
    pausedRange,
    isDashboardCreated,
    redrawKey,
    updateData,
    clearRawData,
    updateHandler,
    createDashboard() {
      // Ranges set by `updateYRange` are lost here: the handler's bounds apply again.
      yRanges.value = handler.value.historyChartParams.map(rangeOf)
      xInterval.value = spanOf(handler.value)
      isDashboardCreated.value = true
      redrawKey.value++
    },
    dispose: () => void (isDashboardCreated.value = false),
    setRawDataLength(count: number | undefined) {
      // Zero or undefined leaves the limit as it was.
      if (count) for (const { dataset } of histories) dataset.setMaxSampleCount(count)
    },
    showCharts(list: boolean[]) {
      // The last true entry decides which chart shows the time axis; when all are false, none
      // does.
      if (list.length !== histories.length) throw new Error('Switch list does not match the number of charts')
      switches.value = list
    },
    updateYRange: (index: number, range: AxisRange) => void (yRanges.value[index] = range),
  }
}

/** In seconds: long enough for some records of that measurement interval. */
export function historyLengthFromSetting(intervalSeconds: number): number {
  // Both 10 and 100 fall in the middle step and give 600 s; 100.5 gives 6000 s.
  return defaultHistorySeconds * (intervalSeconds < 10 ? 1 : intervalSeconds > 100 ? 100 : 10)
}

/**
 * The names `y0`, `y1` and so on must agree with the mapping in `sensorCharts` and the columns in
 * `updateData`.
 */
function createDataset(seriesCount: number): XYDataSet {
  const values = Array.from({ length: seriesCount }, (_, position) => [`y${position}`, { storage: Float32Array }])
  const schema = { x: { pattern: 'progressive' }, ...Object.fromEntries(values) }
  return new XYDataSet({ schema, maxSampleCount: 1_000_000 })
}

const spanOf = ({ historyLength = defaultHistorySeconds }: HandlerChange) => historyLength * 1000
const rangeOf = ({ yMin = 0, yMax = 1 }: HistoryChartParams): AxisRange => ({ start: yMin, end: yMax })
