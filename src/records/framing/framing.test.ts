/*
 * Tests framing from the byte buffer up to the full record parser. Most parser tests build a
 * stream of good records mixed with decoys, push it through `parse` and compare the frames that
 * come out. The queue tests use a toy format of two bytes to check positions, garbage and the
 * holding back of the writer. The last ones guard the cost: how often bytes are copied and how
 * often large checksums are taken.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { DataRecord, OrvexDataRecord, record, type RecordType } from '@/records/kit'
import { frame } from '@/records/kit/test-frame'
import { VelocityData } from '@/records/tessel/velocity-data'
import { ByteBuffer, DatasetQueue, RecordFramer, createRecordParser, decodeRecordHeader, type RecordFrame } from '.'

/**
 * Makes a record class without fields, since only className, ids and version matter for choosing a
 * class.
 */
const orvex = (className: string, ids: number[], version?: number): RecordType =>
  class extends record(OrvexDataRecord, {}, { className, version, idLabels: Object.fromEntries(ids.map(id => [id, className])) }) {}

/**
 * Id 23 has two classes that differ in version, 1 and 9, so the first data byte has to decide
 * between them.
 */
const types = {
  Velocity: orvex('Velocity', [21, 22]),
  TrackV1: orvex('TrackV1', [23], 1),
  TrackV9: orvex('TrackV9', [23], 9),
  RawEcho: orvex('RawEcho', [35]),
  Ins: orvex('Ins', [220], 2),
}

const validHeaderLength = [10, 12]

/**
 * The timeout turns a missing record into a failed test instead of a hang.
 */
async function parse(chunks: Uint8Array[], count: number, dataTypes: Record<string, RecordType> = types) {
  const { readable, writable } = createRecordParser({ validHeaderLength, dataTypes }).parser({ timeout: 300 })
  const writer = writable.getWriter()
  const reader = readable.getReader()
  const frames: RecordFrame[] = []
  // Not awaited, because a write may be held back until records are read, and reading starts only
  // below.
  for (const chunk of chunks) void writer.write(chunk)
  while (frames.length < count) {
    const { value } = await reader.read()
    if (value) frames.push(value)
  }
  // The output does not end by itself, so it must be cancelled once enough frames are in.
  await reader.cancel()
  return frames
}

const join = (...parts: (Uint8Array | number[])[]) => Uint8Array.from(parts.flatMap(part => [...part]))

