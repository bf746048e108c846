import { sleep, sleepUnlessAborted } from '@/base/timing'

/** Bytes in, values out. */
export interface ByteParser<Value> {
  readonly writable: WritableStream<Uint8Array>
  readonly readable: ReadableStream<Value>
}

/** A parsed value, or the failure that ended the parser. */
export type ParsedItem<Value> = { data: Value; error?: undefined } | { data?: undefined; error: unknown }

/** For recorded files the result is the value's time in ms since 1970, if it has one. */
export type ParsedItemHandler<Value> = (item: ParsedItem<Value>) => number | undefined | void

export interface ParserSource {
  readonly stream: ReadableStream<Uint8Array>
  /** Plays the values at the pace at which they were recorded. */
  readonly paced: boolean
  end(reason: string): Promise<void>
}

const longestPauseMs = 30_000
const shortPauseMs = 10

/** Feeds the source through the parser until it ends, fails or `abort` fires; never fails itself. */
export async function runDataParser<Value>(
  source: ParserSource,
  parser: ByteParser<Value>,
  handle: ParsedItemHandler<Value>,
  abort: AbortController,
): Promise<void> {
  const pipe = new AbortController()
  const reader = parser.readable.getReader()
  const stop = () => {
    // The output first: aborting the pipe would reach the reader as a failure.
    reader.cancel().catch(() => undefined)
    pipe.abort()
  }
  abort.signal.addEventListener('abort', stop)
  let pipeFailure: { reason: unknown } | undefined
  source.stream.pipeTo(parser.writable, { signal: pipe.signal }).catch(reason => {
    if (pipe.signal.aborted) return
    // A parser may refuse its input without failing its output, which would then wait for ever.
    pipeFailure = { reason }
    reader.cancel().catch(() => undefined)
  })

  try {
    let previousTime: number | undefined
    for (;;) {
      const { done, value } = await reader.read()
      if (done) break
      const time = handle({ data: value }) ?? undefined
      if (!source.paced) continue
      const gapMs = time !== undefined && previousTime !== undefined ? time - previousTime : Infinity
      previousTime = time
      await sleepUnlessAborted(gapMs < longestPauseMs ? Math.max(gapMs, 0) : shortPauseMs, abort.signal)
    }
    if (pipeFailure) throw pipeFailure.reason
  } catch (failure) {
    console.error('Data parser failed', failure)
    reportFailure(handle, failure)
  } finally {
    abort.signal.removeEventListener('abort', stop)
    reader.releaseLock()
    pipe.abort()
    await sleep(shortPauseMs)
    parser.readable.cancel('Transformer cancel in data parser').catch(() => undefined)
    await source.end('ParserStream cancel in data parser')
  }
}

function reportFailure<Value>(handle: ParsedItemHandler<Value>, error: unknown) {
  try {
    handle({ error })
  } catch (failure) {
    console.error('The handler of a parser failure failed', failure)
  }
}
