import { createQueue } from '@/base/timing'
import type { Browser } from '@/host/window/browser'
import type { BrowserRecord } from '@/host/window/browser-pipe'
import { answerFileInputs } from '@/host/window/file-inputs'

export interface Bounds {
  left: number
  top: number
  width: number
  height: number
}

export interface ApplicationWindow {
  /** Carries out one of the pages' window actions; unknown ones are ignored. */
  act(action: string): Promise<void>
  getBounds(): Promise<Bounds | undefined>
  setBounds(bounds: Partial<Bounds>): Promise<void>
  /** Brings the window up, also when it is minimised. */
  show(): Promise<void>
  /** Whether the host's dialog answers file inputs, as it does at first, or the browser shows its own pickers. */
  answerFileInputs(isOn: boolean): Promise<void>
}

interface WindowOptions {
  browser: Browser
  /** The empty page that the window starts with, and the start page that follows it. */
  blankAddress: string
  startAddress: string
  isHeadless: boolean
  /** Runs before any script of each page that the window loads. Called when the window is there. */
  getScript(): Promise<string>
  /** Gets the address of a page that tried to open a window of its own. */
  openOutside(address: string): void
}

type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'
type TargetInfo = { targetId: string; type: string; url: string }

const pageSize = { width: 1200, height: 800 }
/** Room for a title bar of the system; not every system tells its height. */
const largestFrame = 40

/** Takes over the window that the browser opened, and gives it the bridge and the start page. */
export async function openApplicationWindow(options: WindowOptions): Promise<ApplicationWindow> {
  const { pipe } = options.browser
  const targetId = await findPage(options)
  const { sessionId } = await pipe.call<{ sessionId: string }>('Target.attachToTarget', { targetId, flatten: true })
  const callPage = <Result = BrowserRecord>(method: string, params?: BrowserRecord) =>
    pipe.call<Result>(method, params, sessionId)

  const getWindow = () =>
    pipe.call<{ windowId: number; bounds: Bounds & { windowState: WindowState } }>('Browser.getWindowForTarget', {
      targetId,
    })
  const isInState = async (state: WindowState) => (await getWindow()).bounds.windowState === state
  const setWindow = async (bounds: Partial<Bounds> | { windowState: WindowState }) => {
    const { windowId } = await getWindow()
    await pipe.call('Browser.setWindowBounds', { windowId, bounds })
  }

  let isLoading = true
  pipe.on('Page.frameStartedLoading', ({ frameId }) => (isLoading ||= frameId === targetId))
  pipe.on('Page.frameStoppedLoading', ({ frameId }) => (isLoading &&= frameId !== targetId))
  pipe.on('Inspector.targetCrashed', () => {
    console.error('The page has crashed and is loaded again')
    void callPage('Page.reload').catch(reportFailure)
  })

  // The browser itself may live on without a window: headless, or for the sake of its own background services.
  pipe.on('Target.targetDestroyed', params => {
    if (params.targetId === targetId) pipe.call('Browser.close').catch(() => {})
  })

  await callPage('Page.enable')
  await waitForBlankPage()
  await callPage('Inspector.enable')
  // Without this a minimised window draws no frames.
  await callPage('Emulation.setFocusEmulationEnabled', { enabled: true })
  await callPage('Page.addScriptToEvaluateOnNewDocument', { source: await options.getScript() })
  await fitPageArea()
  const loaded = new Promise<void>(resolve => {
    // The empty page's own end of loading may come late.
    let isStartPage = false
    pipe.on(
      'Page.frameNavigated',
      ({ frame }) => (isStartPage ||= (frame as { url: string }).url === options.startAddress),
    )
    pipe.on('Page.loadEventFired', () => isStartPage && resolve())
  })
  const { errorText } = await callPage<{ errorText?: string }>('Page.navigate', { url: options.startAddress })
  if (errorText) throw new Error(`The start page can't be loaded: ${errorText}`)
  await loaded
  // "Back" would lead to the empty page.
  await callPage('Page.resetNavigationHistory')
  const bridge = await callPage<{ result: { value: boolean } }>('Runtime.evaluate', {
    expression: "'runtimeBridge' in window",
  })
  if (!bridge.result.value) throw new Error('The start page came up without its bridge to the host')
  await watchOtherPages(options, targetId)
  await stayOnOwnPages()
  const turnFileInputs = await answerFileInputs(pipe, sessionId)

  /** Any other document, even a missing one of our own, would take the window, and with it every open connection to an instrument. */
  async function stayOnOwnPages() {
    const start = new URL(options.startAddress)
    pipe.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
      const { url } = request as { url: string }
      const { origin, pathname } = new URL(url)
      const isLeaving = frameId === targetId && (origin !== start.origin || pathname !== start.pathname)
      if (isLeaving && origin !== start.origin) options.openOutside(url)
      const answer = isLeaving ? callPage('Fetch.failRequest', { requestId, errorReason: 'Aborted' }) : undefined
      void (answer ?? callPage('Fetch.continueRequest', { requestId })).catch(reportFailure)
    })
    await callPage('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] })
  }

  /** What is set up before the first page is in place would be lost with the page before it. */
  async function waitForBlankPage() {
    const expression = `location.href === '${options.blankAddress}' && document.readyState === 'complete'`
    for (;;) {
      const { result } = await callPage<{ result: { value: boolean } }>('Runtime.evaluate', { expression })
      if (result.value) return
      await new Promise(resolve => setTimeout(resolve, 20))
    }
  }

  /** The window's size counts its frame (also an imagined one in headless mode); the page area is what matters. */
  async function fitPageArea() {
    const { result } = await callPage<{ result: { value: number[] } }>('Runtime.evaluate', {
      expression: '[innerWidth, innerHeight, screen.availWidth, screen.availHeight]',
      returnByValue: true,
    })
    const [innerWidth, innerHeight, availableWidth, availableHeight] = result.value
    const { width, height } = pageSize
    const isSmallScreen = availableWidth < width + largestFrame || availableHeight < height + largestFrame
    // The imagined screen without a display doesn't count.
    if (isSmallScreen && !options.isHeadless) return setWindow({ windowState: 'maximized' })
    if (innerWidth === width && innerHeight === height) return
    if (!(await isInState('normal'))) await setWindow({ windowState: 'normal' })
    const { bounds } = await getWindow()
    await setWindow({ width: bounds.width + width - innerWidth, height: bounds.height + height - innerHeight })
  }

  const changeState = async (wanted: WindowState) => {
    const { windowState } = (await getWindow()).bounds
    if (windowState === wanted) return
    // The browser leaves the full screen and the minimised state only by way of the normal one.
    if (wanted !== 'normal' && (windowState === 'fullscreen' || windowState === 'minimized')) {
      await setWindow({ windowState: 'normal' })
    }
    await setWindow({ windowState: wanted })
  }

  const actions: Record<string, () => Promise<unknown>> = {
    minimize: () => changeState('minimized'),
    maximize: () => changeState('maximized'),
    fullscreen: async () => changeState((await isInState('fullscreen')) ? 'normal' : 'fullscreen'),
    toggle: async () => changeState((await isInState('maximized')) ? 'normal' : 'maximized'),
    close: () => callPage('Page.close'),
    reload: async () => {
      console.log('Reload of the window, loading:', isLoading)
      await callPage('Page.stopLoading')
      await callPage('Page.reload')
    },
  }

  /** One action at a time: each looks at the state that the one before has left. */
  const takeTurn = createQueue()
  return {
    act(action) {
      if (!Object.hasOwn(actions, action)) return Promise.resolve()
      return takeTurn(actions[action]).then(() => {}, reportFailure)
    },
    async getBounds() {
      const { bounds } = await getWindow()
      return bounds.windowState === 'normal' ? bounds : undefined
    },
    setBounds: setWindow,
    async show() {
      if (await isInState('minimized')) await setWindow({ windowState: 'normal' })
      await callPage('Page.bringToFront')
    },
    answerFileInputs: turnFileInputs,
  }
}

