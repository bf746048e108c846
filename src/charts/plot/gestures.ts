import type { Disposer } from '../chart-types'
import { disposeAll } from '../data/events'
import { clampToIntervalRestrictions, ordered, type ChartAxis } from './axis'
import type { Chart, PlotPosition } from './chart'

/** A shorter drag is a click with an unsteady hand. */
export const shortestDragPx = 6

/**
 * Dragging zooms to a rectangle, with another button or Shift it pans; the wheel zooms, over an axis only that one, but
 * where the page can scroll it needs Ctrl for that; a double click goes back. Rectangle and wheel leave y alone unless
 * `zoomsY`.
 */
export function bindGestures(chart: Chart, root: HTMLElement, zoomsY: boolean): Disposer {
  const { x, y, over } = chart
  const rectangle = addElement(over, 'tv-plot__selection')
  rectangle.hidden = true
  const fractions = ({ left, top }: PlotPosition) => ({
    x: left / chart.layout.value.width,
    y: 1 - top / chart.layout.value.height,
  })

  function onWheel(event: WheelEvent) {
    if (!event.ctrlKey && canScroll(root, event)) return
    event.preventDefault()
    const at = fractions(positionIn(over, event))
    const factor = 1.2 ** Math.max(-2, Math.min(2, event.deltaY / 100))
    if (at.x >= 0) zoom(x, at.x * (1 - factor), at.x + (1 - at.x) * factor)
    if (at.x < 0 || (zoomsY && at.y >= 0)) zoom(y, at.y * (1 - factor), at.y + (1 - at.y) * factor)
  }

  function startPanning(from: PlotPosition): Drag {
    let last = fractions(from)
    return {
      move(to) {
        const next = fractions(to)
        // The clock holds the end of a live window.
        if (!x.isLive) pan(x, last.x - next.x)
        pan(y, last.y - next.y)
        last = next
      },
    }
  }

  function startSelecting(from: PlotPosition): Drag {
    const select = (to: PlotPosition) => {
      const [a, b] = [fractions(from), fractions(to)]
      const span = (start: number, end: number) => ordered({ start, end: Math.max(0, Math.min(1, end)) })
      return {
        across: Math.abs(to.left - from.left) >= shortestDragPx ? span(a.x, b.x) : undefined,
        up: zoomsY && Math.abs(to.top - from.top) >= shortestDragPx ? span(a.y, b.y) : undefined,
      }
    }
    return {
      move(to) {
        const { across, up } = select(to)
        const sides = [1 - (up?.end ?? 1), 1 - (across?.end ?? 1), up?.start ?? 0, across?.start ?? 0]
        rectangle.style.inset = sides.map(side => `${side * 100}%`).join(' ')
        rectangle.hidden = !across && !up
      },
      end(to) {
        rectangle.hidden = true
        if (!to) return
        const { across, up } = select(to)
        if (across) zoom(x, across.start, across.end)
        if (up) zoom(y, up.start, up.end)
      },
    }
  }

  return disposeAll(
    listen(root, 'wheel', onWheel, { passive: false }),
    listen(over, 'contextmenu', event => event.preventDefault()),
    listen(over, 'dblclick', () => [x, y].forEach(axis => axis.fit())),
    bindDragging(over, over, (from, event) =>
      event.button === 0 && !event.shiftKey ? startSelecting(from) : startPanning(from),
    ),
  )
}

/** Whether anything around the element is longer than its frame, in the direction in which the wheel turns. */
function canScroll(element: HTMLElement, { deltaX, deltaY }: WheelEvent): boolean {
  const isFree = (overflow: string) => overflow === 'auto' || overflow === 'scroll'
  for (let frame = element.parentElement; frame; frame = frame.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(frame)
    if (deltaY !== 0 && frame.scrollHeight > frame.clientHeight && isFree(overflowY)) return true
    if (deltaX !== 0 && frame.scrollWidth > frame.clientWidth && isFree(overflowX)) return true
  }
  return false
}

function zoom(axis: ChartAxis, from: number, to: number) {
  if (axis.isInteractive) axis.setInterval({ start: axis.valueAt(from), end: axis.valueAt(to) })
}

/** At a limit the interval stops instead of shrinking. */
function pan(axis: ChartAxis, fraction: number) {
  if (!axis.isInteractive || fraction === 0) return
  const { start, end } = axis.interval
  const wanted = (end - start) * fraction
  const [first, second] = [start, end].map(value => clampToIntervalRestrictions(axis, value + wanted) - value)
  const shift = Math.abs(first) < Math.abs(second) ? first : second
  axis.setInterval({ start: start + shift, end: end + shift })
}

interface Drag {
  move(to: PlotPosition): void
  /** Without a position the drag was broken off. */
  end?(to?: PlotPosition): void
}

/** Drags that begin on the element itself, in the coordinates of `plot`. They go on outside the window. */
export function bindDragging(
  element: HTMLElement,
  plot: HTMLElement,
  start: (from: PlotPosition, event: PointerEvent) => Drag,
): Disposer {
  let drag: Drag | undefined
  const end = (to?: PlotPosition) => {
    drag?.end?.(to)
    drag = undefined
  }
  return disposeAll(
    listen(element, 'pointerdown', event => {
      if (event.target !== element) return
      element.setPointerCapture(event.pointerId)
      drag = start(positionIn(plot, event), event)
    }),
    listen(element, 'pointermove', event => drag?.move(positionIn(plot, event))),
    listen(element, 'pointerup', event => end(positionIn(plot, event))),
    listen(element, 'pointercancel', () => end()),
  )
}

export function positionIn(element: HTMLElement, { clientX, clientY }: MouseEvent): PlotPosition {
  const { left, top } = element.getBoundingClientRect()
  return { left: clientX - left, top: clientY - top }
}

export function addElement(parent: HTMLElement, className: string): HTMLElement {
  return parent.appendChild(Object.assign(document.createElement('div'), { className }))
}

export function listen<Name extends keyof DocumentEventMap>(
  target: EventTarget,
  name: Name,
  listener: (event: DocumentEventMap[Name]) => unknown,
  options?: AddEventListenerOptions,
): Disposer {
  target.addEventListener(name, listener as EventListener, options)
  return () => target.removeEventListener(name, listener as EventListener)
}
