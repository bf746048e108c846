/**
 * One stream to four consumers, against copying the same bytes four times in a plain loop.
 * Run with: npx tsx bench/fan-out.ts
 */
import { createStreamReader } from '../src/engine/link/streams/stream-reader'

const consumers = 4
const rounds = 5

// Few large chunks show the cost of the bytes, many small ones the cost of handling a chunk: 8192
// chunks in the first case, 32,768 in the second.
for (const [chunkBytes, totalBytes] of [
  [64 * 1024, 512 * 1024 * 1024],
  [1024, 32 * 1024 * 1024],
] as const) {
  const chunk = new Uint8Array(chunkBytes).map((_, i) => i)
  const count = totalBytes / chunkBytes
  const ratios: number[] = []
  let speed = 0
  for (let round = 0; round < rounds; round++) {
    const copying = time(() => copyAll(chunk, count))
    const fanningOut = await timeAsync(() => fanOut(chunk, count))
    // The share of plain copying's speed: 50 ms of copying against 100 ms of fan-out give 0.5.
    ratios.push(copying / fanningOut)
    speed = Math.max(speed, totalBytes / fanningOut / 1000)
  }
  ratios.sort((a, b) => a - b)
  // Of five sorted ratios, index 5 >> 1 = 2 is the median, so one disturbed round does not decide.
  // The printed speed is that of the best round instead.
  const percent = (ratios[rounds >> 1]! * 100).toFixed(0)
  console.log(
    `fan-out to ${consumers}, chunks of ${chunkBytes} bytes: ${percent} % of plain copying, ${speed.toFixed(0)} MB/s`,
  )
}

function copyAll(chunk: Uint8Array, count: number) {
  let sum = 0
  // One byte of every copy goes into the returned sum, so that the copies are used and not just
  // made.
  for (let i = 0; i < count * consumers; i++) sum += new Uint8Array(chunk)[i % chunk.length]!
  return sum
}

async function fanOut(chunk: Uint8Array, count: number) {
  let sent = 0
  const source = new ReadableStream<Uint8Array>({
    pull(queue) {
      // The same chunk is queued again and again, so making data costs nothing here. The pull
      // after the last chunk closes the source.
      if (sent++ < count) queue.enqueue(chunk)
      else queue.close()
    },
  })
  const reader = createStreamReader(() => source)
  const expected = count * chunk.length
  // consume runs up to its first read at once, so all four consumers are already waiting when the
  // reader starts.
  const readers = Array.from({ length: consumers }, () => consume(reader.getCopyReader().readStream, expected))
  reader.start()
  await Promise.all(readers)
  reader.dispose()
}

async function consume(stream: ReadableStream<Uint8Array>, expected: number) {
  const reader = stream.getReader()
  // It stops at the expected number of bytes and does not wait for the end of the stream. An end
  // before that is an error, so lost bytes cannot pass for speed.
  for (let received = 0; received < expected;) {
    const { done, value } = await reader.read()
    if (done) throw new Error(`Only ${received} of ${expected} bytes arrived`)
    received += value.length
  }
}

function time(work: () => unknown) {
  const started = performance.now()
  work()
  return performance.now() - started
}

async function timeAsync(work: () => Promise<void>) {
  const started = performance.now()
  await work()
  return performance.now() - started
}
