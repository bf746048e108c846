import { sleep, withTimeout } from '@/base/timing'
import type { CommandRequest } from '@/engine/protocol/types'
import { isRefusal } from '@/engine/replies/reply-lines'
import type { StreamLink } from './link'
import { writeTextOn } from './streams/locked-writer'
import { wholeReplyFactor } from './reply-wait'
import { endCopy } from './streams/stream-reader'
import { skipUntilQuiet } from './streams/timed-reader'

/** A command that nobody gave a time-out fails after so long without data, or its lock would never be free again. */
const defaultTimeoutMs = 4000

/** Parsers wait a little beyond their limit of silence, and theirs is the failure that says more. */
const patienceMs = 200

/** Time for a cancelled pipe, or for a parser whose link has ended, to finish what it has. */
const settleMs = 10

/** How long the rest of a reply that could not be read is let pass: the next command would take it for its own. */
const restQuietMs = 100
const restLimitMs = 1000

/**
 * Sends one command under a held lock and reads its reply: true without values, the one value, or the list.
 * `onReply` is awaited between the end of the reply and the result.
 */
export async function exchangeCommand(
  link: StreamLink,
  request: CommandRequest,
  lockId: number,
  timeoutMs: number | undefined,
  onReply: () => Promise<void>,
): Promise<unknown> {
  const copy = link.mainReader.getCopyReader()
  const pipe = new AbortController()
  let parsed: ReadableStream<unknown> | undefined
  let reader: ReadableStreamDefaultReader<unknown> | undefined
  let wholeTimer: ReturnType<typeof setTimeout> | undefined
  try {
    const silenceMs = timeoutMs ?? (request.timeout === undefined ? defaultTimeoutMs : undefined)
    const parser = request.parser(silenceMs)
    parsed = parser.readable
    reader = parsed.getReader()
    // A parser whose input is closed might take that for the end of a good reply: the closed link must be a failure.
    const linkEnd = copy.readStream
      .pipeTo(parser.writable, { signal: pipe.signal, preventClose: true })
      .finally(() => sleep(settleMs))
      .then(() => Promise.reject(new Error('The connection ended before the reply was complete')))
    // Records or noise that come in place of the reply break the silence too.
    const wholeMs = request.wholeTimeout ?? getUsualWholeMs(silenceMs)
    let startWholeTimer = () => {}
    const overdue = new Promise<never>((_, reject) => {
      if (wholeMs === undefined) return
      startWholeTimer = () => {
        clearTimeout(wholeTimer)
        wholeTimer = setTimeout(() => reject(new Error(`TIMEOUT. No complete reply in ${wholeMs}ms.`)), wholeMs)
      }
      startWholeTimer()
    })
    const reply = readAll(reader, request.timeout, isOpenEnded(request) ? startWholeTimer : undefined)
    const { commandString: command } = request
    const written =
      typeof command === 'string'
        ? writeTextOn(link.mainWriter, `${command}\r\n`, lockId)
        : link.mainWriter.write(command, lockId)
    // The reply's time-out also ends a write that the line doesn't take.
    const values = await Promise.race([written.then(() => reply), reply, linkEnd, overdue])
    await onReply()
    if (request.multipleResponse) return values
    if (values.length > 1) throw new Error('expected none or single return')
    return values.length === 0 ? true : values[0]
  } catch (failure) {
    if (!isRefusal(failure)) await skipUntilQuiet(link.mainReader.getCopyReader(), restQuietMs, restLimitMs)
    throw failure
  } finally {
    clearTimeout(wholeTimer)
    reader?.releaseLock()
    pipe.abort()
    await sleep(settleMs)
    parsed?.cancel().catch(() => undefined)
    await endCopy(link.mainReader, copy)
  }
}

const getUsualWholeMs = (silenceMs?: number) =>
  silenceMs === undefined ? undefined : wholeReplyFactor * silenceMs + patienceMs

/** A long list may take any time, as long as its values keep coming. */
const isOpenEnded = ({ multipleResponse, isBrief, wholeTimeout }: CommandRequest) =>
  multipleResponse && !isBrief && wholeTimeout === undefined

async function readAll(reader: ReadableStreamDefaultReader<unknown>, timeoutMs?: number, onValue?: () => void) {
  const values: unknown[] = []
  for (;;) {
    const next = reader.read()
    const { done, value } = await (timeoutMs === undefined ? next : withTimeout(timeoutMs, next))
    if (done) return values
    onValue?.()
    if (value !== undefined && value !== null) values.push(value)
  }
}
