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

interface ReplyStreamOptions {
  /** What it throws fails the reply and also the write that brought the chunk. */
  receive: (chunk: Uint8Array, output: ReplyOutput) => void
  /** Longest silence of the instrument in ms; none when absent. */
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
  const patienceMs = hasPatientTimeout ? 100 : 0
  let controller!: ReadableStreamDefaultController<unknown>
  let isFinished = false
  let postponedFailure: { error: unknown } | undefined
  let resumeWriter: (() => void) | undefined
  let lastChunkAt = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function startTimer() {
    lastChunkAt = performance.now()
    if (timeout !== undefined) timer = setTimeout(checkSilence, timeout + patienceMs, timeout)
  }

  // Chunks only note their time: the timer, when it is over, goes on for what is left since the last of them.
  function checkSilence(timeoutMs: number) {
    const elapsed = performance.now() - lastChunkAt
    const left = timeoutMs + patienceMs - elapsed
    if (left > 0) {
      timer = setTimeout(checkSilence, Math.ceil(left), timeoutMs)
      return
    }
    const times = `. It was set to ${timeoutMs}ms (actual was ${Math.round(elapsed)}ms).`
    output.fail(new Error(`TIMEOUT${hasPatientTimeout ? times : ''}`))
  }

  function finish() {
    isFinished = true
    // A writer that goes on starts the timer again.
    resumeWriter?.()
    clearTimeout(timer)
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
      // A reader that is slower than the instrument is not the instrument's silence.
      clearTimeout(timer)
      return new Promise<void>(resolve => {
        resumeWriter = () => {
          resumeWriter = undefined
          startTimer()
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

  startTimer()
  return { readable, writable }
}
