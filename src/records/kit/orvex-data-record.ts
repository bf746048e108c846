import { ExportLevel } from '@/records/export-level'
import { DataRecord, type RecordType } from './data-record'
import { ownCopy } from './own-copy'
import type { StorageSchema, StorageSchemaEntry } from './schema'

export const syncByte = 0xa5

const longestHeader = 12
// Raw echo-sounder records can be longer than 65535 bytes; other ids leave the upper half of the size unused.
const idsWithLongDataSize = [35, 36]

/**
 * A record of the Orvex platform: sync byte, header size, id, family, data size, checksum of the data and of the
 * header, then the data. Construction never fails, whatever the bytes: `isValid` tells what they are worth.
 */
export class OrvexDataRecord extends DataRecord {
  static override idPosition = 2
  static override objectKeys = [...DataRecord.objectKeys, 'headerSize', 'id', 'family', 'dataSize']

  static getHeaderSize(bytes: Uint8Array): number {
    return bytes[1] ?? 0
  }

  static getDataSize(bytes: Uint8Array): number {
    const low = (bytes[4] ?? 0) + (bytes[5] ?? 0) * 256
    if (bytes[1] !== 12 || !idsWithLongDataSize.includes(bytes[2])) return low
    return low + (bytes[6] ?? 0) * 65536 + (bytes[7] ?? 0) * 16777216
  }

  static override getVersion(bytes: Uint8Array): number | undefined {
    return bytes[bytes[1]]
  }

  static override borrowing(bytes: Uint8Array): DataRecord {
    return new this(bytes, true)
  }

  static validateHeader(bytes: Uint8Array): boolean {
    return this.validIds.includes(bytes[2]) && hasSoundHeader(bytes)
  }

  /** NaN where the header is too short to hold them, which equals nothing. */
  readonly headerCheckSum: number
  readonly dataCheckSum: number
  readonly headerCheckSumCalculated: number
  readonly dataCheckSumCalculated: number

  constructor(bytes: Uint8Array, isBorrowed = false) {
    // One copy for both parts. The checksums are taken from the given bytes: they mostly lie in one large buffer.
    const own = isBorrowed ? bytes : ownCopy(bytes)
    const headerSize = Math.min(bytes[1] ?? 0, bytes.length)
    super(own.subarray(0, headerSize), own.subarray(headerSize))
    const statics = new.target
    const end = bytes[1] ?? 0
    this.headerCheckSum = storedWord(this.rawHeader, end - 2)
    this.dataCheckSum = storedWord(this.rawHeader, end - 4)
    this.headerCheckSumCalculated = statics.calcCheckSum(bytes, 0, Math.min(Math.max(end - 2, 0), bytes.length))
    this.dataCheckSumCalculated = statics.calcCheckSum(bytes, headerSize, bytes.length)
    this._isValid =
      this.checkSumOk &&
      this.size === bytes.length &&
      bytes[0] === syncByte &&
      end <= longestHeader &&
      statics.validIds.includes(bytes[2])
  }

  get headerSize(): number {
    return OrvexDataRecord.getHeaderSize(this.rawHeader)
  }

  get dataSize(): number {
    return OrvexDataRecord.getDataSize(this.rawHeader)
  }

  get family(): number {
    return this.rawHeader[3]
  }

  get headerCheckSumOk(): boolean {
    return this.headerCheckSum === this.headerCheckSumCalculated
  }

  get dataCheckSumOk(): boolean {
    return this.dataCheckSum === this.dataCheckSumCalculated
  }

  get checkSumOk(): boolean {
    return this.headerCheckSumOk && this.dataCheckSumOk
  }

  override toKept(): DataRecord {
    const { rawHeader, rawData } = this
    return new (this.constructor as RecordType)(
      new Uint8Array(rawHeader.buffer, rawHeader.byteOffset, rawHeader.length + rawData.length),
    )
  }

  override toStorageSchema(length = 1000, chunk = 1000): StorageSchema {
    const entry = (data_type: StorageSchemaEntry['data_type']): StorageSchemaEntry => ({
      data_type,
      shape: [length],
      chunk_shape: [chunk],
      attributes: { dimensions: ['time'], level: ExportLevel.all },
    })
    return { headerSize: entry('uint8'), id: entry('uint8'), family: entry('uint8'), dataSize: entry('uint16') }
  }
}

/** The header test of every record class, whatever the id. */
export function hasSoundHeader(bytes: Uint8Array): boolean {
  const size = bytes[1]
  if (bytes[0] !== syncByte || size < 2 || size > longestHeader || size > bytes.length) return false
  return storedWord(bytes, size - 2) === DataRecord.calcCheckSum(bytes, 0, size - 2)
}

function storedWord(bytes: Uint8Array, position: number): number {
  return position >= 0 && position + 1 < bytes.length ? bytes[position] + bytes[position + 1] * 256 : NaN
}
