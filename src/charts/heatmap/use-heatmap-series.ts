/*
 * Puts one heatmap series on the chart as a layer and keeps the grid it paints in step with the
 * data set. The layer pulls grid, rows and fill through callbacks, while a keeper owns the grid
 * and reacts to events and option changes. A streaming chart appends new samples to a scrolling
 * grid. A still chart builds its grid anew from what the data set holds, and with gap indices it
 * resamples for the interval in view. The layer comes before the keeper, because a still keeper
 * repaints through it, and one dispose undoes both together with the fill watcher.
 */
import { toValue, watch, type MaybeRefOrGetter } from 'vue'
import type { Disposer, HeatmapConfig, HeatmapSeries } from '../chart-types'
import { disposeAll } from '../data/events'
import type { MatrixColumns, MatrixDataSet } from '../data/matrix-data-set'
import { ordered } from '../plot/axis'
import type { Chart } from '../plot/chart'
import { addElement } from '../plot/gestures'
import type { HeatmapFill } from './colormaps'
import { applyHeatmapMask, evenGrid, ScrollingGrid, staticGrid, type CellFlags } from './grids'
import { createHeatmapLayer, type Cells, type HeatmapGrid } from './heatmap-layer'
import { computeGapThreshold, resampleHeatmapColumns } from './resample-columns'

interface HeatmapSeriesOptions {
  chart: Chart
  dataset: MatrixDataSet
  config: HeatmapConfig
  series: readonly HeatmapSeries[]
  seriesIndex: MaybeRefOrGetter<number>
  value: { title?: string }
  fillStyle: MaybeRefOrGetter<HeatmapFill>
  disableInteractions?: boolean
  isMaskEnabled: MaybeRefOrGetter<boolean>
  isStreaming?: boolean
  yScale?: number
}

/** One of the three ways to keep a grid in step with the data set. */
interface GridKeeper {
  getGrid(): HeatmapGrid | undefined
  dispose: Disposer
}

/** Shows one of the series, behind everything else in the chart. */
export function useHeatmapSeries(options: HeatmapSeriesOptions): { dispose: Disposer } {
  const { chart, config, yScale = 1 } = options
  const layer = createHeatmapLayer(chart, {
    // Looked up at call time, because the keeper is declared further down. The layer must not ask
    // for its grid until the keeper has been returned, so not during the repaint of the first
    // rebuild either.
    getGrid: () => keeper.getGrid(),
    // A dashboard learns its rows from the first sample, and changes this object in place.
    getRows: () => ({ start: config.yStartStep.start * yScale, step: config.yStartStep.step * yScale }),
    getFill: () => toValue(options.fillStyle),
    label: options.value.title ?? '',
    hasCursor: !options.disableInteractions,
  })
  const keeper: GridKeeper = options.isStreaming ? keepScrollingGrid(options) : keepStillGrid(options, layer.repaintAll)
  return {
    dispose: disposeAll(
      chart.addLayer(layer),
      keeper.dispose,
      watch(() => toValue(options.fillStyle), chart.invalidate),
    ),
  }
}

function pickColumns({ series, seriesIndex }: HeatmapSeriesOptions, data: MatrixColumns) {
  // An index beyond the list falls back to the first series, so the list must not be empty.
  const { mapping } = series[toValue(seriesIndex)] ?? series[0]
  return {
    x: data[mapping.x] as ArrayLike<number>,
    values: data[mapping.values] as ArrayLike<Cells>,
    mask: mapping.mask === undefined ? undefined : (data[mapping.mask] as ArrayLike<CellFlags>),
  }
}

function keepScrollingGrid(options: HeatmapSeriesOptions): GridKeeper {
  const { chart, dataset, config } = options
  let grid: ScrollingGrid | undefined

  function append(data: MatrixColumns) {
    // Holds because rewrite sets the grid before it appends, and the change handler appends when
    // there is one already.
    if (!grid) throw new Error('expected gridSeriesScrolling')
    const { x, values } = pickColumns(options, data)
    grid.append(x, values)
    chart.invalidateData()
  }

  function rewrite() {
    // No grid is begun from fewer than two samples. As long as there is none, the change handler
    // comes back here instead of appending.
    if (dataset.getSampleCount() < 2) return
    grid = new ScrollingGrid(config.gapIndices ? undefined : config.fixedTimestep)
    append(dataset.readBack().data)
    chart.invalidate()
  }

  rewrite()
  return {
    getGrid: () => grid,
    dispose: disposeAll(
      dataset.on('change', () => (grid ? append(dataset.readBackNew().data) : rewrite())),
      dataset.on('drop', () => grid?.dropBefore(pickColumns(options, dataset.readBack().data).x[0] ?? Infinity)),
      dataset.on('update', () => {
        throw new Error('update event not supported in streaming chart')
      }),
      watch(() => toValue(options.seriesIndex), rewrite),
      watch(
        () => toValue(options.isMaskEnabled),
        isEnabled => {
          if (isEnabled) throw new Error('mask not implemented for streaming charts')
          rewrite()
        },
      ),
    ),
  }
}

