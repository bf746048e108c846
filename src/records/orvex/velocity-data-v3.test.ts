/*
 * Checks velocity records of data format 3, whose configuration word tells which data blocks
 * follow the fixed part. `bytesOf` builds a record from that word, the blocks and a few changes,
 * and `velocity` reads it. The tests cover the fixed part, all blocks in a row, absent and empty
 * blocks, damaged counts, the labels by id and the class that lists the extended status last.
 * Blocks must be given in the order in which the record has them, since nothing in the bytes marks
 * where one begins.
 */
import { describe, expect, test } from 'vitest'
import { f32s, i16s, layOut, u16s, u32s, setFlags } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { decodedDf3Head, df3Head } from './test-df3'
import { VelocityDataV3, VelocityDataV3ExtendedStatusLast } from './velocity-data-v3'

/**
 * The bits of the configuration word that announce a block. Bits 0 to 3 are not among them; they
 * tell which sensors are present.
 */
const included = { stm: 16, velocity: 32, amplitude: 64, correlation: 128, altimeter: 256, rawAltimeter: 512, ast: 1024, ahrs: 4096, percentageGood: 8192, stdDev: 16384 }
/**
 * Adding works like a bitwise or here, because each bit occurs once.
 */
const everything = Object.values(included).reduce((sum, bit) => sum + bit)

/**
 * What a test may change in the fixed part; what it leaves out takes the defaults of `bytesOf`.
 */
interface Change {
  id?: number
  /** Beams, coordinate system and cells. */
  packed?: number
  status?: number
}

/**
 * The default `packed` of 0x2003 means 2 beams, ENU and 3 cells. The extended status at 66 and the
 * status at 68 fill the gap that `df3Head` leaves in front of the ensemble counter at 72.
 */
const bytesOf = (configuration: number, blocks: readonly number[] = [], { id = 22, packed = 0x2003, status = 0 }: Change = {}) =>
  frame(id, layOut(76 + blocks.length, { ...df3Head(), 2: u16s(configuration), 30: u16s(packed), 66: [0xff, 0x3f], 68: u32s(status), 76: blocks }))

const velocity = (...parameters: Parameters<typeof bytesOf>) => new VelocityDataV3(bytesOf(...parameters))

/**
 * The count lies 8 bytes into the block, followed by the sample distance and the samples. Two
 * samples are given and zeros fill up the rest, so `count` has to be at least 2 for the length to
 * fit.
 */
const rawAltimeter = (count: number) => [...new Uint8Array(8), ...u32s(count), ...u16s(251), ...i16s(256, -128), ...new Uint8Array(Math.max(2 * count - 4, 0))]

