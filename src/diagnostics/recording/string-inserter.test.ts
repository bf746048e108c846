/*
 * Checks that an inserted record lands between the stream's records and that a failed insertion is
 * reported later. The first test cuts one stream at each position behind its first boundary,
 * inserts a record there, and compares all the output with the stream split at the next boundary.
 */
import { expect, test, vi } from 'vitest'
import { concatBytes } from '@/base/bytes'
import { encodeStringRecord } from '@/records/orvex/string-data'
import { StringInserter } from './string-inserter'

// The second holds sync bytes of its own.
const records = ['first record', '¥¥ second record ¥', 'third record'].map(text => encodeStringRecord(text, 0x30))
const own = encodeStringRecord('configuration', 0x30)

test.each([1, 5, 1000])('in chunks of %i bytes, a record never lands inside another', async size => {
  // A recording begins wherever the stream is: here in the tail of a record, with a false sync byte.
  const tail = Uint8Array.of(7, 0xa5, 10, 1, 2)
  const stream = concatBytes([tail, ...records])
  // The end of the tail, then the end of each record.
  const boundaries = [0, 1, 2, 3].map(count => concatBytes([tail, ...records.slice(0, count)]).length)

  for (let cut = boundaries[0] + 1; cut <= stream.length; cut++) {
    const written: Uint8Array[] = []
    const inserter = new StringInserter({ write: async bytes => written.push(bytes), close: async () => {} })
    const write = async (bytes: Uint8Array) => {
      for (let at = 0; at < bytes.length; at += size) await inserter.write(bytes.slice(at, at + size))
    }
    await write(stream.slice(0, cut))
    inserter.insert(own)
    await write(stream.slice(cut))
    await inserter.close()
    // An insertion right on a boundary goes there at once. Anywhere else it waits for the next
    // one, hence `>=`.
    const at = boundaries.find(boundary => boundary >= cut)
    expect(concatBytes(written), `cut at ${cut}`).toEqual(concatBytes([stream.slice(0, at), own, stream.slice(at)]))
  }
})

test('an insertion that fails makes the next write and the close fail, and the file is closed', async () => {
  const file = { write: vi.fn().mockRejectedValueOnce(new Error('Disk full')), close: vi.fn(async () => {}) }
  const inserter = new StringInserter(file)
  // The mock rejects its first call, which is this insertion's. The record written next hangs on
  // the rejected promise and doesn't reach the file.
  inserter.insert(own)
  await expect(inserter.write(records[0])).rejects.toThrow('Disk full')
  await expect(inserter.close()).rejects.toThrow('Disk full')
  expect(file.close).toHaveBeenCalledOnce()
})
