/*
 * Connects a chart's pointer to Vue refs, so that charts can point at one x, a label can tell the
 * time under the cursor, and clicks arrive in axis units. The chart under the pointer writes its x
 * to the shared position; each chart bound by `bindSharedCursor` copies it to `cursor.sharedX`,
 * where `readSharedCursor` finds it. `readOwnCursor` starts from the chart's own pointer instead.
 * Both go through `readLayers`, which makes the effects that call them depend on the draw count.
 */
import { toValue, watch, watchEffect, type MaybeRefOrGetter, type Ref } from 'vue'
import type { ChartPoint, CursorMode, Disposer } from '../chart-types'
import { disposeAll } from '../data/events'
import { isNear, type Chart, type CursorSettings, type PlotPosition, type Reading } from '../plot/chart'
import { listen, positionIn, shortestDragPx } from '../plot/gestures'
import { overlayBackground } from '../plot/theme'

/** `null`: no chart has the pointer. Absent: this chart takes no part in sharing. */
type SharedPosition = Ref<number | null | undefined>
type Flag = MaybeRefOrGetter<boolean>

export function bindCursorMode(chart: Chart, mode: MaybeRefOrGetter<CursorMode>): Disposer {
  return watchEffect(() => (chart.cursor.isOff = toValue(mode) === 'off'))
}

export function styleResultTable(cursor: CursorSettings, isDark: boolean): void {
  cursor.tableBackground = overlayBackground(isDark)
}

export function bindResultTable(chart: Chart, isResultTable: Flag, isDark: Flag): Disposer {
  return watchEffect(() => {
    chart.cursor.hasResultTable = toValue(isResultTable)
    styleResultTable(chart.cursor, toValue(isDark))
  })
}

/** Charts that are bound to one position all show their points at the x that the pointer has in one of them. */
export function bindSharedCursor(
  chart: Chart,
  position: SharedPosition,
  mode: MaybeRefOrGetter<CursorMode>,
  isResultTable: Flag,
  isDark: Flag,
  hidesXTick = false,
): Disposer {
  chart.cursor.hasXMarker = !hidesXTick
  return disposeAll(
    bindResultTable(chart, isResultTable, isDark),
    watchEffect(() => {
      const isSharing = toValue(mode) === 'all'
      // While sharing, the chart follows its own pointer only if it has a result table; without
      // one `readOwnCursor` gives nothing and the shared x alone counts.
      chart.cursor.followsPointer = !isSharing || toValue(isResultTable)
      chart.cursor.sharedX = isSharing ? (position.value ?? undefined) : undefined
    }),
    watch(chart.pointer, pointer => {
      // The mode is read in the callback and not as a source, so changing it writes nothing until
      // the pointer next changes.
      if (toValue(mode) !== 'all') return
      if (!pointer) return void (position.value = null)
      const { x, y } = chart.toAxisPoint(pointer)
      // Snaps to the first reading that is drawn near the pointer: at x 10.3 with a near point at
      // 10 the others get 10, and with none near they get 10.3.
      position.value = readLayers(chart, x, y).find(point => isNear(chart.toPlotPosition(point), pointer))?.x ?? x
    }),
  )
}

/** Heatmaps tell where the pointer is, but do not show where it is in other charts. */
export function bindHeatmapCursorPosition(
  chart: Chart,
  position: SharedPosition,
  mode: MaybeRefOrGetter<CursorMode>,
): Disposer {
  return watch(chart.pointer, pointer => {
    if (toValue(mode) !== 'all') return
    const point = pointer && chart.toAxisPoint(pointer)
    // Over a place where no layer has a reading, the other charts are told `null`, as if the
    // pointer had left.
    position.value = point && readLayers(chart, point.x, point.y).length > 0 ? point.x : null
  })
}

/** The time under the cursor, and its place at the bottom of the plot in pixels of the container. */
export interface CursorTimestamp {
  text: string
  x: number
  y: number
}

