import { spawn, type ChildProcess } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { buildIfNeeded, findHostProgram } from '../scripts/build.mjs'
import { connectQuietly } from './quiet-debugger'

export interface ApplicationOptions {
  /** Folder that keeps settings from one start to the next; a fresh one that `stop` removes when left out. */
  profile?: string
  /** Further environment for the host. */
  env?: Record<string, string>
  /** For much data between page and host: `page` then tells nothing of requests and responses. */
  isQuiet?: boolean
}

export interface Application {
  page: Page
  host: ChildProcess
  /** All that the host has written so far. */
  getOutput(): string
  stop(): Promise<void>
}

/**
 * Starts the real application without a display, built from the present sources:
 *
 *     const application = await startApplication()
 *     await application.page.getByRole('button', { name: 'Connect' }).click()
 *     await application.stop()
 */
export async function startApplication({ profile, env, isQuiet }: ApplicationOptions = {}): Promise<Application> {
  await buildIfNeeded()
  const folder = profile ?? (await mkdtemp(join(tmpdir(), 'quorvane-')))
  const host = startHost({ QUORVANE_HEADLESS: '1', QUORVANE_DEBUG_PORT: '0', QUORVANE_PROFILE: folder, ...env })
  const stop = async () => {
    await stopProcess(host.process)
    if (!profile) await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
  try {
    await host.waitFor('Quorvane is open.')
    const [port, path] = (await readFile(join(folder, 'DevToolsActivePort'), 'utf8')).split('\n')
    const address = `ws://127.0.0.1:${port}${path}`
    const browser = await (isQuiet
      ? chromium.connectOverCDP(await connectQuietly(address))
      : chromium.connectOverCDP(address))
    const page = browser
      .contexts()[0]
      .pages()
      .find(candidate => candidate.url().startsWith('http://app.localhost'))
    if (!page) throw new Error('The application has no page')
    return { page, host: host.process, getOutput: host.getOutput, stop }
  } catch (error) {
    await stop()
    throw error
  }
}

/** Starts only the host process, for tests of its own start and end. */
export function startHost(env: Record<string, string>) {
  const host = spawn(process.execPath, [findHostProgram()], {
    env: { ...process.env, ...env },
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
