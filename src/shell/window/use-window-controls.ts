import type { BridgeApi } from '@/host/protocol'

type WindowBridge = BridgeApi['windowBridge']
type WindowAction = 'minimize' | 'maximize' | 'close' | 'toggle' | 'fullscreen'

let hasWarned = false

/** What the application's own window buttons do. Each gives what the host answers at once, not how it went. */
export function useWindowControls(): Record<WindowAction, () => boolean> {
  const run = (action: WindowAction) => () => {
    const result: unknown = findBridge()[action]()
    return typeof result === 'boolean' ? result : true
  }
  return {
    minimize: run('minimize'),
    maximize: run('maximize'),
    close: run('close'),
    toggle: run('toggle'),
    fullscreen: run('fullscreen'),
  }
}

function findBridge(): WindowBridge {
  const { desktopBridge } = window as { desktopBridge?: { window?: WindowBridge } }
  if (desktopBridge?.window) return desktopBridge.window
  if (!window.windowBridge) throw new Error('The global windowBridge is not set up')
  if (!hasWarned) {
    console.warn('windowBridge is deprecated and retained for compatibility; use desktopBridge.window instead')
  }
  hasWarned = true
  return window.windowBridge
}

type WindowButtons = 'macOs' | 'desktop'

/** Which buttons the headers draw; none in a browser and where the system draws a title bar of its own. */
export function chooseWindowButtons(isDesktop: boolean, isMacOs: boolean): WindowButtons | undefined {
  if (!isDesktop || window.runtimeBridge?.hasSystemFrame) return undefined
  return isMacOs ? 'macOs' : 'desktop'
}
