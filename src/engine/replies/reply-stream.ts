import type { ResponseParser } from '@/engine/protocol/types'

/** How many parsed values may wait for their reader before the writer has to wait too. */
const maxWaitingValues = 64

export interface ReplyOutput {
  readonly isFinished: boolean
  push(value: unknown): void
  end(): void
  /** The reader gets the values pushed before, then the error. */
  fail(error: unknown): void
}

export interface ReplyStreamOptions {
  /** What it throws fails the reply and also the write that brought the chunk. */
  receive: (chunk: Uint8Array, output: ReplyOutput) => void
  /** Longest silence of the instrument in ms, looked at once in each such period; none when absent. */
  timeout?: number
  /** Tolerates a little more silence and tells the times in the error. */
  hasPatientTimeout?: boolean
  /** For output without a closing status: the end of the connection is then no failure. */
  isContinuous?: boolean
}

/**
 * The two sides of a response parser. After the reply's end the writable side goes on taking chunks, for the bytes of
 * later replies may still come through the same pipe.
 */
export function createReplyStream(options: ReplyStreamOptions): ResponseParser {
  const { receive, timeout, hasPatientTimeout, isContinuous } = options
  let controller!: ReadableStreamDefaultController<unknown>
  let isFinished = false
  let postponedFailure: { error: unknown } | undefined
  let resumeWriter: (() => void) | undefined
  let lastChunkAt = performance.now()
  const timer = timeout === undefined ? undefined : setInterval(() => checkSilence(timeout), timeout)

  function checkSilence(timeoutMs: number) {
    // A reader that is slower than the instrument is not the instrument's silence.
    if (resumeWriter) return
    const elapsed = performance.now() - lastChunkAt
    if (elapsed <= timeoutMs + (hasPatientTimeout ? 100 : 0)) return
    const times = `. It was set to ${timeoutMs}ms (actual was ${Math.round(elapsed)}ms).`
    output.fail(new Error(`TIMEOUT${hasPatientTimeout ? times : ''}`))
  }

  function finish() {
    isFinished = true
    clearInterval(timer)
    resumeWriter?.()
  }

  const output: ReplyOutput = {
    get isFinished() {
      return isFinished
    },
    push(value) {
      if (!isFinished) controller.enqueue(value)
    },
    end() {
      if (isFinished) return
      finish()
      controller.close()
    },
    fail(error) {
      if (isFinished) return
      finish()
      // An error throws away what still waits in the stream, so it has to wait for the reader.
      if (controller.desiredSize === 1) controller.error(error)
      else postponedFailure = { error }
    },
  }

  const readable = new ReadableStream<unknown>(
    {
      start(streamController) {
        controller = streamController
      },
      // With room for one value this is called only when nothing waits any more.
      pull() {
        if (postponedFailure) controller.error(postponedFailure.error)
        else resumeWriter?.()
      },
      cancel: finish,
    },
    { highWaterMark: 1 },
  )

  const writable = new WritableStream<Uint8Array>({
    write(chunk) {
      if (isFinished) return
      lastChunkAt = performance.now()
      try {
        receive(chunk, output)
      } catch (error) {
        output.fail(error)
        throw error
      }
      if (isFinished || (controller.desiredSize ?? 0) > -maxWaitingValues) return
      return new Promise<void>(resolve => {
        resumeWriter = () => {
          resumeWriter = undefined
          lastChunkAt = performance.now()
          resolve()
        }
      })
    },
    close() {
      if (isContinuous) output.end()
      else output.fail(new Error('The connection ended before the reply was complete'))
    },
    abort(reason) {
      output.fail(reason)
    },
  })

  return { readable, writable }
}
