import { concatBytes } from '@/base/bytes'
import { encodeStringRecord, type StringData } from '@/records/orvex/string-data'
import { readHardIronOffsets, type RecordingBugs } from './recording-bugs'

/** With the hard-iron fault a configuration gets its offsets negated, to match the repaired records. */
export function repairStringDataRecord(record: StringData, { hasSWBug }: RecordingBugs): Uint8Array {
  const unchanged = concatBytes([record.rawHeader, record.rawData])
  const tree = hasSWBug && record.isValid ? record.sensorConfigTree : undefined
  if (!tree) return unchanged
  try {
    const offsets = Object.entries(readHardIronOffsets(tree))
    if (offsets.every(([, offset]) => offset === 0)) return unchanged
    const text = offsets.reduce(
      (before, [name, offset]) => before.replace(new RegExp(`\\b${name}=-?\\d+(\\.\\d+)?`), `${name}=${-offset}`),
      record.string,
    )
    return buildStringDataRecord(record, text)
  } catch (failure) {
    console.error('Error repairing header:', failure)
    return unchanged
  }
}

/** A string record as the template's instrument would have written it. */
export function buildStringDataRecord(template: StringData, text: string): Uint8Array {
  if (template.headerSize !== 10) throw new Error('Expected String Data Header size to be 10')
  return encodeStringRecord(text, template.family)
}