export function bindCursorTimestamp(options: {
  chart: Chart
  cursorPositionX: SharedPosition
  cursorMode: MaybeRefOrGetter<CursorMode>
  timestamp: Ref<CursorTimestamp | undefined>
}): Disposer {
  const { chart, cursorPositionX, cursorMode, timestamp } = options
  const hadXMarker = chart.cursor.hasXMarker
  chart.cursor.hasXMarker = false

  function findTime() {
    const isShared = toValue(cursorMode) === 'all' && cursorPositionX.value !== undefined
    // A shared `null` means no time at all; only an absent position falls back on the chart's own
    // cursor.
    return isShared ? (cursorPositionX.value ?? undefined) : readOwnCursor(chart)?.x
  }

  const stop = watchEffect(() => {
    const time = findTime()
    if (time === undefined) return void (timestamp.value = undefined)
    // Read for the dependency alone: the axis can move under a time that stays the same. With left
    // 50, width 400 and a fraction of 0.25, x becomes 150.
    void chart.drawCount.value
    const { left, top, width, height } = chart.layout.value
    timestamp.value = { text: chart.x.formatValue(time), x: left + chart.x.fractionOf(time) * width, y: top + height }
  })
  // The effect stops first, so that no later run can fill the timestamp again once it is cleared.
  return () => {
    stop()
    chart.cursor.hasXMarker = hadXMarker
    timestamp.value = undefined
  }
}

export function bindChartClicks(
  chart: Chart,
  handlers: Record<'leftClick' | 'ctrlLeftClick', (point: ChartPoint) => void>,
): Disposer {
  // Where the last press began. A click without an earlier press has nothing to be measured
  // against and is let through.
  let pressedAt: PlotPosition | undefined
  return disposeAll(
    listen(chart.over, 'pointerdown', event => (pressedAt = positionIn(chart.over, event))),
    listen(chart.over, 'click', event => {
      const at = positionIn(chart.over, event)
      // The end of a drag is a click to the browser.
      if (pressedAt && Math.hypot(at.left - pressedAt.left, at.top - pressedAt.top) >= shortestDragPx) return
      handlers[event.ctrlKey ? 'ctrlLeftClick' : 'leftClick'](chart.toAxisPoint(at))
    }),
  )
}

interface CursorTarget extends ChartPoint {
  readings: Reading[]
}

/** Reactive. The cursor stands on the point nearest to the pointer. */
export function readOwnCursor(chart: Chart): CursorTarget | undefined {
  const pointer = chart.pointer.value
  if (!pointer || chart.cursor.isOff || !chart.cursor.followsPointer) return undefined
  const { x, y } = chart.toAxisPoint(pointer)
  const readings = readLayers(chart, x, y)
  if (readings.length === 0) return undefined
  const distanceOf = (reading: Reading) => {
    const { left, top } = chart.toPlotPosition(reading)
    const distance = Math.hypot(left - pointer.left, top - pointer.top)
    // No number is less than NaN, so a first reading with a NaN distance would otherwise stay the
    // nearest.
    return Number.isNaN(distance) ? Infinity : distance
  }
  const nearest = readings.reduce((best, reading) => (distanceOf(reading) < distanceOf(best) ? reading : best))
  return { x: nearest.x, y: nearest.y, readings }
}

/** Reactive. */
export function readSharedCursor(chart: Chart): CursorTarget | undefined {
  const { sharedX } = chart.cursor
  const readings = sharedX === undefined ? [] : readLayers(chart, sharedX)
  // The shared position carries no y, hence NaN; x is that of the first reading, in layer order.
  return readings.length > 0 ? { x: readings[0].x, y: NaN, readings } : undefined
}

function readLayers(chart: Chart, x: number, y?: number) {
  // What lies under a resting pointer changes with each drawing.
  void chart.drawCount.value
  return chart.layers.flatMap(layer => layer.read?.(x, y) ?? [])
}
