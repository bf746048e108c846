import { withTimeout } from '@/base/timing'
import type { CopyReader } from '@/engine/link/connection'

/** Reads the answers on a copy of a stream, each read with a time limit. */
export interface ReplyReader {
  /** The next chunk, nothing at the end of the stream, or the failure of `withTimeout`. */
  read(timeoutMs: number): Promise<Uint8Array | undefined>
  close(): Promise<void>
}

export function createReplyReader({ readStream }: CopyReader): ReplyReader {
  const reader = readStream.getReader()
  // A read that ran out of time still waits and will take the next chunk, perhaps while nobody reads: it is kept until
  // its chunk has been handed over, or an acknowledge would be lost.
  let pending: Promise<ReadableStreamReadResult<Uint8Array>> | undefined

  return {
    async read(timeoutMs) {
      pending ??= reader.read()
      const { value } = await withTimeout(timeoutMs, pending)
      pending = undefined
      return value
    },
    async close() {
      await reader.cancel().catch(() => {})
      reader.releaseLock()
    },
  }
}
