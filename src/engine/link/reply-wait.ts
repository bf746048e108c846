import type { ReplyResult } from './connection'
import { createReplyWatch } from './reply-watch'
import type { StreamReader } from './streams/stream-reader'
import { createTimedReader, type TimedReader } from './streams/timed-reader'

/**
 * A whole reply may take so many times its limit of silence. That leaves room for one that comes behind a long record
 * at a low rate, and ends the wait on a line where something else talks without end.
 */
export const wholeReplyFactor = 2.5

/** So long a reply without its line end waits for the rest. */
const lineEndMs = 1000

/** Writes, and reads until the reply is recognised; every read waits at most `timeoutMs`. */
export async function writeAndAwaitReply(
  source: StreamReader,
  timeoutMs: number,
  write: () => Promise<void>,
): Promise<ReplyResult> {
  // Attached before the write, so that no byte of the reply can be missed.
  const reader = createTimedReader(source.getCopyReader().readStream.getReader(), wholeReplyFactor * timeoutMs)
  try {
    const [reply] = await Promise.all([waitForReply(reader, timeoutMs), write()])
    return reply
  } catch (failure) {
    console.error('No reply:', failure)
    throw failure
  } finally {
    await reader.close()
  }
}

async function waitForReply(reader: TimedReader, timeoutMs: number): Promise<ReplyResult> {
  const watch = createReplyWatch()
  for (;;) {
    const success = watch.decideAtSilence()
    const silenceMs = success === undefined ? timeoutMs : Math.min(lineEndMs, timeoutMs)
    const chunk = await reader.read(silenceMs).catch(failure => {
      if (success === undefined) throw failure
    })
    if (!chunk && success !== undefined) return { success, textResponse: watch.text, devicePlatform: 'orvex' }
    if (!chunk) return { success: false, textResponse: watch.text, devicePlatform: 'unknown' }
    const decision = chunk.length > 0 ? watch.add(chunk) : undefined
    if (decision) return { ...decision, textResponse: watch.text }
  }
}
