import { spawn, type ChildProcess } from 'node:child_process'
import { mkdir, mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import type { App } from 'vue'
import { buildIfNeeded, findHostProgram } from '../scripts/build.mjs'
import { standInForDesktop, type Desktop } from './helpers/desktop'
import { connectQuietly } from './helpers/quiet-debugger'
import { findStores } from './helpers/stores'

export interface ApplicationOptions {
  /** Folder that keeps settings from one start to the next; a fresh one that `stop` removes when left out. */
  profile?: string
  /** Further environment for the host. */
  env?: Record<string, string>
  /** Paths that the list of serial ports offers. */
  serialPorts?: string[]
  /** Where the instruments' file server listens. */
  ftpPort?: number
  /** Leaves the release log and the help drawer as a new user finds them; else both are put away. */
  isFirstStart?: boolean
  /** For much data between page and host: `page` then tells nothing of requests and responses. */
  isQuiet?: boolean
}

export interface Application extends Desktop {
  page: Page
  /** For the test's own files; `stop` removes it. */
  folder: string
  host: ChildProcess
  /** Changes the route, as a link would. */
  goTo(route: string): Promise<void>
  /** All that the host has written so far. */
  getOutput(): string
  stop(): Promise<void>
}

/** Ends only what hangs: it leaves room for a machine whose cores are all busy. */
const waitLimitMs = 60_000

/**
 * Starts the real application without a display, built from the present sources:
 *
 *     const application = await startApplication()
 *     await application.page.getByRole('button', { name: 'Connect' }).click()
 *     await application.stop()
 */
export async function startApplication(options: ApplicationOptions = {}): Promise<Application> {
  await buildIfNeeded()
  const root = await mkdtemp(join(tmpdir(), 'quorvane-'))
  const { profile = join(root, 'profile'), env, serialPorts = [], ftpPort, isFirstStart, isQuiet } = options
  const [folder, programs] = [join(root, 'files'), join(root, 'programs')]
  await mkdir(folder)
  const desktop = await standInForDesktop(programs)
  const host = startHost({
    QUORVANE_HEADLESS: '1',
    QUORVANE_DEBUG_PORT: '0',
    QUORVANE_PROFILE: profile,
    QUORVANE_SERIAL_PORTS: serialPorts.join(','),
    QUORVANE_FTP_PORT: String(ftpPort ?? 21),
    PATH: programs + delimiter + process.env.PATH,
    ...env,
  })
  const stop = async () => {
    await stopProcess(host.process)
    await rm(root, { recursive: true, force: true, maxRetries: 5 })
  }
  try {
    await host.waitFor('Quorvane is open.')
    const [port, path] = (await readFile(join(profile, 'DevToolsActivePort'), 'utf8')).split('\n')
    const address = `ws://127.0.0.1:${port}${path}`
    const browser = await (isQuiet
      ? chromium.connectOverCDP(await connectQuietly(address))
      : chromium.connectOverCDP(address))
    const page = browser
      .contexts()[0]
      .pages()
      .find(candidate => candidate.url().startsWith('http://app.localhost'))
    if (!page) throw new Error('The application has no page')
    page.setDefaultTimeout(waitLimitMs)
    if (!isFirstStart) await skipFirstStart(page)
    const goTo = async (route: string) => {
      await waitForFirstRoute(page)
      await page.evaluate(hash => void (location.hash = hash), route)
    }
    return { ...desktop, page, goTo, folder, host: host.process, getOutput: host.getOutput, stop }
  } catch (error) {
    await stop()
    throw error
  }
}

/** Until then the router hears of no other address, and puts its first one back. */
async function waitForFirstRoute(page: Page): Promise<void> {
  await page.locator('#app[data-v-app]').evaluate(root => {
    const { __vue_app__: app } = root as unknown as { __vue_app__: App }
    return app.config.globalProperties.$router.isReady()
  })
}

async function skipFirstStart(page: Page): Promise<void> {
  await waitForFirstRoute(page)
  const stores = await findStores(page)
  const wasFirst = await stores.evaluate(({ app }) => {
    if (app.seenLatestReleaseLog()) return false
    app.acknowledgeLatestReleaseLog()
    app.closeRightDrawer()
    return true
  })
  if (!wasFirst) return
  await page.reload()
  await waitForFirstRoute(page)
}

/** Starts only the host process, for tests of its own start and end. */
export function startHost(env: Record<string, string>) {
  const host = spawn(process.execPath, [findHostProgram()], {
    // Real instruments may listen on the real interfaces: the search stays on loopback and the simulator's own network.
    env: { ...process.env, QUORVANE_DISCOVERY_INTERFACES: 'lo,quorvane0', ...env },
    // Over the last one the host notices when the test dies.
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })
  // A test whose runner was killed would go on, and its host with it.
  const quit = () => process.exit(1)
  process.once('disconnect', quit)
  host.once('exit', () => process.off('disconnect', quit))

  let output = ''
  const listeners = new Set<() => void>()
  const add = (chunk: Buffer) => {
    output += chunk
    listeners.forEach(listener => listener())
  }
  host.stdout?.on('data', add)
  host.stderr?.on('data', add)

  return {
    process: host,
    getOutput: () => output,
    /** Completes when the host has written the text; fails with what it wrote when it ends first. */
    waitFor: (text: string) =>
      new Promise<void>((resolve, reject) => {
        const look = () => output.includes(text) && resolve()
        listeners.add(look)
        look()
        host.once('close', (code, signal) => {
          reject(new Error(`The host ended with ${signal ?? `code ${code}`}:\n${output}`))
        })
      }),
  }
}

export async function stopProcess(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return
  const ended = new Promise(resolve => child.once('exit', resolve))
  child.kill()
  await ended
}
