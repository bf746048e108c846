import type { CopyReader } from '../connection'

export type ByteQueuingStrategy = QueuingStrategy<Uint8Array>

interface FanOut {
  readonly size: number
  open(strategy?: ByteQueuingStrategy): CopyReader
  close(uuid: string): void
  closeAll(): void
  /** Gives every consumer its own copy. Never waits: a consumer without room loses this chunk. */
  push(chunk: Uint8Array): void
}

const defaultQueueBytes = 16 * 1024 * 1024

/** Copies of one byte stream for any number of consumers; `label` begins the warning about a full queue. */
export function createFanOut(label: string): FanOut {
  const queues = new Map<string, ReadableStreamDefaultController<Uint8Array>>()

  function take(uuid: string) {
    const queue = queues.get(uuid)
    if (!queue) throw new Error('Did not find a reader')
    queues.delete(uuid)
    return queue
  }

  return {
    get size() {
      return queues.size
    },
    open(strategy = new ByteLengthQueuingStrategy({ highWaterMark: defaultQueueBytes })) {
      const uuid = crypto.randomUUID()
      const readStream = new ReadableStream<Uint8Array>(
        {
          start: queue => void queues.set(uuid, queue),
          cancel: () => void take(uuid),
        },
        strategy,
      )
      return { uuid, readStream }
    },
    close(uuid) {
      closeQueue(take(uuid))
    },
    closeAll() {
      for (const queue of queues.values()) closeQueue(queue)
      queues.clear()
    },
    push(chunk) {
      for (const [uuid, queue] of queues) {
        // The platform's queues accept any amount beyond their mark, so the room is tested here.
        const room = queue.desiredSize ?? 0
        if (room < chunk.length) {
          console.warn(`${label} ${uuid} has no room for more data, max ${room} vs ${chunk.length}`)
          continue
        }
        // Not slice(): that of a Node Buffer gives a view on shared memory.
        queue.enqueue(new Uint8Array(chunk))
      }
    },
  }
}

function closeQueue(queue: ReadableStreamDefaultController<Uint8Array>) {
  try {
    queue.close()
  } catch {
    // closed before
  }
}
