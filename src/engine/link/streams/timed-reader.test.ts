import { expect, test } from 'vitest'
import { createTimedReader } from './timed-reader'

test('reads that were given up lose no chunk, not even one that comes while nobody reads', async () => {
  let queue!: ReadableStreamDefaultController<Uint8Array>
  const stream = new ReadableStream<Uint8Array>({ start: controller => void (queue = controller) })
  const reader = createTimedReader(stream.getReader())
  for (let i = 0; i < 3; i++) await expect(reader.read(1)).rejects.toThrow('Timed out in 1 ms.')
  queue.enqueue(Uint8Array.of(1))
  await new Promise(resolve => setTimeout(resolve, 1))
  queue.enqueue(Uint8Array.of(2))
  expect(await reader.read(100)).toEqual(Uint8Array.of(1))
  expect(await reader.read(100)).toEqual(Uint8Array.of(2))
  queue.close()
  expect(await reader.read(100)).toBeUndefined()
})
