/*
 * Builds average-profile records byte by byte and checks what the decoder reads back from them.
 * The helper `profile` writes a fixed part of 164 bytes, appends the block bytes it is given and
 * wraps the result under record id 38. Single tests then vary the included bits, the block bytes
 * or the counts of beams and cells. They cover decoding, block positions, absent blocks, axis
 * names, truncated data and the choice of export columns.
 */
import { describe, expect, test } from 'vitest'
import { ExportLevel } from '@/records/export-level'
import { exportedValue } from '@/records/kit'
import { frame } from '@/records/kit/test-frame'
import { CurrentProfileDataV7 } from './current-profile-data-v7'

const offsetOfData = 164
/**
 * Values of the included bits. The altimeter bit has no bytes of its own in the record, and 64,
 * the recharge bit, is left out.
 */
const blocks = { velocity: 1, amplitude: 2, correlation: 4, percentageGood: 8, quality: 16, altimeter: 32, ctd: 128 }
const stm = 256

/** The fixed part, with 2 beams and 3 cells, followed by the bytes of the blocks. */
function profile(included: number, blockBytes: readonly number[] = [], change?: (view: DataView) => void) {
  const data = new Uint8Array(offsetOfData + blockBytes.length)
  const view = new DataView(data.buffer)
  // The literals below set few bits, so that a shifted bit number shows: 0x4311 gives bits 0 and
  // 4, 3 slanted beams and 4 beams in total.
  view.setUint8(1, 0x40)
  view.setUint16(2, offsetOfData, true)
  view.setUint32(4, 0x4311, true)
  view.setUint32(8, included, true)
  view.setUint32(12, 0x8000_0001, true)
  // Second word of the 8-byte validity mask: its bits 0 and 5 are flags 32 and 37.
  view.setUint32(16, 0b10_0001, true)
  view.setUint32(20, 4_000_000_000, true)
  data.set([124, 0, 15, 12, 30, 10], 24)
  // 12345 counts of 100 µs are 1234 whole milliseconds, which carry 10 s on to 11.234 s, and 5
  // counts left over, read as 500 µs.
  view.setUint16(30, 12345, true)
  const floats = { 32: 1500.5, 36: 4.25, 40: 100.5, 44: 110.5, 48: 359.5, 52: -1.5, 56: 2.5, 72: 0.5, 84: 0.25, 120: -9 }
  for (const [offset, float] of Object.entries(floats)) view.setFloat32(Number(offset), float, true)
  data.set([2, 0, 3, 0], 76)
  view.setFloat32(132, 2 ** -10, true)
  view.setUint32(140, 0x8021, true)
  // From the low end: bits 0 and 3 set, previous wake-up state 0, auto orientation 3, orientation
  // 5, wake-up state 15.
  view.setUint32(144, 0xf530_0009, true)
  view.setUint16(156, 60, true)
  data.set(blockBytes, offsetOfData)
  // Runs last, so a change can overwrite the defaults before the record is constructed.
  change?.(view)
  return new CurrentProfileDataV7(frame(38, data))
}

/**
 * Little-endian 16-bit counts 1024, -1024, -32768, 512, 0 and 2048; scaled by 2 ** -10 they give
 * 1, -1, no value, 0.5, 0 and 2.
 */
const velocity = [0, 4, 0, 0xfc, 0, 0x80, 0, 2, 0, 0, 0, 8]

