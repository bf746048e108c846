import { sumWords } from '../instrument/recorder'

/** Family bytes of record headers. */
const familyBytes: Record<string, number> = {
  veyra: 0x10,
  dvl: 0x16,
  drussel: 0x20,
  ondrel2: 0x30,
  horizontalProfiler2D: 0x30,
  welm2: 0x40,
  pellix2: 0x50,
}

/** A data record of the second generation: ten header bytes, then the data. */
export function frame(id: number, family: string, data: Buffer): Buffer {
  const header = Buffer.alloc(10)
  header.set([0xa5, 10, id, familyBytes[family]])
  header.writeUInt16LE(data.length, 4)
  header.writeUInt16LE(sumWords(data), 6)
  header.writeUInt16LE(sumWords(header.subarray(0, 8)), 8)
  return Buffer.concat([header, data])
}

export interface RecordDamage {
  id: number
  /** Counted from the end of the header. */
  dataByte: number
  bits: number
}

/** The record, or a damaged copy of it. An order that is carried out leaves the list. */
export function damageIfOrdered(record: Buffer, orders: RecordDamage[]): Buffer {
  const index = orders.findIndex(({ id }) => record[0] === 0xa5 && record[2] === id)
  if (index < 0) return record
  const [{ dataByte, bits }] = orders.splice(index, 1)
  const copy = Buffer.from(record)
  copy[record[1] + dataByte] ^= bits
  return copy
}

/** Six bytes from the year on, months counted from 0, then tenths of milliseconds. */
export function writeClock(data: Buffer, offset: number, time: Date) {
  data.set(
    [
      time.getUTCFullYear() - 1900,
      time.getUTCMonth(),
      time.getUTCDate(),
      time.getUTCHours(),
      time.getUTCMinutes(),
      time.getUTCSeconds(),
    ],
    offset,
  )
  data.writeUInt16LE(time.getUTCMilliseconds() * 10, offset + 6)
}

export function writeFloats(data: Buffer, offset: number, values: number[]) {
  values.forEach((value, index) => data.writeFloatLE(value, offset + 4 * index))
}