describe('a record parser', () => {
  // Two records carry 0xa5 inside their data, which must not start a record. The first data byte
  // counts as the version: 9 and 5 for the two of id 23, of which 5 matches no class and gives
  // Unknown.
  const records = [frame(21, [1, 0xa5, 3, 4, 5]), frame(35, [1, 2, 0xa5, 10], 12), frame(23, [9, 7, 7]), frame(23, [5, 7, 7]), frame(22, [0, 1, 2, 3, 4, 5, 6, 7])]
  // Between the records lie stray bytes, a header with zero checksums, two lone sync bytes and a
  // record of id 65, which has no class here.
  const stream = join([1, 2], records[0], [0xa5, 10, 21, 0x30, 4, 0, 0, 0, 0, 0], records[1], records[2], [0xa5, 0xa5], records[3], frame(65, [1, 2, 3]), records[4], new Array<number>(13).fill(0))

  test('finds the same records however the stream is cut', async () => {
    const whole = await parse([stream], records.length)
    expect(whole.map(({ className, classId }) => [className, classId])).toEqual([
      ['Velocity', 21],
      ['RawEcho', 35],
      ['TrackV9', 23],
      ['Unknown', 23],
      ['Velocity', 22],
    ])
    expect(whole.map(({ data }) => data)).toEqual(records)
    // Tries a cut at each place between two bytes; after that the stream comes one byte at a time.
    for (let cut = 1; cut < stream.length; cut++) {
      expect(await parse([stream.slice(0, cut), stream.slice(cut)], records.length)).toEqual(whole)
    }
    const bytes = Array.from(stream, byte => Uint8Array.of(byte))
    expect(await parse(bytes, records.length)).toEqual(whole)
  })

  test('takes the only class of an id whatever the version', () => {
    const { id2dataClass } = createRecordParser({ validHeaderLength, dataTypes: types })
    // Ins is declared for version 2 but is taken for 7, being alone with its id. Without a
    // version, id 23 gives the first of its classes.
    expect([id2dataClass(220, 7)?.className, id2dataClass(23)?.className, id2dataClass(99)]).toEqual(['Ins', 'TrackV1', undefined])
  })

  test('reads structures whose id is the second byte, and is not held up by one of no length', async () => {
    // The size 4 counts words of two bytes, so the structure is 8 bytes long including its
    // checksum.
    const structure = [0xa5, 33, 4, 0, 1, 2, 0x36, 0xd9]
    // The first decoy announces size 0. Accepting a length of zero would leave the search at the
    // same place for good.
    const noise = [0xa5, 33, 0, 0, 0xa5, 33, 2, 0]
    const [found] = await parse([join(noise, structure, new Array<number>(13).fill(0))], 1, { VelocityData })
    expect(found).toEqual({ className: 'VelocityData', classId: 33, data: Uint8Array.from(structure) })
  })

  test('does not wait for a record of gigabytes', async () => {
    const endless = frame(35, [], 12)
    // Byte 7 is the highest of the data size, which becomes 0xff000000, over 4 billion bytes. The
    // header checksum is then renewed, so that only the size speaks against this header.
    endless[7] = 0xff
    new DataView(endless.buffer).setUint16(10, DataRecord.calcCheckSum(endless, 0, 10), true)
    expect(await parse([join(endless, records[0], new Array<number>(13).fill(0))], 1)).toMatchObject([{ classId: 21 }])
  })

  test('gets through noise of any kind', async () => {
    // A fixed seed gives the same noise on each run. About half of the bytes come from `likely`,
    // so that many false headers arise.
    let seed = 1
    const random = () => (seed = (seed * 48271) % 0x7fffffff)
    const likely = [0xa5, 0xa5, 10, 12, 21, 33, 35, 0]
    const noise = Uint8Array.from({ length: 200_000 }, () => (random() & 1 ? likely[random() & 7] : random() & 255))
    // Longer than the longest record that noise can announce to this family's classes.
    const tail = Array.from({ length: 1000 }, () => records[4])
    const found = await parse([noise, join(...tail)], 1, { Velocity: types.Velocity })
    expect(found[0].classId).toBe(22)
  })
})

describe('DatasetQueue', () => {
  afterEach(() => vi.useRealTimers())

  // A record is a sync byte and one byte other than 0. With a header length of 1, a sync byte is
  // judged as soon as one more byte follows it.
  const queueOfBytes = (hooks = {}) =>
    new DatasetQueue({
      dataParser: (bytes, position) => [bytes[1], position],
      validator: bytes => (bytes[1] === 0 ? -1 : 2),
      validHeaderLength: 1,
      ...hooks,
    })
  // The odd length leaves a lone sync byte at the end, which the next chunk can complete.
  const recordsOf = (count: number) => new Uint8Array(2 * count + 1).map((_, i) => (i % 2 ? 7 : 0xa5))

  test('tells garbage and positions', async () => {
    const garbage: number[][] = []
    const queue = queueOfBytes({ reportPosition: true, onGarbage: (bytes: Uint8Array) => garbage.push([...bytes]) })
    // The last sync byte cannot be judged yet, so it is kept and is not reported. The next chunk
    // puts a 0 behind it, and it becomes garbage together with 0 and 3.
    await queue.addBinaryData(Uint8Array.of(1, 2, 0xa5, 7, 0xa5))
    await queue.addBinaryData(Uint8Array.of(0, 3, 0xa5, 8, 0))
    expect([await queue.read(), await queue.read()]).toEqual([
      [7, 2],
      [8, 7],
    ])
    expect(garbage).toEqual([
      [1, 2],
      [0xa5, 0, 3],
    ])
  })

  test('holds the writer back from 128 records on until fewer than 64 are left', async () => {
    const queue = queueOfBytes()
    await queue.addBinaryData(recordsOf(128))
    let isWritten = false
    const write = queue.addBinaryData(Uint8Array.of(9)).then(() => (isWritten = true))
    await expect(queue.addBinaryData(Uint8Array.of(9))).rejects.toThrow('must be single writer')
    // 64 reads leave 64 records, which is not yet fewer than 64; the read after the loop leaves 63
    // and releases the writer.
    for (let i = 0; i < 64; i++) await queue.read()
    expect(isWritten).toBe(false)
    await queue.read()
    await write
  })

  test('lets a pipe go that waits when the output is cancelled', async () => {
    const { readable, writable } = createRecordParser({ validHeaderLength, dataTypes: types }).parser()
    const cancelled = vi.fn()
    const abort = new AbortController()
    // 200 records in one chunk exceed the limit of 128, so the write of the next chunk has to
    // wait.
    const manyRecords = join(...Array.from({ length: 200 }, () => frame(21, [1, 2])))
    const source = new ReadableStream<Uint8Array>({ pull: c => c.enqueue(manyRecords), cancel: cancelled })
    const pipe = source.pipeTo(writable, { signal: abort.signal }).catch(() => 'ended')
    await new Promise(resolve => setTimeout(resolve, 20))
    abort.abort()
    // Aborting alone does not end the pipe while a write is pending; cancelling closes the queue
    // and releases that write.
    await readable.cancel()
    expect(await pipe).toBe('ended')
    expect(cancelled).toHaveBeenCalled()
  })

  test('fails the output when nothing comes in time', async () => {
    vi.useFakeTimers()
    const { readable } = createRecordParser({ validHeaderLength, dataTypes: types }).parser({ timeout: 500 })
    // The expectation is attached before the clock moves, so the rejection finds a handler.
    const read = expect(readable.getReader().read()).rejects.toThrow('Timed out after 500 ms.')
    await vi.advanceTimersByTimeAsync(500)
    await read
  })
})

