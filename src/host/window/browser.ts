import { spawn, type ChildProcess } from 'node:child_process'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { openBrowserPipe, type BrowserPipe } from '@/host/window/browser-pipe'

interface BrowserOptions {
  program: string
  profile: string
  address: string
  /** The port that the host's pages are served at; the address names none. */
  port: number
  isHeadless: boolean
  debugPort?: string
}

export interface Browser {
  process: ChildProcess
  pipe: BrowserPipe
  /** Completes with how it ended and what it wrote last. */
  ended: Promise<{ isOrderly: boolean; description: string }>
}

const unwantedFeatures = [
  'Translate',
  'GlobalMediaControls',
  'MediaRouter',
  'AutofillServerCommunication',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'OptimizationGuideModelDownloading',
]

export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  await writePreferences(options.profile)
  const child = spawn(options.program, getSwitches(options), {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
  })
  let lastErrors = ''
  child.stderr?.on('data', chunk => (lastErrors = (lastErrors + chunk).slice(-1000)))
  const ended: Browser['ended'] = new Promise(resolve => {
    child.on('error', error => resolve({ isOrderly: false, description: `does not start: ${error.message}` }))
    child.on('close', (code, signal) => {
      resolve({ isOrderly: code === 0, description: `ended with ${signal ?? `code ${code}`}\n${lastErrors}` })
    })
  })
  return { process: child, ended, pipe: openBrowserPipe(child.stdio[3] as Writable, child.stdio[4] as Readable) }
}

function getSwitches({ profile, address, port, isHeadless, debugPort }: BrowserOptions): string[] {
  const { hostname } = new URL(address)
  return [
    `--app=${address}`,
    `--user-data-dir=${profile}`,
    // The page's origin stays the same whatever port is free, or stored settings would be lost at each start.
    // With web security off, a page of another local server under that name would reach the bridge of ours.
    `--host-resolver-rules=MAP ${hostname}:80 127.0.0.1:${port}, MAP ${hostname} ~NOTFOUND, MAP *.${hostname} ~NOTFOUND`,
    '--remote-debugging-pipe',
    '--window-size=1200,800',
    '--class=Quorvane',
    // Firmware and update servers answer without cross-origin headers.
    '--disable-web-security',
    '--enable-experimental-web-platform-features',
    // A link must run at full speed while the window is hidden.
    '--disable-renderer-backgrounding',
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    // Without this a bar about the switches above covers the page.
    '--test-type',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-sync',
    // No traffic but the application's own: a ship pays for its link by the byte.
    '--disable-background-networking',
    '--disable-component-update',
    // Some components ask for themselves all the same: they get an address that the rule above leads nowhere.
    `--component-updater=url-source=http://updates.${hostname}/`,
    '--disable-domain-reliability',
    '--no-pings',
    `--disable-features=${unwantedFeatures.join(',')}`,
    '--password-store=basic',
    // Started by an administrator, or for an older Windows, it would start itself anew without our pipes.
    ...(process.platform === 'win32' ? ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'] : []),
    ...(isHeadless ? ['--headless'] : []),
    ...(debugPort === undefined ? [] : [`--remote-debugging-port=${debugPort}`]),
    // The sandbox refuses to run as root.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
}

/** What the browser takes from its profile only; all else that the user or the browser set there stays. */
const preferences = {
  // The system draws the title bar, which the host can take away, instead of the browser, where it can't.
  browser: { custom_chrome_frame: false },
  // Without a toolbar the browser has no place to tell where it put a file: the user chooses.
  download: { prompt_for_download: true },
  download_bubble: { partial_view_enabled: false },
}

async function writePreferences(profile: string): Promise<void> {
  const file = join(profile, 'Default', 'Preferences')
  // The browser itself starts anew with a file that it can't read.
  const stored = await readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => ({}))
  for (const [group, values] of Object.entries(preferences)) stored[group] = { ...stored[group], ...values }
  await mkdir(dirname(file), { recursive: true, mode: 0o700 })
  await writeFile(file, JSON.stringify(stored))
}
