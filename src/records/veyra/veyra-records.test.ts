/*
 * Checks the bottom-track and echosounder records against byte images built by hand. Each group
 * has a builder that lays pieces at fixed offsets over a valid head, wraps them in a frame and
 * constructs the record. The tests then compare decoded values, block positions and failures.
 * Counts and flags are passed separately from the block bytes, so a test can announce more data
 * than it supplies.
 */
import { describe, expect, test } from 'vitest'
import { f32s, i16s, i32s, layOut, u16s, u32s, setFlags } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { decodedDf3Head, df3Head } from '@/records/orvex/test-df3'
import { DF20BottomTrackV1 } from './df20-bottom-track'
import { DF20BottomTrackV9 } from './df20-bottom-track-v9'
import { EchosounderDataV3 } from './echosounder-data-v3'
import { EchosounderRawData } from './echosounder-raw-data'

/**
 * Sets bit 21 and gives the three codes above it the values 2, 6 and 4. The tables have no name
 * for these, so all three must come out as Unknown instead of failing.
 */
const status = (1 << 21) + (2 << 22) + (6 << 25) + 4 * 2 ** 28
const decodedStatus = { wakeUpState: 'Unknown', orientation: 'Unknown', autoOrientation: 'Unknown', activeConfigurationIsBt1: true }

/**
 * Pieces are spread last and replace a default at the same offset completely. The default 0x2c05
 * at 30 splits into 2 beams (bits 12-15), coordinate system 3 (bits 10-11), which has no name, and
 * 5 cells (bits 0-9).
 */
const bottomTrack = (configuration: number, blocks: readonly number[], pieces: Record<number, readonly number[]> = {}) =>
  frame(23, layOut(78 + blocks.length, { ...df3Head(2), 2: u16s(configuration), 30: u16s(0x2c05), 70: u32s(status), 78: blocks, ...pieces }))

describe('DF20BottomTrackV1', () => {
  // The byte 0xfb is -5 as a signed number, so one stored step is 0.00001 m/s.
  const velocityScalingMinus5 = { 60: [0xfb] }

  test('decodes the fixed part behind the longer ambiguity velocity', () => {
    const record = new DF20BottomTrackV1(bottomTrack(0, []))
    expect(record.toObject()).toMatchObject({
      ...decodedDf3Head,
      offsetOfData: 78,
      beamsCoordsCells: { numberOfBeams: 2, coordinateSystem: 'Unknown', numberOfCells: 5 },
      blanking: 0.05,
      ambiguityVelocity: 3_000_001.234,
      status: decodedStatus,
      velocityData: [],
      distanceData: [],
      figureOfMeritData: [],
      ahrsData: {},
    })
    // Three bits are set in the shared head, but only two of them have names, and only those are
    // reported.
    expect(setFlags(record.error)).toEqual(['dataRetrievalFIFOError', 'tagErrorBeam4QuadraturePhase'])
    expect([record.label, record.coordinateSystemLabels]).toEqual(['Bottom Track', ['Unknown1', 'Unknown2']])
  })

  test('reads the blocks that are there', () => {
    // 0x0720 sets bits 5, 8, 9 and 10, so all four blocks are present. For two beams they start at
    // 78, 86, 94 and 98.
    const full = new DF20BottomTrackV1(bottomTrack(0x0720, [...i32s(12345, -1), ...i32s(1500, -2), ...u16s(7, 65535), ...f32s(...Array.from({ length: 16 }, (_, i) => i))], velocityScalingMinus5))
    expect(full).toMatchObject({ velocityData: [0.12345, -0.00001], distanceData: [1.5, -0.002], figureOfMeritData: [7, 65535], ahrsData: { quaternionW: 9, gyroZ: 15 } })
    // Lengths count elements, not bytes: the AHRS block has 16 floats in 64 bytes. The common
    // blocks take 16 bytes, so the version's own data begin at 94.
    expect(full).toMatchObject({ _velocityDataLength: 2, _distanceDataLength: 2, _figureOfMeritDataLength: 2, _ahrsDataLength: 16, _commonBottomTrackDataPos: 78 + 16 })
    expect(setFlags(full.configuration)).toEqual(['hasVelocityData', 'hasDistanceData', 'hasFigureOfMeritData', 'hasAhrsData'])
    // Without velocities the distances must be read from 78, where the velocities would otherwise
    // lie.
    const distanceOnly = new DF20BottomTrackV1(bottomTrack(0x0100, i32s(1500, 2500)))
    expect([distanceOnly.velocityData, distanceOnly.distanceData]).toEqual([[], [1.5, 2.5]])
    // The AHRS flag is set, but 8 bytes cannot hold 16 floats.
    expect(() => new DF20BottomTrackV1(bottomTrack(0x0400, i32s(1, 2))).ahrsData).toThrow(RangeError)
  })
})

