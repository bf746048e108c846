import { withTimeout } from '@/base/timing'

/** Reads with time limits from one stream without losing a chunk to a read that was given up. */
export interface TimedReader {
  /** The next chunk, or the failure of `withTimeout`; the next call takes over the read that is still waiting. */
  read(timeoutMs: number): Promise<ReadableStreamReadResult<Uint8Array>>
  cancel(reason?: unknown): Promise<void>
  releaseLock(): void
}

export function createTimedReader(reader: ReadableStreamDefaultReader<Uint8Array>): TimedReader {
  let pending: Promise<ReadableStreamReadResult<Uint8Array>> | undefined

  return {
    async read(timeoutMs) {
      const current = (pending ??= reader.read())
      const forget = () => {
        if (pending === current) pending = undefined
      }
      current.then(forget, forget)
      return withTimeout(timeoutMs, current)
    },
    cancel: reason => reader.cancel(reason),
    releaseLock: () => reader.releaseLock(),
  }
}
