/** In axis units; milliseconds since 1970 on time axes. A start above the end turns the axis round. */
export interface AxisRange {
  start: number
  end: number
}

/** Which columns of the data set a line draws. */
export interface LineMapping {
  x: string
  /** A number draws a horizontal line at that value. */
  y: string | number
  /** Packed colours, one per point: red in the lowest byte, alpha in the highest. */
  color?: string
  /** Degrees by which each marker is turned. */
  rotation?: string
  /** Size of each marker in pixels. */
  size?: string
  /** Values for a fill by palette. Lines are filled solid or by `color`, so it changes nothing that is drawn. */
  lookupValue?: string
  /** 8-bit flags: only a 1 shows its point. */
  mask?: string
}

interface HeatmapMapping {
  x: string
  /** One column of cells per sample. */
  values: string
  /** Flags in the shape of the values: a true one keeps its cell. */
  mask?: string
}

export interface ChartSeries<Mapping = LineMapping> {
  label: string
  mapping: Mapping
  /** A CSS colour; that of its position in `chartSeriesColors` when absent. */
  color?: string
  /** Holds each value until the next point. */
  curvePreprocessing?: { type: 'step'; step: 'after' }
  isFilled?: boolean
}
export type HeatmapSeries = ChartSeries<HeatmapMapping>
export type KeyedSeries<Mapping = LineMapping> = ChartSeries<Mapping> & { key: string }

export interface ChartAxisConfig {
  title?: string
  unit?: string
  /** Pixels left free around the data when the axis fits itself to them. */
  scrollMargins?: AxisRange
  isVisible?: boolean
  intervalLimits?: AxisRange
  /** Where the axis starts out and returns to. An end that is left out follows the data. */
  intervalDefault?: Partial<AxisRange>
  /** Pixels, the title included: equal ones line charts up. */
  thickness?: number
  /** Factor for the rows of a heatmap. */
  scale?: number
}

export interface AxisStrategy {
  strategy: 'none' | 'dateTime' | 'scrolling' | 'category'
  /** The time at which the axis has its 0, in milliseconds. */
  origin?: number
  locale?: string
  showInUTC?: boolean
  showGreatTicks?: boolean
  hour12?: boolean
  /** Of a scrolling axis: elapsed time, or the time of day. */
  tickFormat?: 'time' | 'dateTime'
  /** Of a scrolling axis: milliseconds by which the data's clock is ahead of the computer's. */
  offset?: number
  enumArray?: string[]
}

export interface ChartLayoutConfig {
  direction?: 'column' | 'row' | 'row-reverse' | 'column-reverse'
  /** Header and chart become children of the enclosing grid. */
  isUnwrapped?: boolean
  gridAreaChart?: string
  gridAreaHeader?: string
}

export interface ChartHeaderConfig {
  showLegends?: boolean
  /** Whether the buttons show. */
  isVisible?: boolean
}

export interface HeatmapConfig {
  /** Where the first row begins, and the height of a row. */
  yStartStep: { start: number; step: number }
  /** Scrolling heatmaps: columns are put on a grid of this spacing. */
  fixedTimestep?: number
  /** Indices of the samples at which a run of evenly spaced samples starts. */
  gapIndices?: number[]
  /** Spacing of the samples inside such a run; needed with `gapIndices`. */
  smallestStepX?: number
  maxColumns?: number
  /** With more runs than this in view, the usual pauses between them are bridged. */
  maxGapsInView?: number
}

/** `all` shares the cursor through `cursorPositionX`; with `single` each chart has only its own. */
export type CursorMode = 'all' | 'single' | 'off'

export interface ChartPoint {
  x: number
  y: number
}

export interface DashboardChartEntry {
  title: string
  /** A ref of the caller's, or a plain flag of a reactive entry: the toolbar writes to it. */
  isDisplayed: { value: boolean } | boolean
  hasSeparatorAfter?: boolean
}

export interface DashboardMenuItem {
  id: string
  title: string
}

export type Disposer = () => void