function keepStillGrid(options: HeatmapSeriesOptions, repaintAll: () => void): GridKeeper {
  const { chart, dataset, config } = options
  // Chosen once, when the keeper is made. Both makers read the data set back on every call, so
  // they need no notice of what changed.
  const makeGrid = config.gapIndices ? createGapAwareGrids(options, config.gapIndices) : createStaticGrids(options)
  let grid: HeatmapGrid | undefined

  /** When it fails, the picture stays as it was. */
  function refill() {
    if (dataset.getSampleCount() === 0) return
    grid = makeGrid()
    repaintAll()
  }

  /** When it fails, there is none. */
  function rebuild() {
    if (dataset.getSampleCount() === 0) return
    // Dropped before the attempt, so that a makeGrid that throws cannot leave the picture of the
    // previous series or interval standing.
    grid = undefined
    chart.invalidate()
    refill()
  }

  rebuild()
  return {
    getGrid: () => grid,
    dispose: disposeAll(
      dataset.on('change', rebuild),
      dataset.on('drop', rebuild),
      dataset.on('update', config.gapIndices ? rebuild : refill),
      chart.x.on('intervalchange', () => config.gapIndices && rebuild()),
      watch([() => toValue(options.seriesIndex), () => toValue(options.isMaskEnabled)], rebuild),
    ),
  }
}

function createStaticGrids(options: HeatmapSeriesOptions): () => HeatmapGrid {
  // Carried from call to call: applyHeatmapMask is handed what it returned as its stored mask the
  // time before, and undefined the first time.
  let storedMask: Float32Array[] | undefined
  return () => {
    const { x, values, mask } = pickColumns(options, options.dataset.readBack().data)
    const masked = applyHeatmapMask(values, mask, storedMask, toValue(options.isMaskEnabled))
    storedMask = masked.storedMask
    return staticGrid(x, masked.values)
  }
}

function createGapAwareGrids(options: HeatmapSeriesOptions, gapIndices: number[]): () => HeatmapGrid {
  // With a step of 0 the resampler does not snap the interval, and its division by the step gives
  // Infinity, so maxColumns decides: an interval of 0 to 100 becomes 2000 columns of 0.05.
  const { smallestStepX = 0, maxColumns = 2000, maxGapsInView } = options.config
  let shared: { emptyColumn: Cells; gapThreshold?: number } | undefined
  return () => {
    const { x, values, mask } = pickColumns(options, options.dataset.readBack().data)
    // Worked out for the first grid and then reused, which relies on the number of rows staying
    // the same. There is a values[0], since refill returns early for an empty data set. The
    // threshold matters only where pauses can be bridged: 5 bursts with a maxGapsInView of 10
    // never are, so the sorting is spared.
    shared ??= {
      emptyColumn: new Float32Array(values[0].length).fill(-Infinity),
      gapThreshold: gapIndices.length > (maxGapsInView ?? Infinity) ? computeGapThreshold(x, gapIndices) : undefined,
    }
    const { matrix, xStart, xStep } = resampleHeatmapColumns({
      x,
      values,
      mask: toValue(options.isMaskEnabled) ? mask : undefined,
      smallestStepX,
      gapIndices,
      maxColumns,
      maxGapsInView,
      ...ordered(options.chart.x.interval),
      ...shared,
    })
    // The range handed on is that of the whole data, not of the view. Samples at 0 to 9 with a
    // step of 1 end at 10, because the last one has a width too.
    return evenGrid(matrix, xStart, xStep, { start: x[0], end: x[x.length - 1] + smallestStepX })
  }
}

/** Names the first row, which on some instruments is measured by beams of its own. */
export function addZCellTick(chart: Chart, { start, step }: HeatmapConfig['yStartStep'], scale = 1): Disposer {
  const box = addElement(chart.over, 'tv-plot__tick-box')
  box.textContent = 'Z-Cell'
  // Placed anew when a draw is counted, as the y axis may have moved. With start 0, step 2 and
  // scale 1 the box sits at 1, the middle of the first row.
  const stop = watch(chart.drawCount, () => {
    const fraction = chart.y.fractionOf((start + step / 2) * scale)
    // Put this way round so that a NaN fraction hides the box as well.
    box.hidden = !(fraction >= 0 && fraction <= 1)
    box.style.bottom = `${fraction * 100}%`
  })
  return disposeAll(stop, () => box.remove())
}
