/*
 * Checks the decoding of current profiles in data format 5 against bytes laid out by hand.
 * `fixedPart` gives the fields at their offsets, and `profile` appends the data blocks and wraps
 * it all in a record. The tests go from the fixed fields to the five blocks, then to labels and
 * axes, and end with data too short for what they announce.
 */
import { describe, expect, test } from 'vitest'
import { f32s, i16s, layOut, u16s, u32s, setFlags } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { TavrelDataFormat5 } from './tavrel-data-format5'

/**
 * The keys are byte offsets into the data. The 0xff at byte 7 lies right behind `includedData`,
 * which is one byte wide, and would show up as extra flags if more were read. The clock counts
 * years from 1900 and months from 0, and its last word has units of 100 µs: 30 s and 12345 units
 * make 31.2345 s, which splits into 31.234 s and 500 µs.
 */
const fixedPart = (beams: number, cells: number, system = 0) => ({
  0: [1, 0x30, ...u16s(186), 0x11, 0x43, 0x09, 0xff, 0, 0, ...u32s(4_000_000_000)],
  14: [124, 0, 15, 13, 5, 30, ...u16s(12345)],
  22: f32s(1500.5, 4.25, 100.5, 359.5, -1.5, 2.5, 0.25, 0.5, 0.75, 1),
  62: [beams, system, ...u16s(cells), ...f32s(0.5, 0.25), 60, 99, ...f32s(12.5, 20.5, 21.5, 22.5)],
  92: [...i16s(1, -2, 3), ...f32s(0.5, -0.5, 1), ...f32s(2.5, 2 ** -10, -20)],
  122: [0x0c, 0x80, ...u32s(0x5643_0009)],
  146: [...f32s(0.5, 90, 110.5), ...u16s(60), ...f32s(10), ...u16s(1), ...f32s(11), ...u16s(2), ...f32s(12), ...u16s(3), ...f32s(13), ...u16s(4)],
})

/**
 * The blocks begin at 186, the value that `fixedPart` also writes as the offset of the data.
 */
const profile = (blocks: readonly number[], beams = 2, cells = 2, system = 0, id = 85) =>
  new TavrelDataFormat5(frame(id, layOut(186 + blocks.length, { ...fixedPart(beams, cells, system), 186: blocks })))

/**
 * The flags of a cell whose mask is 0; the expectations below switch on single ones.
 */
const passed = { fish: false, correlation: false, pressure: false, sidelobe: false, percentageGood: false, binMapping: false, tilt: false, overall: false }

