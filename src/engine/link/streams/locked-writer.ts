import { Mutex, type MutexInterface } from 'async-mutex'
import type { Ref } from 'vue'
import { withTimeout } from '@/base/timing'
import { maskAll, maskPasswords } from '@/engine/masking'
import type { CopyReader } from '../connection'
import { publishCounters } from './counters'
import { createFanOut, type ByteQueuingStrategy } from './fan-out'

/**
 * Writes on one stream, one command sequence at a time. Whoever holds the lock passes its id to everything that
 * writes for it; what receives an id writes under it and never releases it.
 */
export interface LockedWriter extends SharedWriter {
  getEchoWriter(strategy?: ByteQueuingStrategy): CopyReader
  /** Releases the sink without closing it; writes that are still waiting fail. */
  dispose(): void
  readonly bytesWritten: Ref<number>
}

export interface SharedWriter {
  /** Completes when the sink has accepted the bytes. Echo streams get `echo` where the bytes must not be shown. */
  write(bytes: Uint8Array, lockId?: number, echo?: Uint8Array): Promise<void>
  acquireLock(): Promise<number>
  releaseLock(lockId: number): true
}

export interface WriteOptions {
  /** Echo streams, and so the command log, get a placeholder: for lines that are a password as a whole. */
  masked?: boolean
}

export function createLockedWriter(getSink: () => WritableStream<Uint8Array>): LockedWriter {
  let writer: WritableStreamDefaultWriter<Uint8Array> | undefined = getSink().getWriter()
  // A sink that breaks is reported by the write that meets it.
  writer.closed.catch(() => undefined)
  const mutex = new Mutex()
  const echoes = createFanOut('Echo read stream')
  const waitingWrites = new Set<(failure: Error) => void>()
  let release: MutexInterface.Releaser | undefined
  let currentLockId = 0
  let totalWritten = 0
  const counters = publishCounters(() => ({ bytesWritten: totalWritten }))

  const notStarted = () => new Error('Writer not defined, or streams not started')
  const lockedByOther = () => new Error(`The writer is locked by ${currentLockId}`)

  return {
    async write(bytes, lockId, echo = bytes) {
      if (!writer) throw notStarted()
      if (mutex.isLocked() && lockId !== currentLockId) throw lockedByOther()
      totalWritten += bytes.length
      // Before the write: a reply can come sooner than the sink's confirmation, and must not stand above its command.
      echoes.push(echo)
      const written = writer.write(bytes)
      // A sink may never settle once its link is gone, and the caller may hold the lock.
      await new Promise<void>((resolve, reject) => {
        waitingWrites.add(reject)
        written.then(resolve, reject).finally(() => waitingWrites.delete(reject))
      })
    },
    async acquireLock() {
      release = await mutex.acquire()
      return ++currentLockId
    },
    releaseLock(lockId) {
      if (lockId !== currentLockId) throw lockedByOther()
      if (!release || !mutex.isLocked()) throw new Error('The writer is not locked')
      const releaseMutex = release
      release = undefined
      releaseMutex()
      return true
    },
    getEchoWriter: echoes.open,
    dispose() {
      counters.stop()
      writer?.releaseLock()
      writer = undefined
      for (const reject of waitingWrites) reject(notStarted())
    },
    ...counters.values,
  }
}

/** Writes a text as it is. Passwords in it don't reach the echo streams. */
export function writeTextOn(
  writer: SharedWriter,
  text: string,
  lockId: number | undefined,
  { masked }: WriteOptions = {},
): Promise<void> {
  const encoder = new TextEncoder()
  const shown = masked ? maskAll(text) : maskPasswords(text)
  return writer.write(encoder.encode(text), lockId, shown === text ? undefined : encoder.encode(shown))
}

/** Runs `use` under the caller's lock, which stays the caller's, or under a lock of its own. */
export async function underLock<T>(
  writer: SharedWriter,
  lockId: number | undefined,
  use: (lockId: number) => Promise<T>,
): Promise<T> {
  if (lockId !== undefined) return use(lockId)
  const ownLockId = await writer.acquireLock()
  try {
    return await use(ownLockId)
  } finally {
    writer.releaseLock(ownLockId)
  }
}

/** As `underLock`, but fails when the lock does not come in time. One that comes later is given back unused. */
export async function underLockWithin<T>(
  writer: SharedWriter,
  lockId: number | undefined,
  timeoutMs: number,
  use: (lockId: number) => Promise<T>,
): Promise<T> {
  const acquireLock = async () => {
    const acquired = writer.acquireLock()
    try {
      return await withTimeout(timeoutMs, acquired)
    } catch (failure) {
      acquired.then(lateId => writer.releaseLock(lateId)).catch(() => undefined)
      throw failure
    }
  }
  return underLock({ ...writer, acquireLock }, lockId, use)
}