describe('DF20BottomTrackV9', () => {
  // The pieces overwrite version, offset of data, packed beam byte, cell count and cell size. Bits
  // 20 and 3 are added to the status to tell the flags of this version from their neighbours.
  const track = (configuration: number, blocks: readonly number[], packed = 0x48, cells = 3) =>
    new DF20BottomTrackV9(bottomTrack(configuration, blocks, { 0: [9, 78], 30: [packed, 0], 32: [...u16s(cells, 1500), 0, 120], 70: u32s(status + (1 << 20) + 0b01000) }))
  // 160 bytes in all: 8 floats, 12 two-byte integers and 26 floats. The last floats run from 0.5
  // in steps of 1, so a field read from the wrong place shows a wrong number.
  const auxiliary = [...f32s(1, 2, 3, 4, 5, 6, 7, 8), ...i16s(1000, -1000, 0, 1), ...u16s(1, 2, 3, 65535), ...i16s(-2000, 0, 0, 0), ...f32s(...Array.from({ length: 26 }, (_, i) => i + 0.5))]

  test('decodes its own fixed part', () => {
    // The four zero bytes are the unknownData of two beams, which is read although no
    // configuration bit is set.
    const record = track(0, [0, 0, 0, 0])
    // toMatchObject demands every key it is given, so one that this record does not show has to be
    // taken out of the shared expectation.
    const { nominalCorrelation: _, ...common } = decodedDf3Head
    expect(record.toObject()).toMatchObject({
      ...common,
      version: 9,
      beamsCoords: { coordinateSystem: 'XYZ', numberOfBeams: 2 },
      numberOfCells: 3,
      cellSize: 1.5,
      temperaturePressureSensor: 20,
      ambiguityVelocity: 3_000_001.234,
      status: { ...decodedStatus, blankingDistanceScaling: true, imuGyroClip: false, imuMagClip: true, imuAccelerometerClip: false },
      unknownData: [0, 0],
      velocityData: [],
      windowData: [],
      amplitudeData: [],
      btAux: {},
    })
    expect(record.label).toBe('Bottom Track 199')
  })

  test('reads every block where it lies', () => {
    const window = (first: number) => [...u16s(first, 2, 3, 450), ...f32s(0.5, 1, 1.5, 2)]
    // 0x0fe0 sets the seven bits 5 to 11. The blocks follow in the order read, with unknownData
    // first and the auxiliary block last.
    const record = track(0x0fe0, [
      ...u16s(1, 2),
      ...i32s(12345, -1),
      ...u32s(0xffff_ffff, 1500),
      ...window(10),
      ...window(20),
      ...[1, 2, 3, 4, 5, 6],
      ...[50, 100, 150, 200, 0, 1],
      ...i16s(-1, 5),
      ...auxiliary,
    ])
    const scores = { end: 2, windowCandidates: 3, TxPulseLength: 4.5, lengthScore: 0.5, distanceScore: 1, correlationScore: 1.5, totalScore: 2 }
    expect(record).toMatchObject({
      unknownData: [1, 2],
      velocityData: [0.12345, -0.00001],
      distanceData: [4294967.295, 1.5],
      windowData: [
        { start: 10, ...scores },
        { start: 20, ...scores },
      ],
      amplitudeData: [
        [0.5, 1, 1.5],
        [2, 2.5, 3],
      ],
      correlationData: [
        [1, 2, 3],
        [4, 0, 0.02],
      ],
      fomData: [-1, 5],
      btAux: {
        noiseFloor: [1, 2, 3, 4],
        filterDepth: [5, 6, 7, 8],
        filteredVelocity: [1, -1, 0, 0.001],
        detectionBits: [1, 2, 3, 65535],
        waterTrackVelocity: [-2, 0, 0, 0],
        absorptionCoefficient: 0.5,
        transducerDiameter: [1.5, 2.5, 3.5, 4.5],
        velocityCorrectionFactor: [5.5, 6.5, 7.5, 8.5],
        PTPOffsetFromMaster: 9.5,
        confidenceValue: [10.5, 11.5, 12.5, 13.5],
        D0: [14.5, 15.5, 16.5, 17.5],
        predictionError: [18.5, 19.5, 20.5, 21.5],
        S_sm: [22.5, 23.5, 24.5, 25.5],
      },
    })
  })

  test('the auxiliary block is read when it is there, and missed only when it is announced', () => {
    // With no beams the blocks before it are empty, so the auxiliary block starts right at 78. Its
    // 160 bytes are enough to have it read without its flag; one byte fewer gives an empty object,
    // or a range error once bit 11 announces it.
    expect(track(0, auxiliary, 0).btAux.noiseFloor).toEqual([1, 2, 3, 4])
    expect(track(0, auxiliary.slice(1), 0).btAux).toEqual({})
    expect(() => track(0x0800, auxiliary.slice(1), 0).btAux).toThrow(RangeError)
    expect(() => track(0x0040, [], 0xe0, 65535).amplitudeData).toThrow(RangeError)
  })
})