describe('TavrelDataFormat5', () => {
  test('decodes the fixed part', () => {
    // 2 beams of 2 cells need 8 bytes of velocity, 4 of amplitude, 4 of correlation, 2 of
    // percentages and 4 of quality, 22 in all.
    const record = profile(new Array<number>(22).fill(0))
    expect(record.toObject()).toMatchObject({
      isValid: true,
      offsetOfData: 186,
      instrumentConfig: { pressureSensor: true, rechargeBattery: true, compass: false, nSlantedBeams: 3, nTotBeams: 4 },
      serialNumber: 4_000_000_000,
      dateTime: new Date('2024-01-15T13:05:31.234Z'),
      microSeconds: 500,
      soundSpeed: 1500.5,
      temperature: 4.25,
      pressure: 100.5,
      heading: 359.5,
      pitch: -1.5,
      roll: 2.5,
      stdDevData: { pressure: 0.25, heading: 0.5, pitch: 0.75, roll: 1 },
      beamsCoordsCells: { numberOfBeams: 2, coordinateSystem: 'ENU', numberOfCells: 2 },
      cellSize: 0.5,
      blanking: 0.25,
      nominalCorrelation: 60,
      batteryPercentage: 99,
      batteryVoltage: 12.5,
      pressureSensorTemperature: 20.5,
      magnetometerTemperature: 21.5,
      realTimeClockTemperature: 22.5,
      magnetometer: { x: 1, y: -2, z: 3 },
      accelerometer: { x: 0.5, y: -0.5, z: 1 },
      ambiguityVelocity: 2.5,
      powerLevel: -20,
      status: { isAvgdData: true, inAir: true, activeConfiguration: false, prevWakeUpState: 'RTC alarm', autoOrientation: 'Unknown', orientation: 'Unknown', wakeUpState: 'Unknown' },
      avgDepthSpeed: 0.5,
      avgDepthDirection: 90,
      absPressure: 110.5,
      numAvgPings: 60,
      altimeterDistance: 10,
      altimeterQuality: 1,
      altimeterDistanceBeam1: 11,
      altimeterQualityBeam1: 2,
      altimeterDistanceBeam2: 12,
      altimeterQualityBeam2: 3,
      altimeterDistanceBeam3: 13,
      altimeterQualityBeam3: 4,
    })
    // The byte 0x09 has bits 0 and 3 set. Amplitude, correlation and quality are thus not
    // announced, which the next test relies on.
    expect(setFlags(record.includedData)).toEqual(['velocityIncluded', 'percentageGoodIncluded'])
    // The bytes 0x0c and 0x80 form the word 0x800c, with bits 2, 3 and 15 set.
    expect(setFlags(record.error)).toEqual(['emptyLateFIFO', 'dataRetrievalSamplesMissing', 'tagErrorBeam4QuadraturePhase'])
  })

  test('reads all five blocks, whatever the record says to include', () => {
    const record = profile([...i16s(2000, -1, -32768, 0), 1, 2, 3, 4, 90, 91, 92, 93, 100, 50, 0x22, 1, 1, 0])
    // The scaling of the record is 2 ** -10, so 2000 becomes 1.953125 and -1 becomes
    // -0.0009765625, both exact in binary. The value -32768 is not scaled but read as missing.
    expect(record.velocityData).toEqual([
      [1.953125, -0.0009765625],
      [-Infinity, 0],
    ])
    expect(record.amplitudeData).toEqual([
      [0.5, 1],
      [1.5, 2],
    ])
    expect(record.correlationData).toEqual([
      [90, 91],
      [92, 93],
    ])
    expect(record.percentageGoodData).toEqual([100, 50])
    // The masks are 0x0122 and 0x0001. `overall` is true for both, though the second sets none of
    // the other flags.
    expect(record.qualityData).toEqual([
      { ...passed, fish: true, sidelobe: true, binMapping: true, overall: true },
      { ...passed, overall: true },
    ])
    // Without beams the first three blocks take no bytes, so the percentages of the two cells move
    // to the front and the masks follow them.
    const withoutBeams = profile([100, 50, 2, 0, 0, 0], 0)
    expect([withoutBeams.velocityData, withoutBeams.percentageGoodData, withoutBeams.qualityData]).toEqual([[], [100, 50], [{ ...passed, fish: true, overall: true }, passed]])
  })

  test('names both kinds and their axes', () => {
    expect([profile([], 3, 0, 1).label, profile([], 3, 0, 1).coordinateSystemLabels]).toEqual(['Burst DF5', ['X', 'Y', 'Z']])
    expect([profile([], 2, 0, 3, 86).label, profile([], 2, 0, 3, 86).coordinateSystemLabels]).toEqual(['Average DF5', ['Unknown1', 'Unknown2']])
    // An id outside the valid ones makes the record invalid, and its label falls back to the class
    // name.
    expect([profile([], 0, 0, 0, 21).isValid, profile([], 0, 0, 0, 21).label]).toEqual([false, 'TavrelDataFormat5'])
  })

  test('short and damaged data fail with a range error', () => {
    // 150 bytes end right behind `avgDepthSpeed`, which takes 146 to 149. Fields are read on
    // demand, so the record can be built and only the fields behind the end fail.
    const short = new TavrelDataFormat5(frame(86, layOut(186, fixedPart(1, 1)).subarray(0, 150)))
    expect(short.avgDepthSpeed).toBe(0.5)
    for (const read of [() => short.avgDepthDirection, () => short.toObject()]) expect(read).toThrow(RangeError)
    // The velocities alone would take 2 * 255 * 65535 = 33,422,850 bytes, and there are none. The
    // percentages fail too, as they lie behind the three blocks sized by beams.
    const countless = profile([], 255, 65535)
    expect(() => countless.velocityData).toThrow(RangeError)
    expect(() => countless.percentageGoodData).toThrow(RangeError)
  })
})
