import type uPlot from 'uplot'
import type { ShallowRef } from 'vue'
import type { AxisRange, ChartPoint, Disposer } from '../chart-types'
import type { ChartAxis } from './axis'
import type { ChartTheme } from './theme'

/** Two axes around a stack of layers. It draws only when something has changed, and only while it can be seen. */
export interface Chart {
  readonly x: ChartAxis
  readonly y: ChartAxis
  readonly theme: ChartTheme
  /** The element that covers the plot exactly. */
  readonly over: HTMLElement
  /** Back to front. */
  readonly layers: readonly ChartLayer[]
  /** Where the plot lies in its container, in CSS pixels. */
  readonly layout: Readonly<ShallowRef<PlotLayout>>
  /** Where the pointer is over the plot, in CSS pixels from its top left corner. */
  readonly pointer: Readonly<ShallowRef<PlotPosition | undefined>>
  /** Counts the drawings, for what is laid over them. */
  readonly drawCount: Readonly<ShallowRef<number>>
  /** Reactive. */
  readonly cursor: CursorSettings
  addLayer(layer: ChartLayer): Disposer
  invalidate(): void
  /** For new samples. A chart that scrolls fast shows them with its next step instead of drawing twice. */
  invalidateData(): void
  toAxisPoint(position: PlotPosition): ChartPoint
  toPlotPosition(point: ChartPoint): PlotPosition
  dispose(): void
}

export interface ChartLayer {
  isBehind?: boolean
  /** In device pixels, clipped to the plot. */
  draw(context: CanvasRenderingContext2D, view: PlotView): void
  /** Lowest and highest value, when the axes are to fit this layer. */
  findExtent?(axis: 'x' | 'y'): AxisRange | undefined
  /** What a cursor finds here. Without a y it is the cursor of another chart. */
  read?(x: number, y?: number): Reading | undefined
}

export interface Reading extends ChartPoint {
  label: string
  text: string
  /** Only points of lines have one. */
  color?: string
}

export interface PlotView {
  box: uPlot.BBox
  pixelRatio: number
  x: AxisRange
  y: AxisRange
}

export interface PlotPosition {
  left: number
  top: number
}

export interface PlotLayout extends PlotPosition {
  width: number
  height: number
  bottom: number
}

export interface CursorSettings {
  isOff: boolean
  /** Whether the pointer draws a cursor of this chart's own. */
  followsPointer: boolean
  hasResultTable: boolean
  /** Time axes have a label of their own instead. */
  hasXMarker: boolean
  tableBackground: string
  sharedX?: number
}

/** Within this distance the pointer is over a line's point. */
const hoverDistancePx = 6

export function isNear(a: PlotPosition, b: PlotPosition): boolean {
  return Math.hypot(a.left - b.left, a.top - b.top) <= hoverDistancePx
}