describe('EchosounderDataV3', () => {
  // The head without an argument has the two-byte ambiguity velocity, so the status lies at 68 and
  // the data at 76, two bytes earlier than in the bottom track.
  const echogram = (cells: number, blocks: readonly number[]) =>
    new EchosounderDataV3(frame(28, layOut(76 + blocks.length, { ...df3Head(), 30: u16s(cells), 52: u16s(5000), 68: u32s(0), 76: blocks })))

  test('decodes the amplitudes, whatever the configuration says', () => {
    expect(echogram(3, i16s(-32768, 32767, 0)).toObject()).toMatchObject({
      ...decodedDf3Head,
      configuration: { hasEchosounderData: false },
      ambiguityVelocity: 5,
      numberOfCells: 3,
      echosounderFrequency: 500_000,
      echosounderData: [-327.68, 327.67, 0],
    })
    expect(echogram(0, []).echosounderData).toEqual([])
    // The count uses all 16 bits. If only the low ten counted, as in DF20BottomTrack, 0x1c02 would
    // give 2 cells.
    expect(echogram(0x1c02, []).numberOfCells).toBe(7170)
    expect(() => echogram(0x1c02, []).echosounderData).toThrow(RangeError)
  })
})

describe('EchosounderRawData', () => {
  // Month 12 counts from zero and so rolls over into January 2025. The 12345 are units of 100
  // microseconds, which makes 30 s into 31.234 s with 500 microseconds left.
  const head = { 0: [1, 32, 124, 12, 1, 0, 0, 30, ...u16s(12345), 0x81, 0x80], 12: u32s(0xfa8d_1232), 16: u32s(200_456) }
  const echo = (count: number, samples: readonly number[], id = 35, headerSize: 10 | 12 = 12) =>
    new EchosounderRawData(frame(id, layOut(32 + samples.length, { ...head, 20: u32s(count, 15), 28: f32s(62500), 32: samples }), headerSize))

  test.each([10, 12] as const)('decodes the complex samples behind a header of %i bytes', headerSize => {
    const record = echo(2, i32s(-(2 ** 31), 0, 2 ** 31 - 1, 1), 36, headerSize)
    expect(record.toObject()).toMatchObject({
      isValid: true,
      dateTime: new Date('2025-01-01T00:00:31.234Z'),
      microSeconds: 500,
      serialNumber: 200_456,
      numberOfComplexSamples: 2,
      startSampleIndex: 15,
      rawSampleRate: 62500,
      status: {
        wakeUpState: 'Unknown',
        orientation: 'DOWN',
        autoOrientation: 'Auto3D',
        prevWakeUpState: 'RTC alarm',
        lastMeasLowVoltageSkip: 0,
        activeConfiguration: 1,
        echoIndex: 1,
        telemetryData: 0,
        boostRunning: 0,
        echoFreqBin: 17,
        imuGyrClip: 1,
        imuMagClip: 0,
        imuAccClip: 0,
        bdScaling: 1,
      },
      echosounderRawData: [
        [-1, 0],
        [0.9999999995343387, 2 ** -31],
      ],
    })
    expect(setFlags(record.error)).toEqual(['dataRetrievalFIFOError', 'tagErrorBeam4QuadraturePhase'])
    expect([record.label, record.className]).toEqual(['Echo Sounder Raw Tx', 'EchosounderRawData'])
    // Identity, not equality, shows that the status is decoded once and then kept.
    expect(record.status).toBe(record.status)
  })

  test('damaged counts and short data fail with a range error, never with memory', () => {
    expect(echo(0, []).echosounderRawData).toEqual([])
    expect(() => echo(0xffff_ffff, i32s(1, 2)).echosounderRawData).toThrow(RangeError)
    // In 14 bytes the error word at 10 still fits, but the four-byte status at 12 does not.
    const short = new EchosounderRawData(frame(35, layOut(14, { 10: [1] })))
    expect(short.error.dataRetrievalFIFOError).toBe(true)
    expect(() => short.status).toThrow(RangeError)
  })
})
