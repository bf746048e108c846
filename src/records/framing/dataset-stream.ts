import { withTimeout } from '@/base/timing'
import { DatasetQueue, type DatasetQueueOptions } from './dataset-queue'

interface DatasetStreamOptions<Item> extends DatasetQueueOptions<Item> {
  /** Fails the output when no record comes for so long, in ms. */
  timeout?: number
}

export interface DatasetStream<Item> {
  readable: ReadableStream<Item>
  writable: WritableStream<Uint8Array>
}

/** Bytes in, records out. The output does not end with the input: whoever reads it cancels it. */
export function createDatasetStream<Item>({ timeout, ...options }: DatasetStreamOptions<Item>): DatasetStream<Item> {
  const queue = new DatasetQueue(options)
  const read = () => (timeout === undefined ? queue.read() : withTimeout(timeout, queue.read(), `Timed out after ${timeout} ms.`))

  const writable = new WritableStream<Uint8Array>(
    {
      async write(chunk) {
        try {
          await queue.addBinaryData(chunk)
        } catch (error) {
          console.error('A chunk of the data stream was dropped', error)
        }
      },
    },
    new ByteLengthQueuingStrategy({ highWaterMark: 4096 }),
  )

  const readable = new ReadableStream<Item>(
    {
      async pull(controller) {
        try {
          controller.enqueue(await read())
        } catch (error) {
          queue.close()
          throw error
        }
      },
      // A pipe into `writable` ends, and lets go of its source, only after the write that waits.
      cancel: () => queue.close(),
    },
    new CountQueuingStrategy({ highWaterMark: 1 }),
  )
  return { readable, writable }
}
