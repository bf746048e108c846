import { computed, ref, shallowReactive, shallowRef } from 'vue'
import type { ChartSeries } from '@/charts/chart-types'
import { XYDataSet } from '@/charts/data/xy-data-set'

interface SeriesChartOptions {
  seriesLabels?: string[]
  /** Names the series, with their index, where the labels are not as many as they. */
  seriesPrefix?: string
  seriesColors?: string[]
  /** Samples per unit of x. */
  xScale?: number
  /** Units of x that are kept; all when absent. */
  historyLength?: number
}

export type SeriesChart = ReturnType<typeof useSeriesChart>

/** What `ChartLine` needs to draw series over the number of their samples. */
export function useSeriesChart(options: SeriesChartOptions) {
  const handler = shallowReactive({ ...options })
  const seriesCount = ref(options.seriesLabels?.length ?? 0)
  const redrawKey = ref(0)
  const dataset = shallowRef(createSeriesDataSet(seriesCount.value, handler))
  let sampleIndex = 0

  const series = computed<ChartSeries[]>(() => {
    const { seriesLabels = [], seriesPrefix = 'Prefix', seriesColors } = handler
    const hasLabels = seriesLabels.length === seriesCount.value && (seriesLabels.length > 1 || seriesLabels[0] !== '')
    return listColumns(seriesCount.value).map((y, k) => ({
      label: hasLabels ? seriesLabels[k] : `${seriesPrefix} ${k}`,
      mapping: { x: 'x', y },
      color: seriesColors?.[k] ?? '#1976d2',
    }))
  })

  function clearRaw(): void {
    dataset.value = createSeriesDataSet(seriesCount.value, handler)
    sampleIndex = 0
    redrawKey.value++
  }

  /** One value or one list for each series; a list that is shorter than the others leaves a gap. */
  function updateData(values: readonly number[] | readonly (readonly number[])[]): void {
    if (values.length === 0) throw new Error('Must at least contain one series')
    const lists = values.map(entry => (typeof entry === 'number' ? [entry] : entry))
    if (lists.length !== seriesCount.value) {
      seriesCount.value = lists.length
      clearRaw()
    }
    const length = Math.max(...lists.map(list => list.length))
    const x = Array.from({ length }, (_, j) => (sampleIndex + j) / (handler.xScale ?? 1))
    const columns = listColumns(lists.length).map((name, k) => [name, x.map((_, j) => lists[k][j] ?? NaN)])
    dataset.value.appendSamples({ x, ...Object.fromEntries(columns) })
    sampleIndex += length
  }

  function updateHandler(changes: SeriesChartOptions): SeriesChartOptions {
    const { historyLength, xScale } = handler
    Object.assign(handler, changes)
    if (handler.historyLength === historyLength && handler.xScale === xScale) redrawKey.value++
    else clearRaw()
    return { ...handler }
  }

  const createChart = () => void redrawKey.value++
  const dispose = () => dataset.value.clear()
  return { dataset, series, redrawKey, handler, updateData, updateHandler, clearRaw, createChart, dispose }
}

const listColumns = (seriesCount: number) => Array.from({ length: seriesCount }, (_, k) => `series${k}`)

function createSeriesDataSet(seriesCount: number, { historyLength, xScale = 1 }: SeriesChartOptions): XYDataSet {
  const columns = Object.fromEntries(listColumns(seriesCount).map(name => [name, {}]))
  return new XYDataSet({
    schema: { x: { pattern: 'progressive' }, ...columns },
    maxSampleCount: historyLength ? historyLength * xScale : undefined,
  })
}
