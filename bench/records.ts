/*
 * Builds a recording of 40,000 records in memory and times five ways through it: a plain sum of
 * its words, framing with checksums, framing with record objects, and reading the basic columns by
 * export path and by handwritten getters. The recording is made once and shared by all five, which
 * must leave it unchanged. The runs take turns and their medians become ratios, so the limits do
 * not depend on how fast the machine is. A ratio under its limit sets the exit code.
 */
import { wordChecksum } from '@/base/checksums'
import { RecordFramer, type TakeRecord } from '@/records/framing'
import { ExportLevel } from '@/records/export-level'
import { OrvexDataRecord, exportedValue } from '@/records/kit'
import { frame } from '@/records/kit/test-frame'
import { createDataset } from '@/records/lookup'
import { CurrentProfileDataV7 } from '@/records/profile/current-profile-data-v7'

// Reading a recording of average velocity records, measured against plain loops over the same bytes in the same run.

const beams = 4
const cells = 20
const rounds = 15
const chunkSize = 64 * 1024

function averageVelocityRecord(seed: number): Uint8Array {
  // The mask keeps the filling bytes under 128, so no velocity read from them is negative or the
  // marker -32768. The length is the 160 bytes before the blocks and 4 bytes for each of 4 × 20
  // cells: two for velocity, one for amplitude, one for correlation.
  const data = new Uint8Array(160 + 4 * beams * cells).map((_, i) => (i * 31 + seed * 7) & 127)
  const view = new DataView(data.buffer)
  view.setUint16(2, 160, true)
  // One bit for each block that is present, in the order in which the blocks follow each other.
  view.setUint32(8, 0b111, true)
  // Year since 1900, month from 0, day, hour, minute, second: 15 June 2024, 12:30:10.
  data.set([124, 5, 15, 12, 30, 10], 24)
  // Beams at 76, and cells at 78 as two bytes with the low one first, which is why 20 is followed
  // by 0.
  data.set([beams, 2, cells, 0], 76)
  view.setFloat32(132, 0.001, true)
  return frame(38, data)
}

const oneRecord = averageVelocityRecord(1)
const recording = new Uint8Array(oneRecord.length * 40_000)
// The seed changes the content but not the length, so record i begins at i times the length. Both
// decoders step through the recording by that rule.
for (let i = 0; i < 40_000; i++) recording.set(averageVelocityRecord(i), i * oneRecord.length)

/** Keeps results alive, so that nothing measured is optimised away. */
let sink = 0

function sumPlainly() {
  // A view of 16-bit words needs an even number of bytes; 40,000 records of equal length give that
  // whatever the length is.
  const words = new Uint16Array(recording.buffer)
  let sum = 0
  for (let i = 0; i < words.length; i++) sum = (sum + words[i]) & 0xffff
  sink += sum
}

function readAll(take: TakeRecord) {
  const framer = new RecordFramer()
  for (let start = 0; start < recording.length; start += chunkSize) {
    // Chunks are cut without regard to where records begin, as they would come from a file, so the
    // framer also has to join what a cut has divided.
    framer.append(recording.subarray(start, start + chunkSize), take)
  }
}

function frameAndVerify() {
  let valid = 0
  readAll((header, record) => {
    const isSound = wordChecksum(record.subarray(header.header_size)) === header.data_checksum
    if (isSound) valid++
    return isSound
  })
  // A count that is off means that work was skipped, and the time would say nothing.
  if (valid !== 40_000) throw new Error(`${valid} valid records`)
}

function buildRecords() {
  let valid = 0
  readAll((header, record) => {
    const { isValid } = createDataset(header.id, header.version, record)
    if (isValid) valid++
    return isValid
  })
  if (valid !== 40_000) throw new Error(`${valid} valid records`)
}

/**
 * Both decoders go through this one list, so they differ just in how they get at a value.
 */
const basicPaths = Object.values(CurrentProfileDataV7.exportConfig)
  .filter(({ level }) => level >= ExportLevel.basic)
  .map(({ path }) => path)

function decodeByPath() {
  for (let start = 0; start < recording.length; start += oneRecord.length) {
    const record = new CurrentProfileDataV7(recording.subarray(start, start + oneRecord.length))
    for (const path of basicPaths) if (exportedValue(record, path) !== undefined) sink++
  }
}

function decodeByHand() {
  for (let start = 0; start < recording.length; start += oneRecord.length) {
    const record = new HandWritten(recording.subarray(start, start + oneRecord.length))
    for (const path of basicPaths) if (valueAt(record, path) !== undefined) sink++
  }
}

function valueAt(record: HandWritten, path: string): unknown {
  // A path without a dot names a getter directly. One like stdDevData.pressure is followed part by
  // part, and the getter builds its object anew for each such path.
  if (!path.includes('.')) return record[path as keyof HandWritten]
  return path
    .split('.')
    .reduce<unknown>((value, part) => (value as Record<string, unknown> | undefined)?.[part], record)
}

