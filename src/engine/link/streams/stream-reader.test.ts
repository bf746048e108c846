import { afterEach, expect, test, vi } from 'vitest'
import { createStreamReader } from './stream-reader'

afterEach(() => vi.restoreAllMocks())

function createSource() {
  let queue!: ReadableStreamDefaultController<Uint8Array>
  const stream = new ReadableStream<Uint8Array>({ start: controller => void (queue = controller) })
  return { stream, send: (...bytes: number[]) => queue.enqueue(Uint8Array.from(bytes)), fail: queue.error.bind(queue) }
}

const settle = () => new Promise(resolve => setTimeout(resolve, 5))

test('a full consumer loses the chunk alone, and every consumer owns its bytes', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const source = createSource()
  const reader = createStreamReader(() => source.stream)
  const wide = reader.getCopyReader().readStream.getReader()
  const second = reader.getCopyReader().readStream.getReader()
  const narrow = reader.getCopyReader(new ByteLengthQueuingStrategy({ highWaterMark: 2 }))
  reader.start()
  source.send(1, 2, 3)
  source.send(4)

  const first = (await wide.read()).value!
  first[0] = 99
  expect((await second.read()).value).toEqual(Uint8Array.of(1, 2, 3))
  expect((await narrow.readStream.getReader().read()).value).toEqual(Uint8Array.of(4))
  expect(warn.mock.calls).toEqual([[`read stream ${narrow.uuid} has no room for more data, max 2 vs 3`]])
  reader.dispose(true)
  await wide.read()
  expect(await wide.read()).toEqual({ done: true, value: undefined })
})

test('line errors are survived on the new stream; an old errored stream ends the pump', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const sources = [createSource(), createSource()]
  let current = sources[0]!
  const reader = createStreamReader(() => current.stream)
  const copy = reader.getCopyReader().readStream.getReader()
  reader.start()
  current = sources[1]!
  sources[0]!.fail(new Error('BREAK detected'))
  await settle()
  sources[1]!.send(7)
  expect((await copy.read()).value).toEqual(Uint8Array.of(7))

  sources[1]!.fail(new Error('Buffer overrun'))
  await settle()
  expect(error.mock.lastCall?.[0]).toBe('Got an error in _readDataStream')
  expect(() => reader.start()).toThrow('Has already been started')
  reader.dispose()
})

test('a source that fails again and again ends the pump', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const reader = createStreamReader(
    () => new ReadableStream({ start: queue => queue.error(new Error('break detected')) }),
  )
  reader.start()
  await settle()
  expect(error.mock.lastCall?.[0]).toBe('Got an error in _readDataStream')
  reader.dispose()
})

test('a pause that is taken back before the next chunk loses nothing', async () => {
  const source = createSource()
  const reader = createStreamReader(() => source.stream)
  const copy = reader.getCopyReader().readStream.getReader()
  reader.start()
  reader.pause()
  reader.start()
  source.send(1)
  source.send(2)
  expect((await copy.read()).value).toEqual(Uint8Array.of(1))
  expect((await copy.read()).value).toEqual(Uint8Array.of(2))

  reader.pause()
  source.send(3)
  source.send(4)
  expect((await copy.read()).value).toEqual(Uint8Array.of(3))
  await settle()
  reader.start()
  expect((await copy.read()).value).toEqual(Uint8Array.of(4))
  reader.dispose(true)
})
