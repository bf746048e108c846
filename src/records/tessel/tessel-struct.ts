import { DataRecord, syncByte, type Bits, type Doc } from '@/records/kit'
import { ownCopy } from '@/records/kit/own-copy'

const headerSize = 4
const checksumSize = 2

/**
 * A binary structure of a first-generation instrument: sync byte, id, size of the whole in 16-bit words, data, and a
 * checksum of all that. Construction never fails, whatever the bytes: `isValid` tells what they are worth.
 */
export class TesselStruct extends DataRecord {
  static getHeaderSize(): number {
    return headerSize
  }

  /** The bytes behind the header, so with the checksum. */
  static getDataSize(bytes: Uint8Array): number {
    return declaredSize(bytes) - headerSize
  }

  static validateHeader(bytes: Uint8Array): boolean {
    if (bytes[0] !== syncByte || !this.validIds.includes(bytes[1])) return false
    return this.validStructSize === undefined || declaredSize(bytes) === this.validStructSize
  }

  readonly calculatedCheckSum: number
  /** NaN where there are too few bytes to hold one, which equals nothing. */
  readonly #storedCheckSum: number

  constructor(bytes: Uint8Array) {
    const own = ownCopy(bytes)
    const end = Math.max(bytes.length - checksumSize, 0)
    super(own.subarray(0, headerSize), own.subarray(headerSize, end))
    this.calculatedCheckSum = DataRecord.calcCheckSum(own, 0, end)
    this.#storedCheckSum = bytes.length < checksumSize ? NaN : own[end] + own[end + 1] * 256
    this._isValid = this.isValidHeader && this.size === bytes.length && this.checkSumOk
  }

  get headerSize(): number {
    return headerSize
  }

  get dataSize(): number {
    return TesselStruct.getDataSize(this.rawHeader)
  }

  get checkSumOk(): boolean {
    return this.calculatedCheckSum === this.#storedCheckSum
  }
}

const declaredSize = (bytes: Uint8Array) => 2 * ((bytes[2] ?? 0) + (bytes[3] ?? 0) * 256)

/** A bit of a word that reads as one of two texts; converters still announce a bit. */
export const choice = (bit: number, clear: string, set: string, doc: Doc): Bits<string> => ({
  decode: low => (((low >>> bit) & 1) === 0 ? clear : set),
  doc,
  type: 'Bit',
})