describe('VelocityDataV3', () => {
  test('decodes the fixed part', () => {
    // Each term puts a value at its first bit, such as 17 at bit 5 for the frequency bin. The last
    // one multiplies, because `8 << 28` would reach the sign bit and turn negative.
    const status = 2 + (17 << 5) + (1 << 10) + (2 << 12) + (1 << 16) + (6 << 18) + (2 << 22) + (7 << 25) + 8 * 2 ** 28
    const record = velocity(15, [], { status })
    const object = record.toObject()
    expect(object).toMatchObject({
      ...decodedDf3Head,
      temperaturePressureSensor: 20,
      ambiguityVelocity: 1.234,
      blanking: 0.5,
      beamsCoordsCells: { numberOfBeams: 2, coordinateSystem: 'ENU', numberOfCells: 3 },
      status: {
        blankingDistanceScalingInCm: true,
        echosounderFrequencyBin: 17,
        boostRunning: true,
        telemetryData: false,
        echosounderIndex: 2,
        activeConfiguration: true,
        lastMeasSkippedDueToLowVoltage: false,
        previousWakeupState: 'Filesystem error',
        autoOrientation: 'Unknown',
        orientation: 'AHRS',
        wakeUpState: 'Unknown',
      },
    })
    // The word 0x80c1 has four bits set, but only two of them have a name in the record.
    expect(setFlags(record.error)).toEqual(['dataRetrievalFIFOError', 'tagErrorBeam4QuadraturePhase'])
    expect(setFlags(record.configuration)).toEqual(['hasPressureSensor', 'hasTemperatureSensor', 'hasCompassSensor', 'hasTiltSensor'])
    expect(setFlags(record.statusExtended)).toHaveLength(9)
    // The stored 50 counts centimetres when bit 1 of the status is set, as above, and millimetres
    // when it isn't: 0.5 m there and 0.05 m here.
    expect(velocity(0).blanking).toBe(0.05)
  })

  test('reads every block where it lies', () => {
    // Each line of the argument is one block, in the order of the bits in `included`. A block read
    // with a wrong length would shift all that follow, so the last one also proves the lengths
    // before it.
    const { stmData, velocityData, amplitudeData, correlationData, altimeterData, astData, altimeterRawData, ahrsData, percentageGoodData, stdDevData } = velocity(everything, [
      ...[...f32s(0.5, 2), ...new Uint8Array(16)],
      ...i16s(1000, -1, -32768, -32767, 0, 12),
      ...[1, 2, 3, 4, 5, 255],
      ...[90, 91, 92, 93, 94, 95],
      ...[...f32s(12.5), ...u16s(8000, 0b10_1001_1010)],
      ...[...f32s(13.5), ...u16s(8000), ...i16s(-250), ...f32s(9.5)],
      ...rawAltimeter(2),
      ...f32s(...Array.from({ length: 16 }, (_, i) => i)),
      ...[100, 50, 0],
      ...[...i16s(10, -20, 30, 1), ...new Uint8Array(24)],
    ])
    expect(stmData).toEqual({ scattering: 0.5, highRange: 2 })
    // The velocity scaling of -3 is a power of ten: 1000 becomes 1 m/s and -32767 becomes -32.767,
    // while -32768 means no value.
    expect(velocityData).toEqual([
      [1, -0.001, -Infinity],
      [-32.767, 0, 0.012],
    ])
    expect(amplitudeData).toEqual([
      [0.5, 1, 1.5],
      [2, 2.5, 127.5],
    ])
    expect(correlationData).toEqual([
      [90, 91, 92],
      [93, 94, 95],
    ])
    // Read from its lowest bit, the status 0b10_1001_1010 has the single bits 0, 1 and 0, then
    // 0011 for 3 beams and 101 for power level 5.
    expect(altimeterData).toEqual({
      altimeterDistance: 12.5,
      altimeterQuality: 8000,
      altimeterStatus: { pitchRollGt5Deg: false, pitchRollGt10Deg: true, hasMultiBeamData: false, numOfAltimeterBeams: 3, powerLevelIndex: 5 },
    })
    // The quality is stored as 8000 in both this block and the one before, but only here is it
    // scaled, to 80.
    expect(astData).toEqual({ astDistance: 13.5, astQuality: 80, astOffset: -0.025, astPressure: 9.5 })
    expect(altimeterRawData).toEqual({ numRawSamples: 2, samplesDistance: 0.0251, dataSamples: [1, -0.5] })
    // The 16 floats count up from 0, so each value names its own position: nine for the matrix,
    // four for the quaternion and three for the gyro.
    const [quaternionW, quaternionX, quaternionY, quaternionZ, gyroX, gyroY, gyroZ] = [9, 10, 11, 12, 13, 14, 15]
    const rotationMatrix = [
      [0, 1, 2],
      [3, 4, 5],
      [6, 7, 8],
    ]
    expect(ahrsData).toEqual({ rotationMatrix, quaternionW, quaternionX, quaternionY, quaternionZ, gyroX, gyroY, gyroZ })
    expect(percentageGoodData).toEqual([100, 50, 0])
    expect(stdDevData).toEqual({ pitch: 0.1, roll: -0.2, heading: 0.3, pressure: 0.001 })
  })

  // 2801 is read as 1400 samples, its half rounded down. The block still takes 2 * 2801 bytes, or
  // the percentages 7, 8 and 9 would not be found behind it.
  test.each([
    [2800, 2800],
    [2801, 1400],
  ])('a raw altimeter block that counts %i samples yields %i, and the next block follows the stored count', (stored, used) => {
    const record = velocity(included.rawAltimeter | included.percentageGood, [...rawAltimeter(stored), 7, 8, 9])
    expect(record.altimeterRawData.numRawSamples).toBe(used)
    expect(record.altimeterRawData.dataSamples).toHaveLength(used)
    expect(record.percentageGoodData).toEqual([7, 8, 9])
  })

  test('gives empty values for absent blocks and for missing beams or cells', () => {
    // Absent blocks of numbers read as an empty list and absent groups as an empty object, so no
    // caller meets `undefined`.
    const object = velocity(0).toObject()
    expect([object.velocityData, object.amplitudeData, object.correlationData, object.percentageGoodData]).toEqual([[], [], [], []])
    expect([object.stmData, object.altimeterData, object.astData, object.altimeterRawData, object.ahrsData, object.stdDevData]).toEqual([{}, {}, {}, {}, {}, {}])
    expect(velocity(included.velocity, [], { packed: 0x0003 }).velocityData).toEqual([])
    // Beams without cells keep their rows, as opposed to cells without beams above.
    expect(velocity(included.velocity, [], { packed: 0x2000 }).velocityData).toEqual([[], []])
  })

  test('damaged counts and short data fail with a range error, never with memory', () => {
    // The count asks for over four thousand million samples. The error has to come before room is
    // made for them, and the block behind fails too because its position depends on that count.
    const countless = velocity(included.rawAltimeter | included.stdDev, [...new Uint8Array(8), ...u32s(0xffff_ffff), 0, 0, 1, 0])
    expect(() => countless.altimeterRawData).toThrow(RangeError)
    expect(() => countless.stdDevData).toThrow(RangeError)
    expect(() => velocity(included.velocity, [1, 2], { packed: 0xffff }).velocityData).toThrow(RangeError)
    // Removes the 10 bytes of the header and keeps 70 bytes of data. Heading and error lie within
    // them, while the status begins at 68 and is cut off. `blanking` fails with it, since its unit
    // depends on the status.
    const short = new VelocityDataV3(frame(22, bytesOf(everything).slice(10, 80)))
    expect([short.heading, short.error.dataRetrievalFIFOError]).toEqual([359.99, true])
    for (const read of [() => short.status, () => short.blanking, () => short.ensembleCounter, () => short.toObject()]) expect(read).toThrow(RangeError)
    // Not even a whole header is there, which makes a record invalid but must not throw on
    // construction.
    for (const bytes of [[], [0xa5], [0xa5, 255, 22]]) expect(new VelocityDataV3(Uint8Array.from(bytes)).isValid).toBe(false)
  })

  // For ids 24, 26, 30 and 31 the axis is the central beam, whatever the packed word says; 21 and
  // 22 take their axes from it.
  test.each([
    [21, 0x3403, 'Burst Velocity DF3', ['X', 'Y', 'Z']],
    [22, 0x2c03, 'Average Velocity DF3', ['Unknown1', 'Unknown2']],
    [24, 0x4803, 'Burst (beam 5)', ['CentralBeam']],
    [26, 0, 'Altimeter Burst Raw', ['CentralBeam']],
    [30, 0, 'Altimeter DF3', ['CentralBeam']],
    [31, 0, 'Altimeter Average Raw', ['CentralBeam']],
  ])('names id %i and its axes', (id, packed, label, axes) => {
    const record = velocity(0, [], { id, packed })
    expect([record.isValid, record.label, record.className, record.coordinateSystemLabels]).toEqual([true, label, 'VelocityDataV3', axes])
  })

  test('some families list the extended status last, with equal values', () => {
    const bytes = bytesOf(included.velocity, i16s(1, 2, 3, 4, 5, 6))
    const [usual, late] = [new VelocityDataV3(bytes), new VelocityDataV3ExtendedStatusLast(bytes)]
    // Equal although the order differs, since `toEqual` ignores it; the two checks below are for
    // the order.
    expect(late.toObject()).toEqual(usual.toObject())
    // Counts from the end, so fields added behind `blanking` or the extended status move this
    // window.
    const order = (record: VelocityDataV3) => Object.keys(record.toObject()).slice(-14, -11)
    expect(order(usual)).toEqual(['statusExtended', 'status', 'blanking'])
    expect(order(late)).toEqual(['status', 'blanking', 'statusExtended'])
    // The export has nested fields under joined names, and 89 is the place of the last one before
    // the blocks. It changes with the number of exported fields in front.
    const lastBeforeBlocks = (type: typeof VelocityDataV3) => Object.keys(type.exportConfig)[89]
    expect([VelocityDataV3, VelocityDataV3ExtendedStatusLast].map(lastBeforeBlocks)).toEqual(['blanking', 'statusExtended_hasExtendedStatus'])
  })
})
