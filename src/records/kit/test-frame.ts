/*
 * Builds test records by writing the header fields, then the data, then the two checksums, with
 * all numbers little-endian.
 */
import { wordChecksum } from '@/base/checksums'

/** For tests: a whole, valid Orvex record around the given data. */
export function frame(id: number, data: Uint8Array | readonly number[], headerSize: 10 | 12 = 10): Uint8Array {
  const record = new Uint8Array(headerSize + data.length)
  const view = new DataView(record.buffer)
  record.set([0xa5, headerSize, id, 0x30])
  if (headerSize === 12) view.setUint32(4, data.length, true)
  else view.setUint16(4, data.length, true)
  record.set(data, headerSize)
  view.setUint16(headerSize - 4, wordChecksum(record.subarray(headerSize)), true)
  // Must come last, since the header checksum also covers the data checksum written just before
  // it.
  view.setUint16(headerSize - 2, wordChecksum(record.subarray(0, headerSize - 2)), true)
  return record
}
