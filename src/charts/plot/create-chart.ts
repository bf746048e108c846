/*
 * Builds a chart whose changes meet in one frame callback. Whatever changes sets a flag and asks
 * for a frame; `onFrame` then moves a live window on, lets both axes follow the layers' extents
 * and has uPlot draw. uPlot is given no samples and fits nothing: it draws the axes and the grid,
 * and its `draw` hook paints titles and layers on the same canvas. The hook also publishes the
 * layout and the axis lengths, on which the next frame and the pointer conversions rely.
 */
import uPlot from 'uplot'
import 'uplot/dist/uPlot.min.css'
import { markRaw, shallowReactive, shallowRef } from 'vue'
import type { AxisRange, AxisStrategy } from '../chart-types'
import { disposeAll } from '../data/events'
import { ChartAxis, ordered } from './axis'
import { axisOptions, drawAxisTitles, plotPadding } from './axis-drawing'
import type { Chart, ChartLayer, PlotLayout, PlotPosition } from './chart'
import './chart.css'
import { cancelFrame, requestFrame } from './frame-loop'
import { bindGestures, listen, positionIn } from './gestures'
import { chartThemeOf, overlayBackground } from './theme'

/** New samples wait at most this long for a scrolling window's next step. */
const longestDataWaitMs = 200

