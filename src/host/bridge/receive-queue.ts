import { concatBytes } from '@/base/bytes'

const largestChunkBytes = 64 * 1024

export interface ReceiveQueue {
  push(bytes: Uint8Array): void
  /** Nothing more will come: a reader gets what is left, then the error. */
  fail(error: Error): void
  /** Drops what is left; a reader sees the end. */
  end(): void
  /** One stream reads at a time; the next one goes on where the last one ended. */
  createStream(onEnd: () => void): ReadableStream<Uint8Array>
}

/**
 * The read buffer of an open serial port. A reader that is too slow gets everything up to the gap and then the error
 * "Buffer overrun"; the next stream starts behind the gap.
 */
export function createReceiveQueue(limitBytes: number): ReceiveQueue {
  let chunks: Uint8Array[] = []
  let size = 0
  let failure: Error | undefined
  let hasEnded = false
  let wake = () => {}

  function take(): Uint8Array {
    let count = 0
    let taken = 0
    do taken += chunks[count++].length
    while (count < chunks.length && taken + chunks[count].length <= largestChunkBytes)
    size -= taken
    const parts = chunks.splice(0, count)
    return parts.length === 1 ? parts[0] : concatBytes(parts)
  }

  function clear(): void {
    chunks = []
    size = 0
  }

  return {
    push(bytes) {
      if (failure || hasEnded || !bytes.length) return
      if (size + bytes.length > limitBytes) failure = new DOMException('Buffer overrun', 'BufferOverrunError')
      else {
        chunks.push(bytes)
        size += bytes.length
      }
      wake()
    },
    fail(error) {
      failure ??= error
      wake()
    },
    end() {
      clear()
      hasEnded = true
      wake()
    },
    createStream(onEnd) {
      let isCancelled = false
      return new ReadableStream<Uint8Array>(
        {
          async pull(controller) {
            while (!size && !failure && !hasEnded && !isCancelled) await new Promise<void>(resolve => (wake = resolve))
            if (isCancelled) return
            if (size) return controller.enqueue(take())
            onEnd()
            if (hasEnded) return controller.close()
            controller.error(failure)
            failure = undefined
          },
          cancel() {
            isCancelled = true
            clear()
            wake()
            onEnd()
          },
        },
        { highWaterMark: 0 },
      )
    },
  }
}
