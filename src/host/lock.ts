import { link, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { request } from 'node:http'
import { join } from 'node:path'

/** How a second start reaches the running one. */
export interface LockEntry {
  port: number
  hostName: string
  token: string
}

export interface Lock {
  release(): Promise<void>
}

/**
 * Makes this process the only host of the profile. Undefined when another one runs; it has then been asked to show its
 * window. A lock that a killed host left behind is taken over.
 */
export async function takeLock(profile: string, entry: LockEntry): Promise<Lock | undefined> {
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
      if (await showOther(other)) return undefined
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

function showOther(text: string): Promise<boolean> {
  let entry: LockEntry
  try {
    entry = JSON.parse(text)
  } catch {
    return Promise.resolve(false)
  }
  return new Promise(resolve => {
    const asking = request(
      {
        method: 'POST',
        host: '127.0.0.1',
        port: entry.port,
        path: '/show',
        headers: { host: entry.hostName, 'x-bridge-token': entry.token },
      },
      response => {
        response.resume()
        resolve(response.statusCode === 200)
      },
    )
    // Something that takes the connection but never answers is a hanging host, which still holds the profile.
    asking.setTimeout(3000, () => {
      resolve(true)
      asking.destroy()
    })
    asking.on('error', () => resolve(false))
    asking.end()
  })
}