test('a large record in many chunks is not copied for each of them', () => {
  const buffer = new ByteBuffer()
  const rooms = new Set<ArrayBufferLike>()
  const chunk = new Uint8Array(1 << 16).fill(3)
  for (let i = 0; i < 512; i++) {
    buffer.append(chunk)
    rooms.add(buffer.bytes.buffer)
  }
  expect(buffer.bytes.length).toBe(512 * chunk.length)
  // Room grows to twice the need, here to 2, 6, 14, 30 chunks and so on up to 1022, which makes
  // nine rooms for 512 chunks.
  expect(rooms.size).toBeLessThan(12)
  buffer.drop(512 * chunk.length)
  for (let i = 0; i < 1000; i++) {
    buffer.append(chunk)
    buffer.drop(chunk.length)
  }
  // The room of 1022 chunks is used up to its end first. Then it is too large for a single waiting
  // chunk and is replaced by one of two chunks.
  expect(buffer.bytes.buffer.byteLength).toBeLessThan(16 * chunk.length)
})

describe('decodeRecordHeader', () => {
  test('reads both forms', () => {
    // Sizes are little-endian: 1 in the fourth size byte is 16777216. The 13th byte is the first
    // of the data and is read as the version.
    const long = Uint8Array.of(0xa5, 12, 35, 0x10, 0, 0, 0, 1, 2, 0, 3, 0, 7)
    expect(decodeRecordHeader(long)).toEqual({
      sync_byte: 0xa5,
      header_size: 12,
      id: 35,
      family: 0x10,
      data_size: 16777216,
      data_checksum: 2,
      header_checksum: 3,
      version: 7,
    })
    expect(decodeRecordHeader(join([0], frame(21, [9])), 1)).toMatchObject({ id: 21, data_size: 1, version: 9 })
  })

  test('gives nothing without the first data byte, or for another header size', () => {
    expect(decodeRecordHeader(frame(21, []))).toBeUndefined()
    expect(decodeRecordHeader(frame(35, [], 12))).toBeUndefined()
    // Overwrites byte 1, the header size, with 11, which is neither 10 nor 12.
    expect(decodeRecordHeader(frame(21, [1]).fill(11, 1, 2))).toBeUndefined()
  })
})

test('headers that all announce the same bytes are not summed or handed over one by one', () => {
  const header = frame(35, new Array<number>(100_000).fill(1), 12).subarray(0, 12)
  // The last of the 1500 headers starts at 17988 and announces data up to 118000, within the
  // file's 118016 bytes. So each announced record fits, and summing them all would mean 150
  // million bytes.
  const file = join(...Array.from({ length: 1500 }, () => header), frame(21, [1, 2, 3, 4, 5, 6]), new Uint8Array(100_000))
  const sum = vi.spyOn(DataRecord, 'calcCheckSum')
  const taken: number[] = []
  new RecordFramer().append(file, ({ id }) => taken.push(id) > 0 && id === 21)
  expect(taken).toEqual([35, 21])
  // Counts only sums over more than 1000 bytes; a call without bounds runs from 0 to the end of
  // its bytes.
  expect(sum.mock.calls.filter(([bytes, from, to = bytes.length]) => to - (from ?? 0) > 1000).length).toBeLessThan(20)
  sum.mockRestore()
})
