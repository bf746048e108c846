import { shallowRef, toValue, watch, type MaybeRefOrGetter, type Ref } from 'vue'
import type { AxisRange, ChartSeries, Disposer } from '../chart-types'
import { countBelow, countUpTo } from '../data/search'
import { seriesColor } from '../data/series'
import type { XYDataSet } from '../data/xy-data-set'
import { ordered } from '../plot/axis'
import type { Chart } from '../plot/chart'

export interface ChartStatistic {
  label: string
  mean: number | null
  stdDev: number | null
  color: string
}

/** Mean and standard deviation of what each series has in view, for as long as `showStatistics` is on. */
export function useChartStatistics(options: {
  chart: Chart
  dataset: XYDataSet
  series: MaybeRefOrGetter<readonly ChartSeries[]>
  showStatistics: MaybeRefOrGetter<boolean>
  statistics?: Ref<ChartStatistic[]>
  useYAxisStatistics?: boolean
}): { statistics: Ref<ChartStatistic[]>; dispose: Disposer } {
  const { chart, dataset, statistics = shallowRef([]), useYAxisStatistics = false } = options

  function compute() {
    const { interval } = useYAxisStatistics ? chart.y : chart.x
    const series = dataset.getSampleCount() > 0 ? toValue(options.series) : []
    statistics.value = series.map((entry, position) => {
      const { x, y } = entry.mapping
      return {
        label: entry.label,
        color: seriesColor(entry, position, dataset, chart.theme.isDark),
        ...(useYAxisStatistics ? summarise(dataset, y, x, interval) : summarise(dataset, x, y, interval)),
      }
    })
  }

  // Every change of data, series or interval ends in a drawing: so the figures are made once a frame at most.
  const dispose = watch(
    () => toValue(options.showStatistics) && chart.drawCount.value,
    drawing => drawing !== false && compute(),
    { immediate: true },
  )
  return { statistics, dispose }
}

/** Over the finite values whose key lies in the interval; the deviation is that of a population. */
export function summarise(
  dataset: XYDataSet,
  keyColumn: string | number,
  valueColumn: string | number,
  interval: AxisRange,
): Pick<ChartStatistic, 'mean' | 'stdDev'> {
  const keys = typeof keyColumn === 'string' ? dataset.getColumn(keyColumn) : undefined
  const values = typeof valueColumn === 'string' ? dataset.getColumn(valueColumn) : undefined
  if (!keys || !values) return { mean: null, stdDev: null }
  const { start, end } = ordered(interval)
  const [first, last] = dataset.isAscending(String(keyColumn))
    ? [countBelow(keys, start), countUpTo(keys, end)]
    : [0, keys.length]
  let count = 0
  let mean = 0
  let squares = 0
  for (let i = first; i < last; i++) {
    if (!(keys[i] >= start && keys[i] <= end && Number.isFinite(values[i]))) continue
    const deviation = values[i] - mean
    mean += deviation / ++count
    squares += deviation * (values[i] - mean)
  }
  return count > 0 ? { mean, stdDev: Math.sqrt(squares / count) } : { mean: null, stdDev: null }
}
