/*
 * Adds a line to a chart as a layer that reads its columns from the data set afresh whenever it is
 * asked to draw, to report its extent or to answer a cursor. Nothing is cached between those
 * calls, so changes of the data need no more than an invalidation. Visibility and hovering are the
 * state kept here: a hidden line yields no columns, and the pointer's nearness, found through the
 * same reading that cursors get, doubles the line width.
 */
import { watch } from 'vue'
import type { AxisRange, LineMapping } from '../chart-types'
import { disposeAll } from '../data/events'
import { nearestIndex } from '../data/search'
import type { XYDataSet } from '../data/xy-data-set'
import { isNear, type Chart, type Reading } from '../plot/chart'
import { drawLine, type LineColumns, type LineStyle } from './draw-line'
import { findVisibleSamples } from './trace-line'

export interface LineOptions extends Partial<LineStyle> {
  dataset: XYDataSet
  mapping: Omit<LineMapping, 'y' | 'mask'> & { y: string }
  color: string
  label?: string
  /** Whether cursors find it and the pointer lights it up. */
  hasCursor?: boolean
  /** Whether axes that follow the data make room for it; they do unless this is false. */
  isFitted?: boolean
}

export interface Line {
  setVisible(isVisible: boolean): void
  dispose(): void
}

/** Draws two columns of a data set, whatever they hold at the time. A value that is not finite leaves a gap. */
export function addLine(chart: Chart, options: LineOptions): Line {
  const { dataset, mapping, color, label = '', hasCursor = false, isFitted = true } = options
  const { lineWidth = 1.25, pointSize = 0, isStepped, isFilled } = options
  let isVisible = true
  let isHovered = false

  function readColumns(): LineColumns | undefined {
    const optional = (key?: string) => (key === undefined ? undefined : dataset.getColumn(key))
    const [x, y] = [dataset.getColumn(mapping.x), dataset.getColumn(mapping.y)]
    // Hiding is done here, so a hidden line is also left out of the extent and the cursor
    // readings.
    if (!isVisible || !x?.length || !y) return undefined
    // x is preferred; y is taken when it alone is progressive, as in a profile. The choice still
    // has to pass the ascending test, or the column cannot be bisected.
    const along = dataset.isProgressive(mapping.y) && !dataset.isProgressive(mapping.x) ? 'y' : 'x'
    const ascending = dataset.isAscending(mapping[along]) ? along : undefined
    const [colors, sizes, rotations] = [mapping.color, mapping.size, mapping.rotation].map(optional)
    return { x, y, ascending, colors, sizes, rotations }
  }

  function read(x: number, y?: number): Reading | undefined {
    const columns = hasCursor ? readColumns() : undefined
    if (!columns) return undefined
    // An upright line is looked up by y, if the caller gives one. With x alone, its x column is
    // searched from end to end instead.
    const isUpright = columns.ascending === 'y' && y !== undefined
    const index = isUpright ? nearestIndex(columns.y, y) : findNearest(columns.x, x, columns.ascending === 'x')
    if (index < 0) return undefined
    const point = { x: columns.x[index], y: columns.y[index] }
    const side = isUpright ? 'x' : 'y'
    return { ...point, label, color, text: Number.isFinite(point[side]) ? chart[side].formatValue(point[side]) : 'NaN' }
  }

  function isUnderPointer() {
    const pointer = chart.pointer.value
    if (!pointer) return false
    const { x, y } = chart.toAxisPoint(pointer)
    const reading = read(x, y)
    // Compared in plot positions rather than axis values, since the two axes have different units.
    return !!reading && isNear(chart.toPlotPosition(reading), pointer)
  }

  const dispose = disposeAll(
    chart.addLayer({
      draw(context, view) {
        const columns = readColumns()
        const width = isHovered ? lineWidth * 2 : lineWidth
        if (columns) drawLine(context, view, columns, { color, lineWidth: width, pointSize, isStepped, isFilled })
      },
      findExtent(axis) {
        const columns = isFitted ? readColumns() : undefined
        if (!columns) return undefined
        // What has scrolled away neither flattens the line nor costs time.
        const isWindowed = axis === 'y' && chart.x.isScrolling && columns.ascending === 'x'
        // Left undefined outside a scrolling view, which makes findExtent fall back to the whole
        // column.
        const samples = isWindowed ? findVisibleSamples({ values: columns.x, interval: chart.x.interval }) : undefined
        return findExtent(columns[axis], columns.ascending === axis, samples)
      },
      read,
    }),
    dataset.on('change', chart.invalidateData),
    dataset.on('clear', chart.invalidate),
    watch(
      () => hasCursor && isUnderPointer(),
      isUnder => {
        // The watcher fires when the answer flips, not at each move of the pointer, so moving
        // along the line causes no redraw.
        isHovered = isUnder
        chart.invalidate()
      },
    ),
  )
  return {
    setVisible(visible) {
      isVisible = visible
      chart.invalidate()
    },
    dispose,
  }
}

/**
 * Index of the closest value, or -1 if there is none. The first of equally close ones wins.
 */
function findNearest(values: ArrayLike<number>, value: number, isAscending: boolean) {
  if (isAscending) return nearestIndex(values, value)
  let nearest = -1
  for (let i = 0, distance = Infinity; i < values.length; i++) {
    // Negated so that NaN, for which the comparison is false, is skipped.
    if (!(Math.abs(values[i] - value) < distance)) continue
    distance = Math.abs(values[i] - value)
    nearest = i
  }
  return nearest
}

function findExtent(
  values: ArrayLike<number>,
  isAscending: boolean,
  [from, to] = [0, values.length],
): AxisRange | undefined {
  const ends = { start: values[from], end: values[to - 1] }
  // The difference is finite only if both ends are, so one test covers NaN, infinities and an
  // empty column. Otherwise the values are scanned.
  if (isAscending && Number.isFinite(ends.end - ends.start)) return ends
  let start = Infinity
  let end = -Infinity
  for (let i = from; i < to; i++) {
    const value = values[i]
    // NaN fails both comparisons, and each infinity is shut out by name: 1, NaN, 3, Infinity gives
    // 1 to 3.
    if (value < start && value > -Infinity) start = value
    if (value > end && value < Infinity) end = value
  }
  // Without a finite value, start is still Infinity and end -Infinity, and there is no extent.
  return start <= end ? { start, end } : undefined
}
