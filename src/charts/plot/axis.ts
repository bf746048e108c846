import type { AxisRange } from '../chart-types'
import { Events } from '../data/events'
import { numericTicks, type TickStrategy } from './ticks'

interface AxisLook {
  title: string
  unit: string
  thickness?: number
  isVisible: boolean
  ticks: TickStrategy
}

type FitTarget = 'default' | 'data'

/**
 * What one axis shows. It follows its default interval and the data until an interval is set, and again after `fit`;
 * a scrolling axis follows the clock instead.
 */
export class ChartAxis extends Events<'intervalchange' | 'invalidate'> {
  look: AxisLook = { title: '', unit: '', isVisible: true, ticks: numericTicks }
  restrictions?: { startMin?: number; endMax?: number }
  defaultInterval?: Partial<AxisRange>
  scrollMargins: AxisRange = { start: 1, end: 1 }
  isInteractive = true
  /** Whether or not it is paused. */
  isScrolling = false
  /** Told by the chart. */
  lengthPx = 0

  #interval: AxisRange = { start: 0, end: 1 }
  #isStopped = false
  #fitTarget: FitTarget = 'default'
  /** Of all data since the last `fit`. */
  #widestExtent?: AxisRange
  #liveWindow?: (now: number) => AxisRange

  get interval(): AxisRange {
    return this.#interval
  }

  /** The interval as it is drawn: wide enough to hold ticks, also where it is a single value. */
  get drawnInterval(): AxisRange {
    const { start, end } = this.#interval
    const middle = start / 2 + end / 2
    const smallest = Math.max(1e-9, Math.abs(middle) * 1e-12)
    if (Math.abs(end - start) >= smallest) return this.#interval
    const span = start === end ? Math.max(smallest, this.look.ticks.emptySpan ?? 2) : smallest
    const half = (end < start ? -span : span) / 2
    return { start: middle - half, end: middle + half }
  }

  /** "Amplitude (dB)", in its two parts. */
  get titleParts(): string[] {
    const { title, unit } = this.look
    return [title, unit && `(${unit})`].filter(Boolean)
  }

  get isStopped(): boolean {
    return this.#isStopped
  }

  get fitTarget(): FitTarget {
    return this.#fitTarget
  }

  get isLive(): boolean {
    return this.#liveWindow !== undefined
  }

  restyle(look: Partial<AxisLook>): void {
    this.look = { ...this.look, ...look }
    this.emit('invalidate')
  }

  /** An interval that is not finite is passed over. */
  setInterval(interval: AxisRange): void {
    if (this.#show(interval)) this.#isStopped = true
  }

  /** Back to the default interval, or to the data where there is none or where that is asked for. */
  fit(target: FitTarget = 'default'): void {
    if (this.isScrolling) return
    // An axis that the user can't move, one of categories, has no other view than its default.
    this.#fitTarget = this.isInteractive ? target : 'default'
    this.#widestExtent = undefined
    this.#isStopped = false
    this.emit('invalidate')
  }

  /** Without a window the scrolling ends at the present moment. */
  setLiveWindow(liveWindow: ((now: number) => AxisRange) | undefined): void {
    // A hidden chart has not moved since it was last seen, and must stop at the same time as the others.
    if (!liveWindow) this.advance(Date.now())
    this.#liveWindow = liveWindow
    this.#isStopped = true
    if (liveWindow) this.#show(liveWindow(Date.now()))
    this.emit('invalidate')
  }

  /** Moves a live window on in whole pixels: between two of them there is nothing to draw, and lines do not shimmer. */
  advance(now: number): void {
    if (!this.#liveWindow) return
    const { start, end } = this.#liveWindow(now)
    const span = Math.round(end - start)
    const pixel = Math.abs(span) / this.lengthPx
    const snappedEnd = pixel > 0 && pixel < Infinity ? Math.floor(end / pixel) * pixel : Math.floor(end / 1000) * 1000
    this.#show({ start: snappedEnd - span, end: snappedEnd })
  }

  /** Before each drawing. The extent of the data is only asked for when it is needed. */
  follow(findExtent: () => AxisRange | undefined): void {
    if (this.#isStopped) return
    if (this.defaultInterval && this.#fitTarget === 'data') return this.#widenTo(findExtent())
    const { start, end } = this.defaultInterval ?? {}
    if (start !== undefined && end !== undefined) return void this.#show({ start, end })
    const extent = findExtent()
    const fitted = extent ? this.#withMargins(extent) : this.#interval
    this.#show({ start: start ?? fitted.start, end: end ?? fitted.end })
  }

  /** 0 at the start of the axis, 1 at its end. */
  fractionOf(value: number): number {
    const { start, end } = this.drawnInterval
    return (value - start) / (end - start)
  }

  valueAt(fraction: number): number {
    const { start, end } = this.drawnInterval
    return start + (end - start) * fraction
  }

  formatValue(value: number): string {
    return this.look.ticks.format(value, Math.abs(this.#interval.end - this.#interval.start))
  }

  /** An axis that is meant to stand still must not jump with every sample, nor the charts that share its range. */
  #widenTo(extent: AxisRange | undefined): void {
    if (!extent) return
    const { start, end } = this.#widestExtent ?? extent
    this.#widestExtent = { start: Math.min(start, extent.start), end: Math.max(end, extent.end) }
    this.#show(this.#withMargins(this.#widestExtent))
  }

  #withMargins({ start: low, end: high }: AxisRange): AxisRange {
    const pixel = this.lengthPx > 0 ? (high - low) / this.lengthPx : 0
    const { start, end } = this.scrollMargins
    return this.#interval.start > this.#interval.end
      ? { start: high + start * pixel, end: low - end * pixel }
      : { start: low - start * pixel, end: high + end * pixel }
  }

  #show(interval: AxisRange): boolean {
    if (!Number.isFinite(interval.end - interval.start)) return false
    const start = clampToIntervalRestrictions(this, interval.start)
    const end = clampToIntervalRestrictions(this, interval.end)
    if (start === this.#interval.start && end === this.#interval.end) return true
    this.#interval = { start, end }
    this.emit('invalidate')
    this.emit('intervalchange')
    return true
  }
}

export function clampToIntervalRestrictions({ restrictions }: ChartAxis, value: number): number {
  if (restrictions?.startMin !== undefined && value < restrictions.startMin) return restrictions.startMin
  if (restrictions?.endMax !== undefined && value > restrictions.endMax) return restrictions.endMax
  return value
}

export function isSameRange(a: AxisRange | undefined, b: AxisRange | undefined): boolean {
  return a?.start === b?.start && a?.end === b?.end
}

/** The lower end first. */
export function ordered({ start, end }: AxisRange): AxisRange {
  return start <= end ? { start, end } : { start: end, end: start }
}
