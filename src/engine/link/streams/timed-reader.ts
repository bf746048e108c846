import { withTimeout } from '@/base/timing'
import type { CopyReader } from '../connection'

/** Reads with time limits from one stream without losing a chunk to a read that was given up. */
export interface TimedReader {
  /** The next chunk, nothing at the end of the stream, or the failure of `withTimeout`. */
  read(timeoutMs: number): Promise<Uint8Array | undefined>
  /** Ends the stream and lets go of it. */
  close(): Promise<void>
}

/** After `wholeMs` from now on every read fails: a sender that never stops would start the limit of each read anew. */
export function createTimedReader(reader: ReadableStreamDefaultReader<Uint8Array>, wholeMs = Infinity): TimedReader {
  const end = performance.now() + wholeMs
  // A read that ran out of time still waits and will take the next chunk, perhaps while nobody reads: it is kept until
  // its chunk has been handed over.
  let pending: Promise<ReadableStreamReadResult<Uint8Array>> | undefined

  return {
    async read(timeoutMs) {
      const leftMs = end - performance.now()
      const tooLong = `Timed out in ${wholeMs} ms.`
      if (leftMs <= 0) throw new Error(tooLong)
      pending ??= reader.read()
      const { value } = await (leftMs < timeoutMs
        ? withTimeout(leftMs, pending, tooLong)
        : withTimeout(timeoutMs, pending))
      pending = undefined
      return value
    },
    async close() {
      await reader.cancel('done with reader').catch(() => undefined)
      reader.releaseLock()
    },
  }
}

/** Lets pass what still comes until nothing has come for `quietMs`, but no longer than `limitMs` in all. */
export async function skipUntilQuiet({ readStream }: CopyReader, quietMs: number, limitMs: number): Promise<void> {
  const reader = createTimedReader(readStream.getReader())
  const end = Date.now() + limitMs
  try {
    while (Date.now() < end && (await reader.read(quietMs)));
  } catch {
    // quiet
  } finally {
    await reader.close()
  }
}
