/*
 * Runs the platform identification against scripted streams under fake time, and once over a
 * serial line in real time. The scripted cases check both the verdict and the moment it falls,
 * since the waits between reads are part of how a reply is told from noise.
 */
import { once } from 'node:events'
import { SerialPort } from 'serialport'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { settings } from '@/base/settings'
import { sleep } from '@/base/timing'
import { createPeer, type Peer, type PeerScript } from '../../../simulator/peer/peer'
import { listenOnSerialLine } from '../../../simulator/peer/lines'
import { ok } from '../../../simulator/peer/replies'
import { identifyPlatform } from './platform-identification'

beforeEach(() => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Runs the identification on a port that sends each chunk when the one before was read, then nothing more. */
async function identify(chunks: (string | number[])[]) {
  // Must come before the identification starts, or its first pause would run on the real clock.
  vi.useFakeTimers()
  const started = Date.now()
  const readable = new ReadableStream<Uint8Array>({
    start(queue) {
      for (const chunk of chunks) queue.enqueue(typeof chunk === 'string' ? Buffer.from(chunk) : Uint8Array.from(chunk))
    },
  })
  const writable = new WritableStream<Uint8Array>()
  const result = identifyPlatform(readable.getReader(), writable.getWriter())
  let seconds = 0
  // Notes the fake time at which the verdict falls; the clock runs on to 60 seconds regardless,
  // well past the longest wait.
  void result.then(() => (seconds = (Date.now() - started) / 1000))
  await vi.advanceTimersByTimeAsync(60_000)
  // The reader's lock has to be released in every case, so that the port can be used afterwards.
  expect(readable.locked).toBe(false)
  return [(await result).devicePlatform, Math.round(seconds * 10) / 10]
}

// The times include 1 s of settling and 150 + 400 ms of pauses around the breaks, 1.55 s in all,
// shown as 1.6. An unfinished "OK" waits another 2 s for silence (3.6), a doubled byte 1.1 s
// (2.7), and complete silence 8 s (9.6). Single zero bytes are given up at the sixth read, when
// their list is 6 characters long and still below 10.
test.each<[string, (string | number[])[], [string, number]]>([
  ['a success', ['\r\nO', 'K\r\n'], ['orvex', 1.6]],
  ['a success without its line end', ['OK'], ['orvex', 3.6]],
  ['a refusal', ['ERROR\r\n'], ['orvex', 1.6]],
  ['the sign-on line', ['Ondrel\r\nTAVREL AS\r\n'], ['orvex', 1.6]],
  ['an acknowledge in two reads', [[6], [6]], ['tessel', 2.7]],
  ['a binary refusal', [[0, 21, 21]], ['tessel', 2.7]],
  ['what looks like replies, in records at a wrong rate', ['\0OK\x01', [6, 6], [21, 21], [0]], ['unknown', 3.6]],
  ['a reply behind such records', ['\0OK\x01', [6, 6], '\x02OK\r\n'], ['orvex', 1.6]],
  ['silence', [], ['unknown', 9.6]],
  ['stray bytes, then silence', [[0, 1]], ['unknown', 3.6]],
  ['single stray bytes without end', Array(20).fill([0]), ['unknown', 1.6]],
  ['much text without a reply', ['x'.repeat(600), 'y'], ['unknown', 9.6]],
])('%s', async (_, chunks, expected) => {
  expect(await identify(chunks)).toEqual(expected)
})

test('gibberish without end is given up', async () => {
  vi.useFakeTimers()
  // A chunk comes every 100 ms, so no single read times out. Only the 12 s limit on the whole wait
  // ends it, at about 13.55 s, within the 15 s advanced below.
  const readable = new ReadableStream<Uint8Array>({
    pull: queue => sleep(100).then(() => queue.enqueue(new Uint8Array(300).fill(0xf8))),
  })
  const settled = vi.fn()
  void identifyPlatform(readable.getReader(), new WritableStream<Uint8Array>().getWriter()).then(settled)
  await vi.advanceTimersByTimeAsync(15_000)
  expect(settled).toHaveBeenCalledWith({ devicePlatform: 'unknown' })
})

test('over a real serial line', async () => {
  const peers: Peer[] = []
  const script: PeerScript = {
    // Answers only the third text received, which is the second break.
    answer: (_, { received }) => (received.length === 3 ? ok('Ondrel') : undefined),
    unterminated: { '@@@@@@': 6, [settings.breakString]: 6 },
  }
  const line = await listenOnSerialLine(socket => peers.push(createPeer(socket, script)))
  // Opened by hand inside the try, so that the open event is awaited and the line is closed even
  // if opening fails.
  const port = new SerialPort({ path: line.path, baudRate: 115_200, autoOpen: false })
  try {
    port.open()
    await once(port, 'open')
    const readable = new ReadableStream<Uint8Array>({
      start: queue => void port.on('data', (chunk: Uint8Array) => queue.enqueue(chunk)),
    })
    const writable = new WritableStream<Uint8Array>({
      // Completes once the bytes have been sent out, so the pauses between the breaks count from
      // there.
      write: chunk => new Promise(resolve => port.write(Buffer.from(chunk), () => port.drain(() => resolve()))),
    })
    const { devicePlatform } = await identifyPlatform(readable.getReader(), writable.getWriter())
    expect(devicePlatform).toBe('orvex')
    expect(peers[0]!.received).toEqual(['@@@@@@', settings.breakString, settings.breakString])
  } finally {
    if (port.isOpen) {
      port.close()
      await once(port, 'close')
    }
    await line.close()
  }
})
