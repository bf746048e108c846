/*
 * Repairs the velocity records of two formats in their own bytes and gives each back as a whole
 * record with new checksums. `repairDataRecord` leads the way: `repairVelocityRecord` changes the
 * data, the checksums are rewritten, and the result is parsed again to prove that it is valid. The
 * z-cell fault moves counts within the data, while the compass faults go from the corrected field
 * to a new heading and from there to turned velocities. The writers share the byte offsets of the
 * two formats, which `isFormat3` tells apart.
 */
import { concatBytes } from '@/base/bytes'
import { DataRecord, startOfBlock } from '@/records/kit'
import type { SensorConfigTree } from '@/records/orvex/sensor-config'
import { VelocityDataV3 } from '@/records/orvex/velocity-data-v3'
import { CurrentProfileDataV7 } from '@/records/profile/current-profile-data-v7'
import { powerOfTen } from '@/records/shared/scales'
import { correctMagnetometer, tiltCompensatedHeading, type Vector } from './compass'
import type { CompensationEntry } from './compensation'
import { readHardIronOffsets, type RecordingBugs } from './recording-bugs'
import { turnToHeading, type Velocities } from './velocities'

export type VelocityRecord = VelocityDataV3 | CurrentProfileDataV7

export const repairableRecordTypes: ReadonlySet<string> = new Set([
  VelocityDataV3.className,
  CurrentProfileDataV7.className,
])

const noValue = -32768

export const isRepairable = (record: DataRecord): record is VelocityRecord =>
  repairableRecordTypes.has(record.className)

/** The bytes of the whole repaired record. The record itself is changed too. */
export function repairDataRecord(
  record: DataRecord,
  tree: SensorConfigTree,
  bugs: RecordingBugs,
  compensation?: CompensationEntry,
): Uint8Array {
  if (!isRepairable(record)) throw new Error('Invalid dataset type')
  repairVelocityRecord(record, tree, bugs, compensation)
  const { rawHeader, rawData } = record
  // Must come after the data is changed, since the sum is taken over the repaired bytes.
  rewriteRecordChecksums(rawHeader, DataRecord.calcCheckSum(rawData))
  const bytes = concatBytes([rawHeader, rawData])
  const Type = isFormat3(record) ? VelocityDataV3 : CurrentProfileDataV7
  if (!new Type(bytes).isValid) throw new Error('Invalid data')
  return bytes
}

export function repairVelocityRecord(
  record: VelocityRecord,
  tree: SensorConfigTree,
  bugs: RecordingBugs,
  compensation?: CompensationEntry,
): void {
  // This fault ends the repair here: field, heading and the other cells stay as recorded.
  if (bugs.hasZCellBug) return repairZCellRecord(record)
  if (!bugs.hasBug) return
  // The old heading is needed to undo the recorded turn, so it is read before anything is written.
  const { pitch, roll, heading, magnetometer, magnetometerTemperature } = record
  const orient = record.status.orientation
  const field = correctMagnetometer(
    magnetometer,
    magnetometerTemperature,
    readHardIronOffsets(tree),
    bugs,
    compensation,
  )
  const newHeading = tiltCompensatedHeading(field, pitch, roll, orient)
  const { coordinateSystem, numberOfBeams: nBeams, numberOfCells: nCells } = record.beamsCoordsCells
  // Beam and instrument velocities hold no heading, so they stay; just their heading and field are
  // renewed below.
  if (coordinateSystem === 'ENU' && hasHorizontalVelocities(record)) {
    const settings = { pitch, roll, heading, orient, coordinateSystemUsed: coordinateSystem, nBeams, nCells }
    writeVelocities(record, turnToHeading(record.velocityData, settings, newHeading, tree))
  }
  writeMagnetometer(record, field)
  writeHeading(record, newHeading)
}

/** Puts the first cell of the first two components back. */
export function repairZCellRecord(record: VelocityRecord): void {
  const { coordinateSystem, numberOfCells } = record.beamsCoordsCells
  if (!['ENU', 'XYZ'].includes(coordinateSystem) || !hasHorizontalVelocities(record)) return
  const view = viewOf(record.rawData)
  const first = startOfBlock(record, 'velocityData')
  const second = first + 2 * numberOfCells
  // Both counts are read before either is written, or the first write would destroy one. In earth
  // coordinates 1 and 3 become 3 and -1, in instrument coordinates 3 and 1.
  const [a, b] = [view.getInt16(first, true), view.getInt16(second, true)]
  view.setInt16(first, b, true)
  // In 16 bits the mark for no value is its own negative.
  view.setInt16(second, coordinateSystem === 'ENU' ? -a : a, true)
}

/** Format 3 takes whole counts here and in the magnetometer: they are cut, not rounded. */
export function writeHeading(record: VelocityRecord, degrees: number): void {
  const view = viewOf(record.rawData)
  // Format 3 stores hundredths of a degree: 90 becomes 9000, and 123.456 is cut to 12345.
  if (isFormat3(record)) view.setUint16(24, degrees * 100, true)
  else view.setFloat32(48, degrees, true)
}

export function writeMagnetometer(record: VelocityRecord, { x, y, z }: Vector): void {
  const view = viewOf(record.rawData)
  for (const [axis, value] of [x, y, z].entries()) {
    if (isFormat3(record)) view.setInt16(40 + 2 * axis, value, true)
    else view.setFloat32(104 + 4 * axis, value, true)
  }
}

export function writeVelocities(record: VelocityRecord, rows: Velocities): void {
  const view = viewOf(record.rawData)
  // Format 3 holds the exponent, so -3 gives 0.001; format 7 holds the factor itself.
  const scale = isFormat3(record) ? powerOfTen(record.velocityScaling) : record.velocityScaling
  let offset = startOfBlock(record, 'velocityData')
  for (const row of rows) {
    for (const value of row) {
      // Rounding brings a value such as 0.2 m/s back to exactly 200 counts at a scale of 0.001,
      // where a cut could lose one.
      view.setInt16(offset, Number.isFinite(value) ? Math.round(value / scale) : noValue, true)
      offset += 2
    }
  }
}

/** The two checksums end every header; its own covers that of the data. */
export function rewriteRecordChecksums(header: Uint8Array, dataChecksum: number): void {
  // The order of the two writes matters, because the header's sum runs over the data checksum as
  // well.
  const view = viewOf(header)
  // The second byte tells the header's length: with 10 the sums lie at 6 and 8, otherwise at 8 and
  // 10.
  const end = header[1] === 10 ? 10 : 12
  view.setUint16(end - 4, dataChecksum, true)
  view.setUint16(end - 2, DataRecord.calcCheckSum(header, 0, end - 2), true)
}

const isFormat3 = (record: VelocityRecord) => record.className === VelocityDataV3.className

/** The records of an altimeter or a vertical beam have none. */
const hasHorizontalVelocities = ({ velocityData }: VelocityRecord) =>
  velocityData.length >= 2 && velocityData[0].length > 0

/**
 * The offset matters when the bytes are a part of a larger buffer; the view writes through to the
 * record itself.
 */
const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
