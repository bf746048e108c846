import { createHmac } from 'node:crypto'
import { once } from 'node:events'
import { link, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { request, type IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'

/** How a second start reaches the running one. */
interface LockEntry {
  processId: number
  port: number
  hostName: string
  token: string
}

const answerTimeoutMs = 3000

export interface Lock {
  release(): Promise<void>
}

/**
 * Makes this process the only host of the profile. Gives a text when another one runs; it has then been asked to show
 * its window, and answered with this. A lock that a killed host left behind is taken over.
 */
export async function takeLock(profile: string, entry: LockEntry): Promise<Lock | string> {
  const file = join(profile, 'host.lock')
  const ownFile = `${file}.${process.pid}`
  await mkdir(profile, { recursive: true, mode: 0o700 })
  await writeFile(ownFile, JSON.stringify(entry), { mode: 0o600 })
  try {
    for (;;) {
      // A link appears with its whole content or not at all.
      const isTaken = await link(ownFile, file).then(() => true, refuseUnlessExists)
      if (isTaken) return { release: () => rm(file, { force: true }) }
      const other = await readFile(file, 'utf8').catch(() => '')
      const answer = await showOther(other)
      if (answer !== undefined) return answer
      const current = await readFile(file, 'utf8').catch(() => '')
      if (current === other) await rm(file, { force: true })
    }
  } finally {
    await rm(ownFile, { force: true })
  }
}

function refuseUnlessExists(error: NodeJS.ErrnoException): false {
  if (error.code !== 'EEXIST') throw error
  return false
}

/**
 * Signs what two starts of the application say to each other: when a host was killed, whoever has its port now could
 * answer anything.
 */
export const sign = (token: string, message: string) => createHmac('sha256', token).update(message).digest('hex')

/** What the host that holds the lock answers; undefined when there is none any more. */
async function showOther(lock: string): Promise<string | undefined> {
  let entry: LockEntry
  try {
    entry = JSON.parse(lock)
  } catch {
    return undefined
  }
  if (typeof entry?.token !== 'string') return undefined
  const { processId, port, hostName, token } = entry
  const signal = AbortSignal.timeout(answerTimeoutMs)
  const headers = { host: hostName, 'x-signature': sign(token, 'show') }
  try {
    const asking = request({ method: 'POST', host: '127.0.0.1', port, path: '/show', headers, signal }).end()
    const [response] = (await once(asking, 'response')) as [IncomingMessage]
    const answer = await text(response)
    // The signature of "show" is the question's own, which a stranger can send back.
    return answer !== 'show' && response.headers['x-signature'] === sign(token, answer) ? answer : undefined
  } catch {
    // What takes the connection but never answers is a hanging host, which still holds the profile, or a stranger.
    if (!signal.aborted || !isRunning(processId)) return undefined
    throw new Error(`it runs already, but hangs. End its process ${processId} first`)
  }
}

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
