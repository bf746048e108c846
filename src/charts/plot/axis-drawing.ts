import type uPlot from 'uplot'
import { ordered, type ChartAxis } from './axis'
import type { Chart, PlotView } from './chart'
import type { ChartTheme } from './theme'
import { labelWidth, type Tick } from './ticks'

const tickLength = 3
const tickGap = 2
const titleSize = 15
/** On a shorter axis the unit gets a line of its own. By the axis, not by the text: neighbours must agree. */
const oneLineTitlePx = 96
/** Lets the labels at the ends of an axis stand out over the plot. */
export const plotPadding = { top: 7, right: 12, bottom: 7, left: 12 }

/** The plotting library's options for an axis, all of which ask ours anew at each drawing. */
export function axisOptions(axis: ChartAxis, scale: 'x' | 'y', theme: ChartTheme): uPlot.Axis {
  const isVertical = scale === 'y'
  const font = `${theme.fontSize}px ${theme.fontFamily}`
  let ticks: Tick[] = []
  let lengthPx = 0

  function thickness() {
    const { isVisible, thickness: wanted = 0 } = axis.look
    if (!isVisible) return 0
    const titleLines = listTitleLines(axis, lengthPx).length
    const labels = isVertical
      ? Math.max(16, ...ticks.map(tick => labelWidth(tick.label))) + 2
      : theme.fontSize * (ticks.some(tick => tick.label.includes('\n')) ? 2.25 : 1) + (titleLines > 0 ? 0 : 3)
    return Math.max(wanted, tickLength + tickGap + labels + titleLines * titleSize)
  }

  /** Half a time is worse than none. */
  function isCutOff(plot: uPlot, { value, label }: Tick) {
    const position = axis.fractionOf(value) * lengthPx
    const half = labelWidth(label) / 2 - 1
    const roomBefore = plot.width - lengthPx - plotPadding.right
    return !isVertical && (position + half > lengthPx + plotPadding.right || position - half < -roomBefore)
  }

  return {
    scale,
    font,
    stroke: theme.text,
    gap: tickGap,
    lineGap: 1.25,
    size: thickness,
    // The steps are ours. Offered one that always fits, the library neither searches nor gives up.
    incrs: () => [Number.MAX_VALUE],
    space(_plot, _index, _min, _max, length) {
      lengthPx = length
      return 1
    },
    splits() {
      const { start, end } = ordered(axis.drawnInterval)
      ticks = axis.look.ticks.list(start, end, lengthPx, isVertical)
      return ticks.map(tick => tick.value)
    },
    values: plot => ticks.map(tick => (axis.look.isVisible && !isCutOff(plot, tick) ? tick.label : null)),
    ticks: { stroke: theme.axes, width: 1, size: tickLength, filter: (_, all) => (axis.look.isVisible ? all : []) },
    // Half as strong as the axes: the grid stays behind lines of one pixel.
    grid: {
      stroke: `${theme.gridLines.slice(0, 7)}99`,
      width: 1,
      filter: () => ticks.map(tick => (tick.isMinor ? null : tick.value)),
    },
    border: { show: true, stroke: theme.axes, width: 1 },
  }
}

/** At the outer edges of the axes, inside their thickness. The library's own titles have only one line. */
export function drawAxisTitles(context: CanvasRenderingContext2D, chart: Chart, view: PlotView): void {
  const { box, pixelRatio } = view
  const { text, fontSize, fontFamily } = chart.theme
  context.save()
  context.font = `500 ${fontSize * pixelRatio}px ${fontFamily}`
  context.fillStyle = text
  context.textAlign = 'center'
  context.textBaseline = 'middle'

  function write(axis: ChartAxis, middle: number, length: number, topOf: (lineCount: number) => number) {
    if (!axis.look.isVisible) return
    const overhang = axis === chart.y ? plotPadding.top + plotPadding.bottom : 22
    const room = length + overhang * pixelRatio
    const lines = listTitleLines(axis, length / pixelRatio)
    lines.forEach((line, index) => {
      // A little squeezed it can still be read.
      if (index < lines.length - 1 && context.measureText(line).width > room * 1.4) return
      context.fillText(line, middle, topOf(lines.length) + (index + 0.5) * titleSize * pixelRatio, room)
    })
  }

  const bottom = context.canvas.height
  write(chart.x, box.left + box.width / 2, box.width, count => bottom - count * titleSize * pixelRatio)
  context.rotate(-Math.PI / 2)
  write(chart.y, -box.top - box.height / 2, box.height, () => pixelRatio)
  context.restore()
}

function listTitleLines({ titleParts }: ChartAxis, lengthPx: number) {
  return lengthPx < oneLineTitlePx || titleParts.length === 0 ? titleParts : [titleParts.join(' ')]
}
