import { wordChecksum } from '@/base/checksums'
import { OrvexDataRecord, basic, decodeText, record, syncByte, value } from '@/records/kit'
import { parseSensorConfig, type SensorConfigTree } from './sensor-config'

const stringId = 160
const headerSize = 10
const longestText = 65535

/** A text in the data: the instrument's configuration, a comment, a sentence of a positioning receiver. */
export class StringData extends record(
  OrvexDataRecord,
  {
    string: value((r: { readonly rawData: Uint8Array; readonly dataSize: number }) => decodeText(r.rawData.subarray(0, r.dataSize)), basic('String data record.'), 'Text'),
  },
  { className: 'StringData', idLabels: { [stringId]: 'String Data' } },
) {
  /** The settings in the text, if it is a configuration text. */
  get sensorConfigTree(): SensorConfigTree | undefined {
    return parseSensorConfig(this.string)
  }
}

/** The family byte in the string records of an instrument type; 0 for those without one. */
export const stringRecordFamilies: Readonly<Partial<Record<string, number>>> = {
  ondrel2: 0x30,
  welm2: 0x30,
  pellix2: 0x50,
  veyra: 0x10,
}

/** The bytes of a whole string record. A text that does not fit one record is refused with a RangeError. */
export function encodeStringRecord(text: string, family: number): Uint8Array<ArrayBuffer> {
  const bytes = new TextEncoder().encode(text)
  if (bytes.length > longestText) {
    throw new RangeError(`A string record holds at most ${longestText} bytes of text, not ${bytes.length}`)
  }
  const encoded = new Uint8Array(headerSize + bytes.length)
  const view = new DataView(encoded.buffer)
  encoded.set([syncByte, headerSize, stringId, family])
  view.setUint16(4, bytes.length, true)
  view.setUint16(6, wordChecksum(bytes), true)
  view.setUint16(8, wordChecksum(encoded.subarray(0, 8)), true)
  encoded.set(bytes, headerSize)
  return encoded
}
