/*
 * Keeps the drawn lines in step with the series, the mask switch and the data set. A rebuild
 * throws all lines away and adds them again from `series`, so nothing may be remembered in a line
 * itself: which ones are hidden is held in `hiddenKeys` and applied afresh. An entry whose `y` is
 * a number gets a small data set of its own instead of a column.
 */
import { toValue, watch, type MaybeRefOrGetter } from 'vue'
import type { KeyedSeries, LineMapping } from '../chart-types'
import { disposeAll } from '../data/events'
import { seriesColor } from '../data/series'
import { XYDataSet } from '../data/xy-data-set'
import type { Chart } from '../plot/chart'
import { addLine, type Line, type LineOptions } from './line-layer'
import { applyLineMask, maskedConstantMessage, maskedKeyOf } from './line-mask'

interface LineSeriesOptions {
  chart: Chart
  dataset: MaybeRefOrGetter<XYDataSet>
  series: MaybeRefOrGetter<readonly KeyedSeries[]>
  isLinePoints?: boolean
  disableInteractions?: boolean
  isMaskEnabled?: MaybeRefOrGetter<boolean>
  /** The keys of the lines that the user has hidden. Whoever keeps the set keeps them hidden in the next chart. */
  hiddenKeys?: Set<string>
}

export interface LineSeries {
  toggleLine(key: string): void
  dispose(): void
}

/** One line in the chart for each entry of `series`. */
export function useLineSeries(options: LineSeriesOptions): LineSeries {
  const { chart, isLinePoints = true, disableInteractions = false, hiddenKeys = new Set() } = options
  // Read once: a getter that later returns another data set is not followed.
  const dataset = toValue(options.dataset)
  const isMaskEnabled = () => toValue(options.isMaskEnabled) ?? false
  const lines = new Map<string, Line>()

  function removeLines() {
    lines.forEach(line => line.dispose())
    lines.clear()
  }

  function rebuild() {
    removeLines()
    toValue(options.series).forEach((entry, position) => {
      const line = addLine(chart, {
        ...sourceOf(dataset, entry.mapping, isMaskEnabled()),
        label: entry.label,
        color: seriesColor(entry, position, dataset, chart.theme.isDark),
        pointSize: isLinePoints ? 4 : 0,
        isStepped: entry.curvePreprocessing?.type === 'step',
        isFilled: entry.isFilled,
        hasCursor: !disableInteractions,
      })
      line.setVisible(!hiddenKeys.has(entry.key))
      // Keys must differ: `removeLines` and `toggleLine` reach only the line that the map holds
      // for a key.
      lines.set(entry.key, line)
    })
  }

  // Masked lines draw copies, which must be made again.
  function rebuildIfMasked() {
    if (toValue(options.series).some(entry => entry.mapping.mask !== undefined)) rebuild()
  }

  rebuild()
  return {
    toggleLine(key) {
      const line = lines.get(key)
      if (!line) return console.warn('could not toggle')
      // `delete` tells whether the key was there, so a hidden line is shown again and a shown one
      // is added. An unknown key has returned already and leaves the set as it was.
      if (!hiddenKeys.delete(key)) hiddenKeys.add(key)
      line.setVisible(!hiddenKeys.has(key))
    },
    dispose: disposeAll(
      watch(() => toValue(options.series), rebuild),
      watch(isMaskEnabled, rebuildIfMasked),
      dataset.on('change', rebuildIfMasked),
      dataset.on('clear', rebuildIfMasked),
      removeLines,
    ),
  }
}

function sourceOf(
  dataset: XYDataSet,
  mapping: LineMapping,
  isMaskEnabled: boolean,
): Pick<LineOptions, 'dataset' | 'mapping'> {
  const { y, mask } = mapping
  if (typeof y === 'string') {
    const source = applyLineMask(dataset, mapping, isMaskEnabled)
    return { dataset: source, mapping: { ...mapping, y: source === dataset ? y : maskedKeyOf(y) } }
  }
  if (mask !== undefined) throw new Error(maskedConstantMessage)
  const x = dataset.getColumn(mapping.x)
  const constant = new XYDataSet({ schema: { x: {}, y: {} } })
  // Two points make the whole level line: with x from 0 to 10 and y = 5 they are (0, 5) and (10,
  // 5). Without any x the set stays empty.
  if (x?.length) constant.setSamples({ x: [x[0], x[x.length - 1]], y: [y, y] })
  return { dataset: constant, mapping: { x: 'x', y: 'y' } }
}
