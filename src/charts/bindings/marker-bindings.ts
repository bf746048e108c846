import { watch, type Ref } from 'vue'
import type { AxisRange, Disposer } from '../chart-types'
import { disposeAll } from '../data/events'
import { clampToIntervalRestrictions, isSameRange, ordered, type ChartAxis } from '../plot/axis'
import type { Chart } from '../plot/chart'
import { addElement, bindDragging, listen } from '../plot/gestures'

type LineValue = Ref<number | null | undefined>
const nothingBound: Disposer = () => {}

/** A line across the chart that the user can drag. `null` hides it. */
export function bindConstantLine(chart: Chart, side: 'x' | 'y', value: LineValue, isDark: boolean): Disposer {
  if (value.value === undefined) return nothingBound
  const axis = chart[side]
  return addLine(chart, side, isDark, {
    getValue: () => value.value ?? NaN,
    moveTo: target => (value.value = clampToIntervalRestrictions(axis, target)),
  })
}

/** A line that stays `offset` from the end of a scrolling window, and tells in `value` where that is. */
export function bindScrollingConstantLine(
  chart: Chart,
  offset: Ref<number | undefined>,
  value: LineValue,
  isDark: boolean,
): Disposer {
  if (offset.value === undefined) return nothingBound
  const getValue = () => chart.x.interval.end + (offset.value ?? NaN)
  const tell = () => {
    if (Number.isFinite(getValue())) value.value = getValue()
  }
  return disposeAll(
    addLine(chart, 'x', isDark, { getValue, moveTo: target => (offset.value = target - chart.x.interval.end) }),
    chart.x.on('intervalchange', tell),
    watch(offset, tell),
  )
}

/** A stretch of the x axis that the user can move, and resize by its edges. */
export function bindBand(chart: Chart, band: Ref<AxisRange | undefined>, isDark = false): Disposer {
  if (band.value === undefined) return nothingBound
  const axis = chart.x
  const current = () => band.value ?? { start: NaN, end: NaN }
  const body = addElement(chart.over, `tv-plot__band ${markerClass(isDark)}`)

  function write(wanted: AxisRange) {
    const corrected = correctBand(axis, wanted)
    if (!isSameRange(corrected, band.value)) band.value = corrected
  }

  const edges = (['start', 'end'] as const).map(edge =>
    addLine(chart, 'x', isDark, {
      getValue: () => current()[edge],
      moveTo: target => write({ ...current(), [edge]: target }),
    }),
  )
  return disposeAll(
    ...edges,
    bindDragging(body, chart.over, from => {
      const { start, end } = current()
      return {
        move(to) {
          const shift = chart.toAxisPoint(to).x - chart.toAxisPoint(from).x
          write({ start: start + shift, end: end + shift })
        },
      }
    }),
    watch(
      [chart.drawCount, () => current().start, () => current().end],
      ([, from, to]) => {
        const { start, end } = ordered({ start: inside(axis.fractionOf(from)), end: inside(axis.fractionOf(to)) })
        body.hidden = !(end > start)
        Object.assign(body.style, { left: `${start * 100}%`, width: `${(end - start) * 100}%` })
      },
      { immediate: true },
    ),
  )
}

function correctBand(axis: ChartAxis, { start, end }: AxisRange): AxisRange {
  return {
    start: clampToIntervalRestrictions(axis, start),
    end: clampToIntervalRestrictions(axis, Math.max(start, end)),
  }
}

interface Line {
  /** Reactive. */
  getValue(): number
  moveTo(value: number): void
}

const keySteps: Record<string, number> = { ArrowLeft: -0.01, ArrowDown: -0.01, ArrowRight: 0.01, ArrowUp: 0.01 }

/** The line has no position of its own: it stands wherever its value is, so a value that is refused moves it back. */
function addLine(chart: Chart, side: 'x' | 'y', isDark: boolean, { getValue, moveTo }: Line): Disposer {
  const axis = chart[side]
  const element = addElement(chart.over, `tv-plot__line tv-plot__line--${side} ${markerClass(isDark)}`)
  element.tabIndex = 0
  element.role = 'slider'
  element.ariaOrientation = side === 'x' ? 'horizontal' : 'vertical'
  element.ariaLabel = axis.titleParts.join(' ').trim() || side.toUpperCase()
  // Outside the plot a line could not be taken hold of again.
  const moveToFraction = (fraction: number) => moveTo(axis.valueAt(inside(fraction)))
  // Only with the focus: writing a time out is too dear for each step of a scrolling line.
  const describe = () => (element.ariaValueText = axis.formatValue(getValue()))

  return disposeAll(
    bindDragging(element, chart.over, () => ({
      move: to => moveToFraction(axis.fractionOf(chart.toAxisPoint(to)[side])),
    })),
    listen(element, 'focus', describe),
    listen(element, 'keydown', event => {
      if (!(event.key in keySteps)) return
      event.preventDefault()
      moveToFraction(axis.fractionOf(getValue()) + keySteps[event.key])
    }),
    watch(
      [chart.drawCount, getValue],
      ([, value]) => {
        const fraction = axis.fractionOf(value)
        element.hidden = !(fraction > -0.002 && fraction < 1.002)
        element.style[side === 'x' ? 'left' : 'bottom'] = `${Math.round(inside(fraction) * axis.lengthPx)}px`
        element.ariaValueNow = String(value)
        if (document.activeElement === element) describe()
      },
      { immediate: true },
    ),
  )
}

function markerClass(isDark: boolean) {
  return isDark ? 'tv-plot__marker tv-plot__marker--dark' : 'tv-plot__marker'
}

function inside(fraction: number) {
  return Math.max(0, Math.min(1, fraction))
}