/** The window allows not every action in every state; the page gets no answer either way. */
const reportFailure = (error: Error) => console.log('Window:', error.message)

function findPage({ browser, blankAddress }: WindowOptions): Promise<string> {
  return new Promise((resolve, reject) => {
    const look = (params: BrowserRecord) => {
      const { targetId, type, url } = params.targetInfo as TargetInfo
      if (type === 'page' && url === blankAddress) resolve(targetId)
    }
    browser.pipe.on('Target.targetCreated', look)
    browser.pipe.on('Target.targetInfoChanged', look)
    browser.pipe.call('Target.setDiscoverTargets', { discover: true }).catch(reject)
  })
}

/** The application has one window without developer tools; what opens beside it is closed. */
async function watchOtherPages({ browser: { pipe }, openOutside }: WindowOptions, ownTargetId: string) {
  const closed = new Set<string>()
  const look = ({ targetId, type, url }: TargetInfo) => {
    if (targetId === ownTargetId || closed.has(targetId)) return
    const isDeveloperTools = url.startsWith('devtools://')
    // A new page has no address at first.
    if (!isDeveloperTools && (type !== 'page' || url === '' || url === 'about:blank')) return
    closed.add(targetId)
    if (!isDeveloperTools) openOutside(url)
    pipe.call('Target.closeTarget', { targetId }).catch(reportFailure)
  }
  pipe.on('Target.targetCreated', params => look(params.targetInfo as TargetInfo))
  pipe.on('Target.targetInfoChanged', params => look(params.targetInfo as TargetInfo))
  const { targetInfos } = await pipe.call<{ targetInfos: TargetInfo[] }>('Target.getTargets')
  targetInfos.forEach(look)
}