describe('CurrentProfileDataV7', () => {
  test('decodes the fixed part', () => {
    const record = profile(0)
    expect(record.toObject()).toMatchObject({
      isValid: true,
      instrumentType: 0x40,
      instrumentConfig: { pressureSensor: true, temperatureSensor: false, rechargeBattery: true, nSlantedBeams: 3, nTotBeams: 4 },
      validData: { serialNumber: true, depthAverageDirection: true, numAvgdPings: true, stmValues: true, ctdPressure: false },
      serialNumber: 4_000_000_000,
      dateTime: new Date('2024-01-15T12:30:11.234Z'),
      microSeconds: 500,
      soundSpeed: 1500.5,
      temperature: 4.25,
      pressure: 100.5,
      absPressure: 110.5,
      heading: 359.5,
      pitch: -1.5,
      roll: 2.5,
      stdDevData: { pressure: 0, heading: 0, pitch: 0, roll: 0.5 },
      beamsCoordsCells: { numberOfBeams: 2, coordinateSystem: 'ENU', numberOfCells: 3 },
      blanking: 0.25,
      accelerometer: { x: 0, y: -9, z: 0 },
      error: { dataRetrievalFIFOError: true, sensorReadFailure: true, tagErrorBeam4QuadraturePhase: true, dataRetrievalOverflow: false },
      status: { isAvgdData: true, inAir: true, prevWakeUpState: 'Bad power', autoOrientation: 'AHRS3D', orientation: 'DOWN', wakeUpState: 'Unknown' },
      numAvgPings: 60,
    })
    expect([record.label, record.className]).toEqual(['Average Velocity DF7', 'CurrentProfileDataV7'])
  })

  test('reads every block where it lies, behind those that are there', () => {
    // Bits 5 and 6 are set too but add no bytes, so the seven floats for CTD and STM follow the
    // quality masks directly.
    const all = profile(0x1ff, [
      ...velocity,
      ...[10, 11, 12, 13, 14, 15],
      ...[90, 91, 92, 93, 94, 95],
      ...[100, 50, 0],
      ...[1, 0, 2, 2, 0, 0],
      ...new Uint8Array(new Float32Array([1, 2, 3, 4, 5, 6, 7]).buffer),
    ])
    expect(all.velocityData).toEqual([
      [1, -1, -Infinity],
      [0.5, 0, 2],
    ])
    expect(all.amplitudeData).toEqual([
      [5, 5.5, 6],
      [6.5, 7, 7.5],
    ])
    expect(all.correlationData).toEqual([
      [90, 91, 92],
      [93, 94, 95],
    ])
    expect(all.percentageGoodData).toEqual([100, 50, 0])
    const passed = { fish: false, correlation: false, pressure: false, sidelobe: false, percentageGood: false, binMapping: false, tilt: false, overall: false }
    // The mask 1 sets a bit without a name, which still counts for `overall`; the bytes 2, 2 set
    // bits 1 and 9.
    expect(all.qualityData).toEqual([{ ...passed, overall: true }, { ...passed, fish: true, tilt: true, overall: true }, passed])
    expect(all.ctdData).toEqual({ conductivity: 1, temperature: 2, pressure: 3 })
    expect(all.stmData).toEqual({ scattering: 4, highRange: 5, stdDevScattering: 6, stdDevHighRange: 7 })

    // Six amplitude bytes, then 16 for STM. Room reserved for the altimeter would push the STM
    // read past the end.
    const amplitudeOnly = profile(blocks.amplitude | blocks.altimeter | stm, [1, 2, 3, 4, 5, 6, ...new Uint8Array(16)])
    expect(amplitudeOnly.amplitudeData).toEqual([
      [0.5, 1, 1.5],
      [2, 2.5, 3],
    ])
    expect(amplitudeOnly.stmData).toEqual({ scattering: 0, highRange: 0, stdDevScattering: 0, stdDevHighRange: 0 })
    expect([amplitudeOnly._velocityDataLength, amplitudeOnly._amplitudeDataLength]).toEqual([0, 6])
  })

  test('gives empty values for absent blocks', () => {
    const { velocityData, amplitudeData, correlationData, percentageGoodData, qualityData, ctdData, stmData } = profile(0)
    expect([velocityData, amplitudeData, correlationData, percentageGoodData, qualityData]).toEqual([[], [], [], [], []])
    expect([ctdData, stmData]).toEqual([{}, {}])
  })

  test('names the axes by the coordinate system', () => {
    const labels = (beams: number, system: number) =>
      profile(0, [], view => {
        view.setUint8(76, beams)
        view.setUint8(77, system)
      }).coordinateSystemLabels
    // Five beams still give four names, as the table holds no more.
    expect(labels(5, 0)).toEqual(['East', 'North', 'Up', 'Up2'])
    expect(labels(2, 3)).toEqual(['Unknown1', 'Unknown2'])
  })

  test('fails with a range error where a damaged record ends, never with memory', () => {
    // Little-endian, this writes 255 beams, system 0 and 65535 cells: a velocity block of
    // 33,422,850 bytes in a record that ends after its fixed part.
    const record = profile(blocks.velocity | blocks.quality | blocks.ctd, [], view => view.setUint32(76, 0xffff00ff, true))
    expect(() => record.velocityData).toThrow(RangeError)
    expect(() => record.ctdData).toThrow(RangeError)
    expect(() => record.toObject()).toThrow(RangeError)
    expect(new CurrentProfileDataV7(frame(38, [1, 2])).includedData.velocityIncluded).toBe(false)
  })

  test('exports what the record holds, the date first', () => {
    const columns = (record: CurrentProfileDataV7, level: ExportLevel) =>
      Object.values(CurrentProfileDataV7.exportConfig)
        .filter(entry => entry.level >= level)
        .filter(entry => {
          // Absent blocks show up as an empty list, or as undefined for a field inside an absent
          // group.
          const value = exportedValue(record, entry.path)
          return value !== undefined && !(Array.isArray(value) && value.length === 0)
        })
        .sort((a, b) => a.order - b.order)
        .map(({ name }) => name)
    const scalars = 'dateTime temperature pressure heading pitch roll stdDevDataPressure stdDevDataHeading stdDevDataPitch stdDevDataRoll batteryVoltage'
    expect(columns(profile(blocks.velocity, velocity), ExportLevel.basic).join(' ')).toBe(`${scalars} vel`)
    // 31 sets the five lowest bits; 33 bytes are 12 + 6 + 6 + 3 + 6.
    expect(columns(profile(31, new Array<number>(33).fill(0)), ExportLevel.basic).join(' ')).toBe(`${scalars} vel amp corr pgd qualityData`)
    // Of 134 columns, 5 belong to the list blocks and 7 to the CTD and STM fields, which leaves
    // the 122 of the fixed part.
    expect(columns(profile(0), ExportLevel.hide)).toHaveLength(134 - 5 - 7)
  })
})
