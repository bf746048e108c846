import type { ReplyResult } from './connection'
import { createReplyWatch } from './reply-tests'
import { endCopy, type StreamReader } from './stream-reader'
import { createTimedReader, type TimedReader } from './timed-reader'

/** Writes, and reads until the reply is recognised; every read waits at most `timeoutMs`. */
export async function writeAndAwaitReply(
  source: StreamReader,
  timeoutMs: number,
  write: () => Promise<void>,
): Promise<ReplyResult> {
  // Attached before the write, so that no byte of the reply can be missed.
  const copy = source.getCopyReader()
  const reader = createTimedReader(copy.readStream.getReader())
  try {
    const [reply] = await Promise.all([readReply(reader, timeoutMs), write()])
    return reply
  } catch (failure) {
    console.error('No reply:', failure)
    throw failure
  } finally {
    reader.releaseLock()
    await endCopy(source, copy)
  }
}

async function readReply(reader: TimedReader, timeoutMs: number): Promise<ReplyResult> {
  const watch = createReplyWatch()
  for (;;) {
    const { done, value } = await reader.read(timeoutMs)
    if (done) return { success: false, textResponse: watch.text, devicePlatform: 'unknown' }
    const decision = value.length > 0 ? watch.add(value) : undefined
    if (decision) return { ...decision, textResponse: watch.text }
  }
}
