/*
 * Tests the compression of archive entries with fake workers, so that a test decides when pieces
 * are ready, in which order, and whether a worker fails. `setUp` replaces the lock manager and
 * gives a pool of two workers with an entry on it; a test adds text and then makes the workers
 * answer or end. The last two tests do without workers and use objects that merely claim a length
 * of a gigabyte, which reaches the size limits without the memory.
 */
import { crc32, inflateRawSync } from 'node:zlib'
import { afterEach, expect, test, vi } from 'vitest'
import { sleep } from '@/base/timing'
import { createDeflatePool, type DeflateReply } from './deflate-pool'
import { deflatePiece } from './deflated-piece'
import { ZipEntry, ZipWriter } from './zip-archive'

afterEach(() => vi.unstubAllGlobals())

/** Answers, fails and dies on order. */
class FakeWorker {
  onmessage?: (event: { data: DeflateReply }) => void
  onerror?: (event: { message: string; preventDefault(): void }) => void
  readonly texts: Uint8Array<ArrayBuffer>[] = []
  freeLock?: () => void

  constructor(readonly name: string) {
    // The microtask runs after the current code, which gives the pool time to set `onmessage`.
    queueMicrotask(() => this.onmessage?.({ data: 'alive' }))
  }

  postMessage(text: Uint8Array<ArrayBuffer>) {
    this.texts.push(text)
  }

  answerAll() {
    // `splice` empties the list, so no text is answered twice.
    for (const text of this.texts.splice(0)) {
      this.onmessage?.({ data: { piece: deflatePiece(text), buffer: text.buffer } })
    }
  }
}

function setUp() {
  const workers: FakeWorker[] = []
  // The request is kept, not granted. Calling `freeLock` later grants it, which is how the pool
  // learns that the worker holding the lock has ended.
  const request = (name: string, granted: () => void) => (workers.find(one => one.name === name)!.freeLock = granted)
  vi.stubGlobal('navigator', { locks: { request } })
  // `push` returns the new length, so one less is the index of the worker just added.
  const pool = createDeflatePool(2, name => workers[workers.push(new FakeWorker(name)) - 1] as unknown as Worker)
  return { pool, workers, entry: new ZipEntry(pool) }
}

const rows = Buffer.from(Array.from({ length: 40_000 }, (_, i) => `${i};${Math.sin(i).toFixed(3)}\n`).join(''))

test('pieces of any length that are ready in any order make one entry that zlib reads', async () => {
  const { entry, workers } = setUp()
  // Longer and shorter in turn: the compressor's buffer grows, and holds the rest of an earlier text.
  const lengths = [1, 0, 2, 8192, 98_305, 9000, 196_610, 196_611, 500_001, 3, 262_144, 0]
  const texts = lengths.map((length, i) => rows.subarray(i, i + length))
  const takenEarly: Uint8Array[] = []
  for (const [i, text] of texts.entries()) {
    const reused = Buffer.from(text)
    entry.add(reused)
    // Callers may reuse their buffer once `add` has returned. Zeros would turn up in the result if
    // the entry still read from it.
    reused.fill(0)
    if (i % 4 !== 3) continue
    // The later worker answers first, so pieces become ready out of order while parts are already
    // being taken. The last text has i = 11 and ends with such a round too.
    for (const worker of workers.toReversed()) {
      takenEarly.push(...entry.takeReadyParts())
      worker.answerAll()
      await sleep(0)
    }
  }
  const { size, crc, parts } = await entry.finish()
  const whole = Buffer.concat(texts)
  expect([workers.length, size, crc]).toEqual([2, whole.length, crc32(whole)])
  expect(inflateRawSync(Buffer.concat([...takenEarly, ...parts])).equals(whole)).toBe(true)
})

test('the rows wait while the workers are behind', async () => {
  const { pool, entry, workers } = setUp()
  for (let i = 0; i < 20; i++) entry.add(rows.subarray(0, 100))
  const goOn = vi.fn()
  const waiting = pool.waitForRoom().then(goOn)
  // Half of the work is answered; the other worker still has all its texts, so the wait must go
  // on.
  workers[0].answerAll()
  await sleep(0)
  expect(goOn).not.toHaveBeenCalled()
  workers[1].answerAll()
  await waiting
})

test.each<[string, (worker: FakeWorker) => void, string]>([
  ['dies', worker => worker.freeLock?.(), 'ended unexpectedly'],
  ['fails', worker => worker.onerror?.({ message: 'Out of memory', preventDefault() {} }), 'Out of memory'],
  ['does not load', worker => worker.onerror?.({ message: '', preventDefault() {} }), 'could not be started'],
])('a worker that %s fails those who wait and those who come later', async (_, end, message) => {
  const { pool, entry, workers } = setUp()
  for (let i = 0; i < 20; i++) entry.add(rows.subarray(0, 100))
  const waiting = [pool.waitForRoom(), entry.finish()]
  await sleep(0)
  end(workers[1])
  // The handlers are attached in the same turn in which the worker ends, before either rejection
  // could count as unhandled.
  await Promise.all(waiting.map(one => expect(one).rejects.toThrow(message)))
  await expect(pool.deflate(rows)).rejects.toThrow(message)
})

test('an entry refuses more text than its size can tell', () => {
  // No piece is ever ready, so the refusal rests on the length of the added text alone.
  const entry = new ZipEntry({ deflate: () => new Promise(() => {}), waitForRoom: async () => {} })
  const gigabyte = { length: 2 ** 30 } as Uint8Array
  entry.add(gigabyte).add(gigabyte).add(gigabyte)
  // Four times 2 ** 30 is 2 ** 32, one more than a 32-bit size can hold.
  expect(() => entry.add(gigabyte)).toThrow('at most 4 GB')
})

test('an archive refuses more bytes than its offsets can tell, before it writes them', async () => {
  const piece = { parts: [{ length: 2 ** 30 } as Uint8Array<ArrayBuffer>], textLength: 0, textCrc: 0 }
  const deflater = { deflate: async () => piece, waitForRoom: async () => {} }
  let written = 0
  const write = async (bytes: Uint8Array) => void (written += bytes.length)
  const archive = new ZipWriter({ write, close: async () => {}, abort: async () => {} })
  const addGigabyte = (name: string) => archive.writeEntry(name, new ZipEntry(deflater).add(rows))
  for (const name of ['a', 'b', 'c']) await addGigabyte(name)
  await expect(addGigabyte('d')).rejects.toThrow('at most 4 GB')
  // Three entries of 2 ** 30 bytes are written; a count below 2 ** 32 shows that the fourth was
  // refused before its bytes went out.
  expect(written).toBeLessThan(2 ** 32)
})
