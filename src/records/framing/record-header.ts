import { DataRecord, syncByte } from '@/records/kit'

export interface RecordHeaderFields {
  sync_byte: number
  header_size: number
  id: number
  family: number
  data_size: number
  data_checksum: number
  header_checksum: number
  /** The first data byte. */
  version: number
}

/**
 * Longer records are taken for noise: raw echoes have some megabytes, but a header may announce four gigabytes, for
 * which a reader would wait, and collect, for ever.
 */
export const longestRecord = 64 * 1024 * 1024

/** The header at an offset; sync byte and checksum are not tested. */
export function decodeRecordHeader(bytes: Uint8Array, offset = 0): RecordHeaderFields | undefined {
  const available = bytes.length - offset
  if (available < 11) return undefined
  const size = bytes[offset + 1]
  if ((size !== 10 && size !== 12) || available < size + 1) return undefined
  return {
    sync_byte: bytes[offset],
    header_size: size,
    id: bytes[offset + 2],
    family: bytes[offset + 3],
    data_size: wordAt(bytes, offset + 4) + (size === 12 ? wordAt(bytes, offset + 6) * 65536 : 0),
    data_checksum: wordAt(bytes, offset + size - 4),
    header_checksum: wordAt(bytes, offset + size - 2),
    version: bytes[offset + size],
  }
}

/** The header of a record that starts at the offset: sync byte, header checksum and a sane length. */
export function recordHeaderAt(bytes: Uint8Array, offset: number): RecordHeaderFields | undefined {
  if (bytes[offset] !== syncByte) return undefined
  const header = decodeRecordHeader(bytes, offset)
  if (!header || header.header_size + header.data_size > longestRecord) return undefined
  const checksum = DataRecord.calcCheckSum(bytes, offset, offset + header.header_size - 2)
  return checksum === header.header_checksum ? header : undefined
}

function wordAt(bytes: Uint8Array, position: number): number {
  return bytes[position] + bytes[position + 1] * 256
}
