/*
 * Runs data parsers on a device, fed either by a test peer or by a recorded file. On a live line
 * the tests watch how a run ends: by request, by a dying link, by a failing parser or handler, or
 * while the parser is stuck. The file tests use fake time to check the pauses between records. The
 * device's count of main copy readers shows whether a run has cleaned up behind itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDevice, type Device } from './device'
import type { ParsedItem } from './data-parser'
import { connectPeer, type TestConnection } from './test-channel'

let device: Device
const lines: TestConnection[] = []

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  device = createDevice()
})

afterEach(async () => {
  await device.disconnect()
  // `splice(0)` empties the list as it hands the lines over, so the next test starts without them.
  await Promise.all(lines.splice(0).map(line => line.close()))
  vi.restoreAllMocks()
  vi.useRealTimers()
})

async function connect() {
  const line = await connectPeer({ answer: () => undefined })
  lines.push(line)
  await device.setConnection(line.connection)
  device.start()
  return line.peer
}

/**
 * Passes each chunk on as text; the chunk `bad` makes the transform throw, which fails the
 * parser's output as well.
 */
const createTextParser = () => {
  const { readable, writable } = new TransformStream<Uint8Array, string>({
    transform(chunk, output) {
      const text = new TextDecoder().decode(chunk)
      if (text === 'bad') throw new Error('garbage')
      output.enqueue(text)
    },
  })
  return { readable, writable }
}

const listeners = () => device.connectionStats?.listeners.mainReader

test('a parser ended and started again at once works on undisturbed', async () => {
  const peer = await connect()
  const items: string[] = []
  const used = createTextParser()
  // Taking a reader locks the output, which marks this parser as used.
  used.readable.getReader()
  await expect(device.startDataParser(used, () => {})).rejects.toThrow('The parser is already in use')
  const first = device.startDataParser(createTextParser(), ({ data }) => void items.push(`first ${data}`))
  await expect(device.startDataParser(createTextParser(), () => {})).rejects.toThrow('Parser is already active')
  // The second run starts in the same tick, before the first has finished its cleanup, and that
  // cleanup must not touch it.
  device.endDataParser()
  const second = device.startDataParser(createTextParser(), ({ data }) => void items.push(`second ${data}`))
  await first
  peer.send('a')
  await vi.waitFor(() => expect(items).toEqual(['second a']))
  // The dying link ends the run without an error item, which would have shown up as `second
  // undefined`.
  peer.die()
  await second
  expect(items).toEqual(['second a'])
})

test.each([
  ['the parser', 'bad', 'garbage'],
  ['the handler', 'x', 'unknown record'],
])('a failure of %s ends the run with one error', async (_, text, message) => {
  const peer = await connect()
  const items: ParsedItem<string>[] = []
  const run = device.startDataParser(createTextParser(), item => {
    items.push(item)
    if (item.data === 'x') throw new Error('unknown record')
  })
  peer.send(text)
  await run
  // A throwing handler has already stored the item for `x`, so only the error items are compared.
  expect(items.filter(({ error }) => error)).toEqual([{ error: new Error(message) }])
  await vi.waitFor(() => expect(listeners()).toBe(0))
  // A run that failed still counts as active until `endDataParser` is called.
  await expect(device.startDataParser(createTextParser(), () => {})).rejects.toThrow('Parser is already active')
})

test('a run is ended also while nobody takes the output, and its copy reader goes', async () => {
  const peer = await connect()
  // Takes one chunk and then blocks for good, as a parser does whose output is full.
  const stuck = { writable: new WritableStream({ write: () => new Promise(() => {}) }), readable: new ReadableStream() }
  const run = device.startDataParser(stuck, () => {})
  peer.send('a')
  // Ending the run before its copy reader exists would prove nothing about the cleanup.
  await vi.waitFor(() => expect(listeners()).toBe(1))
  device.endDataParser()
  await run
  await vi.waitFor(() => expect(listeners()).toBe(0))
})

test('a recorded file is played at the pace of its records', async () => {
  vi.useFakeTimers()
  const times = [0, 1000, 46_000, 45_000, undefined, 45_500]
  const source = new ReadableStream<Uint8Array>({
    // Byte 48 + i is the digit i, from which the handler looks up that record's time.
    start: queue => times.forEach((_, i) => queue.enqueue(Uint8Array.of(48 + i))),
  })
  await device.setConnection({ type: 'FILE', fileConnection: source, disconnectAll: async () => {} })
  const started = Date.now()
  const seen: number[] = []
  void device.startDataParser(createTextParser(), ({ data }) => {
    seen.push(Date.now() - started)
    // The returned time sets the pause before the next record.
    return times[Number(data)]
  })
  await vi.advanceTimersByTimeAsync(5000)
  // The first record has nothing to wait for; a gap of 45 s is skipped; a step back in time doesn't wait.
  const expected = [0, 10, 1010, 1020, 1020, 1030]
  // Traced: record 0 has no predecessor, so 10 ms follow. Then 1000 - 0 waits 1000 ms, 46,000 -
  // 1000 exceeds the 30 s limit and shrinks to 10 ms, and 45,000 - 46,000 waits 0. The record
  // without a time costs 10 ms.
  seen.forEach((time, i) => expect(Math.abs(time - expected[i]!)).toBeLessThan(5))
  expect(seen).toHaveLength(6)
})

test('a playback ends at once, also in the pause between two records', async () => {
  vi.useFakeTimers()
  const source = new ReadableStream<Uint8Array>({
    start: queue => [48, 49, 50].forEach(byte => queue.enqueue(Uint8Array.of(byte))),
  })
  await device.setConnection({ type: 'FILE', fileConnection: source, disconnectAll: async () => {} })
  let hasEnded = false
  // Record 1 lies 20 s after record 0, below the 30 s limit, so the pause is really kept and the
  // run is inside it when it is ended.
  const run = device.startDataParser(createTextParser(), ({ data }) => Number(data) * 20_000)
  void run.then(() => (hasEnded = true))
  await vi.advanceTimersByTimeAsync(100)
  device.endDataParser()
  await vi.advanceTimersByTimeAsync(100)
  expect(hasEnded).toBe(true)
})