/** The same fields as one would write them without the table. */
class HandWritten extends OrvexDataRecord {
  #blockStart(index: number) {
    const view = this._dataView
    const size = view.getUint8(76) * view.getUint16(78, true)
    const included = view.getUint32(8, true)
    let start = view.getUint16(2, true)
    // Bytes of each block in order, of which just the included ones before the wanted block count.
    // With 4 × 20 cells and all three present, velocity starts at 160, amplitude at 160 + 160 =
    // 320 and correlation at 320 + 80 = 400.
    const lengths = [2 * size, size, size, view.getUint16(78, true), 2 * view.getUint16(78, true)]
    for (let i = 0; i < index; i++) if (included & (1 << i)) start += lengths[i]
    return start
  }
  #has(bit: number) {
    return (this._dataView.getUint32(8, true) & (1 << bit)) !== 0
  }
  get dateTime() {
    const view = this._dataView
    // The field counts tenths of a millisecond, and the rest is cut off: 5678 becomes 567 ms.
    const milliseconds = Math.trunc(view.getUint16(30, true) / 10)
    const [year, month, day] = [view.getUint8(24), view.getUint8(25), view.getUint8(26)]
    const time = [view.getUint8(27), view.getUint8(28), view.getUint8(29)] as const
    return new Date(Date.UTC(1900 + year, month, day, ...time, milliseconds))
  }
  get temperature() {
    return this._dataView.getFloat32(36, true)
  }
  get pressure() {
    return this._dataView.getFloat32(40, true)
  }
  get heading() {
    return this._dataView.getFloat32(48, true)
  }
  get pitch() {
    return this._dataView.getFloat32(52, true)
  }
  get roll() {
    return this._dataView.getFloat32(56, true)
  }
  get stdDevData() {
    const view = this._dataView
    return {
      pressure: view.getFloat32(60, true),
      heading: view.getFloat32(64, true),
      pitch: view.getFloat32(68, true),
      roll: view.getFloat32(72, true),
    }
  }
  get batteryVoltage() {
    return this._dataView.getFloat32(88, true)
  }
  get velocityData() {
    const matrix: number[][] = []
    // Without its bit the block takes no room in the record, and reading on would take the next
    // block's bytes for velocities.
    if (!this.#has(0)) return matrix
    const view = this._dataView
    const scale = view.getFloat32(132, true)
    const [rows, columns] = [view.getUint8(76), view.getUint16(78, true)]
    let position = this.#blockStart(0)
    for (let row = 0; row < rows; row++) {
      const values: number[] = []
      for (let column = 0; column < columns; column++) {
        const count = view.getInt16(position, true)
        // -32768 marks a cell without a value. Scaled by 0.001 it would become -32.768 and look
        // like a measurement.
        values.push(count === -32768 ? -Infinity : count * scale)
        position += 2
      }
      matrix.push(values)
    }
    return matrix
  }
  get amplitudeData() {
    const matrix: number[][] = []
    if (!this.#has(1)) return matrix
    const view = this._dataView
    const [rows, columns] = [view.getUint8(76), view.getUint16(78, true)]
    let position = this.#blockStart(1)
    for (let row = 0; row < rows; row++) {
      const values: number[] = []
      // Half a unit for each count: 120 becomes 60.
      for (let column = 0; column < columns; column++) values.push(view.getUint8(position++) * 0.5)
      matrix.push(values)
    }
    return matrix
  }
  get correlationData() {
    const matrix: number[][] = []
    if (!this.#has(2)) return matrix
    const view = this._dataView
    const [rows, columns] = [view.getUint8(76), view.getUint16(78, true)]
    let position = this.#blockStart(2)
    for (let row = 0; row < rows; row++) {
      const values: number[] = []
      for (let column = 0; column < columns; column++) values.push(view.getUint8(position++))
      matrix.push(values)
    }
    return matrix
  }
  get percentageGoodData(): number[] {
    return []
  }
  get qualityData(): object[] {
    return []
  }
}

/** The median of rounds that take turns, so that a busy moment of the machine hits all of them. */
function medianTimes(runs: (() => void)[]): number[] {
  const times = runs.map((): number[] => [])
  for (let round = 0; round < rounds; round++) {
    runs.forEach((run, i) => {
      const start = performance.now()
      run()
      times[i].push(performance.now() - start)
    })
  }
  // Index 15 >> 1 = 7 is the middle of the fifteen sorted times.
  return times.map(list => list.sort((a, b) => a - b)[rounds >> 1])
}

const [plain, framed, built, byPath, byHand] = medianTimes([
  sumPlainly,
  frameAndVerify,
  buildRecords,
  decodeByPath,
  decodeByHand,
])

/**
 * Each ratio is the time of the yardstick over the time of the measured way, so higher is better:
 * 8 ms for the plain sum and 16 ms for framing give 0.5, which passes 0.4.
 */
const results = [
  { what: 'framing, both checksums verified, against a plain sum', ratio: plain / framed, atLeast: 0.4 },
  { what: 'the same with record objects built', ratio: plain / built, atLeast: 0.15 },
  { what: 'basic columns by export path, against hand-written getters', ratio: byHand / byPath, atLeast: 0.8 },
]
console.log(
  `Records: ${(recording.length / 1e6).toFixed(0)} MB, plain sum ${(recording.length / plain / 1e6).toFixed(2)} GB/s`,
)
for (const { what, ratio, atLeast } of results) {
  const verdict = ratio >= atLeast ? 'ok' : 'TOO SLOW'
  console.log(`  ${what}: ${(ratio * 100).toFixed(0)} % (at least ${atLeast * 100} %) ${verdict}`)
  // Setting the exit code lets the remaining lines still be printed, where process.exit would stop
  // at once.
  if (ratio < atLeast) process.exitCode = 1
}
if (sink === 0) process.exitCode = 1
