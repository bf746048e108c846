import { hostRemote, windowBridge } from '@/host/bridge/host-bridge'
import type { Bounds } from '@/host/window/application-window'

/**
 * Gives a window without a system frame back what the frame did: the pages mark their header with the style
 * `app-region: drag` (and exceptions in it with `no-drag`) to move the window by it; a double click there maximises;
 * the outermost pixels of the page resize the window.
 */
export function installWindowFrame(): void {
  addEventListener('pointermove', showEdge, true)
  addEventListener('pointerdown', startGesture, true)
  addEventListener('dblclick', event => {
    if (event.button === 0 && !findEdge(event) && isInDragArea(event)) windowBridge.toggle()
  })
}

const edgePixels = 5
const cornerPixels = 12
const minimumSize = { width: 640, height: 480 }

/** The sides that a pointer position would move, as in the name of the pointer shape: "n", "se" ... or "". */
function findEdge({ clientX, clientY }: MouseEvent): string {
  const isFilling = innerWidth >= screen.availWidth && innerHeight >= screen.availHeight
  if (isFilling || document.fullscreenElement) return ''
  const distances = { n: clientY, s: innerHeight - 1 - clientY, w: clientX, e: innerWidth - 1 - clientX }
  const isNear = Object.values(distances).some(distance => distance < edgePixels)
  if (!isNear) return ''
  return Object.entries(distances)
    .filter(([, distance]) => distance < cornerPixels)
    .map(([side]) => side)
    .join('')
}

const interactive = 'a, button, input, select, textarea, label, [role=button], [role=tab], [contenteditable]'

function isInDragArea({ clientX, clientY }: MouseEvent): boolean {
  // The event's own target may be the element that captured the pointer.
  const element = document.elementFromPoint(clientX, clientY)
  // What lies in a button inherits the header's style: the button has to be asked first.
  if (!element || element.closest(interactive)) return false
  return getComputedStyle(element).getPropertyValue('app-region') === 'drag'
}

let isGesturing = false
let pointerStyle: HTMLStyleElement | undefined

function showEdge(event: PointerEvent): void {
  if (isGesturing || event.buttons !== 0) return
  const edge = findEdge(event)
  if (!edge) {
    pointerStyle?.remove()
    pointerStyle = undefined
    return
  }
  pointerStyle ??= document.head.appendChild(document.createElement('style'))
  pointerStyle.textContent = `* { cursor: ${edge}-resize !important }`
}

async function startGesture(event: PointerEvent): Promise<void> {
  if (event.button !== 0 || !event.isPrimary || isGesturing) return
  const edge = findEdge(event)
  if (!edge && !isInDragArea(event)) return
  // Neither a selection nor a click on what lies under the edge.
  event.preventDefault()
  if (edge) event.stopPropagation()
  isGesturing = true
  document.documentElement.setPointerCapture(event.pointerId)

  const { screenX: startX, screenY: startY } = event
  let latest = event
  let isEnded = false
  let hasMoved = false
  let wake = () => {}
  const follow = (next: PointerEvent) => {
    latest = next
    isEnded ||= next.type !== 'pointermove'
    wake()
  }
  const eventNames = ['pointermove', 'pointerup', 'pointercancel', 'lostpointercapture'] as const
  eventNames.forEach(name => addEventListener(name, follow, true))
  try {
    const start = (await hostRemote.call('getWindowBounds')) as Bounds | undefined
    let done = event
    // One request at a time, always for the latest position: a slow window manager is never behind by a queue.
    while (start && (!isEnded || done !== latest)) {
      if (done === latest) await new Promise<void>(resolve => (wake = resolve))
      done = latest
      const isEnd = done.type !== 'pointermove' && done.type !== 'pointerup'
      if (isEnd) break
      const [x, y] = [done.screenX - startX, done.screenY - startY]
      hasMoved ||= x !== 0 || y !== 0
      if (!hasMoved) continue
      const { left, top, width, height } = moveBounds(start, edge, x, y)
      await hostRemote.call('setWindowBounds', left, top, width, height)
    }
  } catch (error) {
    console.warn('The window does not move:', error)
  } finally {
    eventNames.forEach(name => removeEventListener(name, follow, true))
    isGesturing = false
  }
}

function moveBounds({ left, top, width, height }: Bounds, edge: string, x: number, y: number): Bounds {
  if (!edge) return { left: left + x, top: top + y, width, height }
  const newWidth = Math.max(minimumSize.width, width + (edge.includes('e') ? x : edge.includes('w') ? -x : 0))
  const newHeight = Math.max(minimumSize.height, height + (edge.includes('s') ? y : edge.includes('n') ? -y : 0))
  return {
    left: edge.includes('w') ? left + width - newWidth : left,
    top: edge.includes('n') ? top + height - newHeight : top,
    width: newWidth,
    height: newHeight,
  }
}