/** An empty chart that fills the container, which must have a size of its own. */
export function createChartXY(
  container: HTMLElement,
  isDark: boolean,
  xStrategy: AxisStrategy = { strategy: 'none' },
  disableInteractions = false,
): Chart {
  const theme = chartThemeOf(isDark)
  const axes = { x: new ChartAxis(), y: new ChartAxis() }
  const { x, y } = axes
  const layers: ChartLayer[] = []
  const layout = shallowRef<PlotLayout>({ left: 0, top: 0, width: 0, height: 0, bottom: 0 })
  const pointer = shallowRef<PlotPosition>()
  const drawCount = shallowRef(0)
  let size = { width: 0, height: 0 }
  let isOnScreen = true
  let isDisposed = false
  let isStale = true
  let hasNewData = false
  let drawnAt = 0

  const scale: uPlot.Scale = { time: false, auto: false, min: 0, max: 1, range: (_, min, max) => [min, max] }
  const plot = new uPlot(
    {
      ...size,
      class: 'tv-plot',
      legend: { show: false },
      cursor: { show: false },
      select: { show: false, left: 0, top: 0, width: 0, height: 0 },
      padding: [
        plotPadding.top,
        plotPadding.right,
        () => (x.look.isVisible ? 0 : plotPadding.bottom),
        () => (y.look.isVisible ? 1 : plotPadding.left),
      ],
      scales: { x: scale, y: scale },
      axes: [axisOptions(x, 'x', theme), axisOptions(y, 'y', theme)],
      series: [{}],
      hooks: { draw: [drawLayers] },
    },
    [[]],
    container,
  )

  /** Scrolled out of sight, a live window still moves on, without drawing: its cursor may steer charts in sight. */
  function hasWork() {
    return !isDisposed && (isOnScreen || x.isLive) && size.width > 0 && size.height > 0 && !document.hidden
  }

  function wake() {
    if (hasWork()) requestFrame(onFrame)
  }

  function invalidate() {
    isStale = true
    wake()
  }

  function onFrame(now: number) {
    // The loop ends here with `isStale` untouched. A new size, a return to the screen or a page
    // made visible calls `wake`, and what was missed is drawn then.
    if (!hasWork()) return
    x.advance(now)
    // Read after `advance`, because a window that has moved sets `isStale` through its
    // `invalidate` event. If the last drawing was at 1000, new samples alone are due from 1200.
    const isDue = isStale || (hasNewData && Math.abs(now - drawnAt) >= longestDataWaitMs)
    if (isDue && isOnScreen) {
      x.follow(() => findExtent(layers, 'x'))
      y.follow(() => findExtent(layers, 'y'))
      // Cleared only after both axes have followed: their own changes set `isStale` too, and are
      // already part of this drawing.
      isStale = hasNewData = false
      drawnAt = now
      plot.batch(prepareDrawing)
    }
    if (x.isLive) wake()
  }

  function prepareDrawing() {
    if (plot.width !== size.width || plot.height !== size.height) plot.setSize(size)
    for (const key of ['x', 'y'] as const) {
      const interval = axes[key].drawnInterval
      const { start: min, end: max } = ordered(interval)
      // uPlot takes the lower end as min, so an interval from 10 to 0 becomes 0 to 10 with
      // direction -1.
      plot.scales[key].dir = interval.start > interval.end ? -1 : 1
      plot.setScale(key, { min, max })
    }
    // Axes are worked out again even where the scales are the same, since ticks or titles may have
    // changed.
    plot.redraw(false, true)
  }

  function drawLayers({ ctx, bbox: box }: uPlot) {
    if (isDisposed || !(box.width >= 1 && box.height >= 1)) return
    const { pxRatio: pixelRatio } = uPlot
    const view = { box, pixelRatio, x: x.drawnInterval, y: y.drawnInterval }
    drawAxisTitles(ctx, chart, view)
    for (const layer of layers) {
      ctx.save()
      ctx.beginPath()
      ctx.rect(box.left, box.top, box.width, box.height)
      ctx.clip()
      // A layer that throws must not leave its clip on the canvas for later drawings.
      try {
        layer.draw(ctx, view)
      } finally {
        ctx.restore()
      }
    }
    const [left, top, width, height] = [box.left, box.top, box.width, box.height].map(px => px / pixelRatio)
    const next: PlotLayout = { left, top, width, height, bottom: plot.height - top - height }
    // Replaced only when a number differs, or watchers of the layout would run at each drawing.
    if (Object.entries(next).some(([key, px]) => layout.value[key as keyof PlotLayout] !== px)) layout.value = next
    // Until this has run the length is 0, and `advance` snaps to whole seconds instead of pixels.
    x.lengthPx = width
    y.lengthPx = height
    // Last, so that whoever watches the count finds layout and lengths up to date.
    drawCount.value++
  }

  const resizing = new ResizeObserver(entries => {
    const { width, height } = entries[entries.length - 1].contentRect
    size = { width: Math.floor(width), height: Math.floor(height) }
    invalidate()
  })
  const crossing = new IntersectionObserver(entries => {
    isOnScreen = entries[entries.length - 1].isIntersecting
    wake()
  })
  resizing.observe(container)
  crossing.observe(container)
  void document.fonts?.ready.then(invalidate)

  // Raw, because a reactive proxy would unwrap the refs and break the private fields of
  // `ChartAxis`.
  const chart: Chart = markRaw({
    ...axes,
    theme,
    over: plot.over,
    layers,
    layout,
    pointer,
    drawCount,
    cursor: shallowReactive({
      isOff: false,
      followsPointer: true,
      hasResultTable: true,
      hasXMarker: true,
      tableBackground: overlayBackground(isDark),
    }),
    addLayer(layer) {
      // A layer behind goes before all others: adding A, then B and C as behind, gives C, B, A.
      layers.splice(layer.isBehind ? 0 : layers.length, 0, layer)
      invalidate()
      return () => {
        if (layers.includes(layer)) layers.splice(layers.indexOf(layer), 1)
        invalidate()
      }
    },
    invalidate,
    invalidateData() {
      // While live, `onFrame` keeps asking for frames itself, so the flag is enough.
      if (x.isLive) hasNewData = true
      else invalidate()
    },
    // Pixels count downwards, values upwards: at 50 of 200 px, a y axis from 0 to 10 gives 7.5.
    toAxisPoint: ({ left, top }) => ({
      x: x.valueAt(left / layout.value.width),
      y: y.valueAt(1 - top / layout.value.height),
    }),
    toPlotPosition: point => ({
      left: x.fractionOf(point.x) * layout.value.width,
      top: (1 - y.fractionOf(point.y)) * layout.value.height,
    }),
    dispose() {
      // Set first, so that nothing called during the teardown can ask for another frame.
      isDisposed = true
      unbind()
      resizing.disconnect()
      crossing.disconnect()
      cancelFrame(onFrame)
      layers.length = 0
      // A canvas gives its pixels back at once only when it is shrunk.
      plot.ctx?.canvas.setAttribute('width', '0')
      plot.destroy()
    },
  })

  // Bound after the chart exists, since the gestures need it. The pointer is tracked even when
  // interactions are disabled.
  const unbind = disposeAll(
    x.on('invalidate', invalidate),
    y.on('invalidate', invalidate),
    listen(document, 'visibilitychange', wake),
    listen(plot.over, 'pointermove', event => (pointer.value = positionIn(plot.over, event))),
    listen(plot.over, 'pointerleave', () => (pointer.value = undefined)),
    ...(disableInteractions ? [] : [bindGestures(chart, plot.root, xStrategy.strategy === 'scrolling')]),
  )
  return chart
}

function findExtent(layers: ChartLayer[], axis: 'x' | 'y'): AxisRange | undefined {
  const extents = layers.flatMap(layer => layer.findExtent?.(axis) ?? [])
  // Without this, `Math.min` of nothing would give Infinity; on undefined an axis keeps its
  // present interval.
  if (extents.length === 0) return undefined
  return { start: Math.min(...extents.map(e => e.start)), end: Math.max(...extents.map(e => e.end)) }
}
