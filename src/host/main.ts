import { randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { BridgeBoot } from '@/host/bridge/boot'
import { createHostServiceFactory } from '@/host/host-service'
import { findBrowser } from '@/host/installed-programs.mjs'
import { takeLock, type Lock } from '@/host/lock'
import { developmentPages, readBuiltPages } from '@/host/pages'
import { loopback, startServer, type HostServer } from '@/host/server'
import { serviceFactories } from '@/host/services'
import { openUrl } from '@/host/services/system'
import { hasDisplay, hostSettings } from '@/host/settings'
import { preventSuspension } from '@/host/suspension'
import { openApplicationWindow, type ApplicationWindow } from '@/host/window/application-window'
import { startBrowser, type Browser } from '@/host/window/browser'
import { findProfile } from '@/host/window/profile'
import { removeSystemFrame } from '@/host/window/system-frame'

const windowOrigin = 'http://app.localhost'
/** Stays the same when it is free, for a browser keeps stored settings by address. */
const plainBrowserPort = 26114

const closeTimeoutMs = 5000
/** Longer than all but the slowest machines need for the window. */
const patienceMs = 20_000

const programFolder = fileURLToPath(new URL('.', import.meta.url))
const token = randomBytes(32).toString('hex')

let server: HostServer | undefined
let lock: Lock | undefined
let browser: Browser | undefined
let window: ApplicationWindow | undefined

async function main(): Promise<void> {
  const { isHeadless, pagesAddress, profile } = hostSettings
  const isPlainBrowser = !isHeadless && !hasDisplay()
  const pages = pagesAddress ? developmentPages(pagesAddress) : await readBuiltPages(join(programFolder, '../pages'))
  const services = { ...serviceFactories, host: createHostServiceFactory(() => window) }
  const onShow = () => {
    window?.show().catch(error => console.log('The window could not be shown:', error.message))
    return isPlainBrowser ? getInvitation() : 'Its window has been brought up.'
  }
  const common = { pages, services, token, onShow }

  if (isPlainBrowser) {
    const boot = { hasSystemFrame: true, isPlainBrowser, versions: getVersions('in your browser') }
    const inlineScript = await buildBridgeScript('location.origin', boot)
    const start = (port: number) =>
      startServer({ ...common, port, inlineScript, getOrigin: chosen => `http://${loopback}:${chosen}` })
    server = await start(plainBrowserPort).catch(() => start(0))
  } else {
    server = await startServer({ ...common, port: 0, getOrigin: () => windowOrigin })
  }

  const hostName = isPlainBrowser ? `${loopback}:${server.port}` : new URL(windowOrigin).host
  const taken = await takeLock(profile, { processId: process.pid, port: server.port, hostName, token })
  if (typeof taken === 'string') {
    console.log(`Quorvane runs already. ${taken}`)
    return end(0)
  }
  lock = taken
  preventSuspension()

  if (isPlainBrowser) {
    console.log(`There is no display to open a window on. ${getInvitation()}`)
    console.log('and leave this program running. End it with Ctrl+C.')
    console.log('Not for a machine where other people have accounts: they could get at your files through that page.')
    return
  }
  await openWindow(server.port)
}

const getInvitation = () =>
  `To use it in a browser on this machine, open\n\n    http://${loopback}:${server?.port}/?access=${token}\n`

async function openWindow(port: number): Promise<void> {
  const { isOwnProfile, isHeadless, debugPort } = hostSettings
  const program = findBrowser()
  if (!program) throw new Error('Chromium was not found: install it, or name its program in QUORVANE_BROWSER')
  const profile = isOwnProfile ? hostSettings.profile : findProfile(program, hostSettings.profile)
  const blankAddress = `${windowOrigin}/blank`
  const started = await startBrowser({ program, profile, address: blankAddress, port, isHeadless, debugPort })
  browser = started
  const endedEarly = started.ended.then(({ isOrderly, description }) => {
    throw new Error(`${program} ${description}${isOrderly && process.platform === 'win32' ? restartAdvice : ''}`)
  })
  const opening = openApplicationWindow({
    browser: started,
    blankAddress,
    startAddress: `${windowOrigin}/`,
    isHeadless,
    openOutside: address => void openUrl(address),
    async getScript() {
      const hasSystemFrame = !isHeadless && !(await removeSystemFrame(started.process.pid ?? 0))
      const { product } = await started.pipe.call<{ product: string }>('Browser.getVersion')
      const boot = { hasSystemFrame, isPlainBrowser: false, versions: getVersions(product.replace(/^.*\//, '')) }
      return buildBridgeScript(`'${windowOrigin}'`, boot)
    },
  })
  const timer = setTimeout(() => console.log(waitingAdvice), patienceMs)
  window = await Promise.race([opening, endedEarly]).finally(() => clearTimeout(timer))
  console.log('Quorvane is open.')
  // Closing the window ends the browser, and the browser's end is the application's.
  void started.ended.then(({ isOrderly }) => (isOrderly ? end(0) : endedEarly.catch(fail)))
}

const restartAdvice =
  'It started itself anew, out of reach. Start Quorvane from an ordinary Command Prompt, not "as administrator".'
const waitingAdvice = `Quorvane is not open yet. On a slow machine this may take longer.
If it stays so, your company's rules for the browser may forbid it: end this program
with Ctrl+C, and name the program of another Chrome, Chromium or Edge in QUORVANE_BROWSER.`
const rulesAdvice = `Your company's rules for this browser seem to forbid it: name the program of another
Chrome, Chromium or Edge in QUORVANE_BROWSER.`

const getVersions = (engine: string) => ({ shell: __APP_VERSION__, runtime: process.versions.node, engine })

/** Frames and foreign pages run the script too, and get nothing from it. */
async function buildBridgeScript(origin: string, boot: Omit<BridgeBoot, 'token'>): Promise<string> {
  const script = await readFile(join(programFolder, 'bridge.js'), 'utf8')
  const condition = `window === window.top && location.origin === ${origin}`
  return `if (${condition}) (bridgeBoot => {\n${script}\n})(${JSON.stringify({ ...boot, token })})`
}

let isEnding = false

async function end(code: number): Promise<void> {
  if (isEnding) return
  isEnding = true
  if (browser) await closeBrowser(browser)
  await server?.close()
  await lock?.release()
  process.exit(code)
}

/** Asks first: a killed browser loses what pages stored a moment ago. */
async function closeBrowser({ pipe, process, ended }: Browser): Promise<void> {
  pipe.call('Browser.close').catch(() => {})
  const timer = setTimeout(() => process.kill('SIGKILL'), closeTimeoutMs)
  await ended
  clearTimeout(timer)
}

function fail(error: Error): void {
  if (isEnding) return
  console.error(`Quorvane can't run: ${error.message}`)
  if (error.message === 'Not allowed') console.error(rulesAdvice)
  void end(1)
}

process.on('SIGINT', () => void end(0))
process.on('SIGTERM', () => void end(0))
process.on('SIGHUP', () => void end(0))
// Comes when a script or test that started the host died without a word.
process.on('disconnect', () => void end(0))
// One broken socket must not take the links of all others with it.
process.on('uncaughtException', error => console.error('Unexpected failure in the host:', error))
process.on('unhandledRejection', error => console.error('Unexpected failure in the host:', error))

main().catch(fail)
