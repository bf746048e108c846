/*
 * Checks the decoding of data format 8 on records put together byte by byte. `measurement` lays a
 * fixed part and the given blocks into a frame, and the sample blocks at the top are shared by the
 * cases. The cases go from the fixed part over all blocks together to blocks of variable length,
 * damaged records, export and the storage schema. The blocks passed to `measurement` must stand in
 * the order of the schema and match the flags, since nothing in the helper checks this.
 */
import { describe, expect, test } from 'vitest'
import { ExportLevel } from '@/records/export-level'
import { columnValueReader, exportedValue } from '@/records/kit'
import { f32s, i16s, layOut, setFlags, u16s, u32s } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { TavrelDataFormat8 } from './tavrel-data-format8'

/**
 * Masks for the flag word at byte 4: the value is 2 to the power of the flag's bit, so `probe` is
 * bit 8 and `seapoint` bit 11.
 */
const bit = { velocity: 1, pressure: 2, euler: 4, probe: 256, echo: 512, rinko: 1024, seapoint: 2048 }

/** The blocks stand 3 bytes behind the fixed part, thus at odd offsets. */
function measurement(included: number, blocks: readonly number[] = [], fixed: Record<number, readonly number[]> = {}) {
  // The fixed part ends at byte 60. The gap makes a decoder fail that ignores the stored offset
  // and looks for the blocks right behind the fixed part.
  const offsetOfData = 63
  // Byte 53 holds bits 8-15 of the status word: 0x0d is 01 in bits 8-9 (XYZ) and 011 in bits 10-12
  // (3 beams). `fixed` is spread after these defaults so that a case can replace them.
  return new TavrelDataFormat8(frame(200, layOut(offsetOfData + blocks.length, { 0: u16s(8, offsetOfData), 4: u32s(included), 53: [0x0d], ...fixed, [offsetOfData]: blocks })))
}

/**
 * 28 bytes: the ambiguity velocity, three velocities, three amplitudes, three correlations. The
 * amplitude 65535 must come out as 655.35, which a signed reading would miss.
 */
const velocity = [...f32s(2.5, 0.5, -0.25, 1.5), ...u16s(65535, 100, 0), ...u16s(10000, 5000, 0)]
/**
 * Two samples for each of three beams, 10 + 12 = 22 bytes. The raw -32768 marks a missing value
 * and is expected as -Infinity.
 */
const probe = [...f32s(0.5, 0.25), ...u16s(2), ...i16s(-32768, -1, 2, 3, 4, 100)]
const echo = [...f32s(1, 0.125, 1e6), ...u16s(3), ...i16s(-32768, 200, -1)]
/**
 * The validity word is 5, binary 101, so bits 0 and 2 are set: concentration and temperature are
 * both valid.
 */
const rinko = [...i16s(-1), 5, 0, ...f32s(250, 12.5)]
/**
 * The validity word is 0xff02, low byte first. Only bit 1 of the two named bits is set, and the
 * full high byte must not disturb them.
 */
const seapoint = [...i16s(0), 2, 0xff, ...f32s(1, 2)]

describe('TavrelDataFormat8', () => {
  test('decodes the fixed part', () => {
    // Byte 52 is 0x21: the low four bits give state 1, the high four the previous state 2. Byte 53
    // is 0x6d, which adds bits 13 and 14 to XYZ and three beams. The nanoseconds lie just below a
    // full second, so the date must end in .999 and not roll over to the next second.
    const record = measurement(0, [], {
      8: u32s(1_700_000_000, 999_999_999, 7),
      20: f32s(4.5, 1500.5, 12.25, 0.5, -3, 30, 40, 25),
      52: [0x21],
      53: [0x6d],
      56: u32s(0x21_8041),
    })
    // No flag is set here, yet group blocks are still expected as objects and `dcmData` as an
    // empty array.
    expect(record.toObject()).toMatchObject({
      isValid: true,
      id: 200,
      version: 8,
      unixTime: 1_700_000_000,
      nanoSeconds: 999_999_999,
      dateTime: new Date('2023-11-14T22:13:20.999Z'),
      ensembleCounter: 7,
      waterTemperature: 4.5,
      soundSpeed: 1500.5,
      batteryVoltage: 12.25,
      Current: 0.5,
      dewPointTemperature: -3,
      cpuTemperature: 30,
      fpgaTemperature: 40,
      rtcTemperature: 25,
      status: { wakeUpState: 'Power on', prevWakeUpState: 'RTC', coordinateSystem: 'XYZ', numberOfBeams: 3, lastMeasureVoltageSkip: true, activeConfiguration: true },
      velocityData: {},
      dcmData: [],
      seapointStmsData: {},
    })
    // 0x218041 has the bits 0, 6, 15, 16 and 21 set, one for each name expected here.
    expect(setFlags(record.error)).toEqual(['dataRetrievalFIFOError', 'fpgaClkLockError', 'tagErrorBeam4QuadraturePhase', 'errorSensorPressure', 'errorSensorMagnetometer'])
    expect([record.label, record.coordinateSystemLabels]).toEqual(['Tavrel DF8', ['X', 'Y', 'Z']])
  })

  test('reads every block where it lies', () => {
    // Consecutive numbers, so that a member read from a neighbour's place shows up as a wrong
    // value.
    const numbers = (count: number, first: number) => Array.from({ length: count }, (_, i) => first + i)
    // 0xfff sets all twelve flags. The blocks add up to 226 bytes, and one wrong length would
    // spoil those that follow it.
    const record = measurement(0xfff, [
      ...velocity,
      ...f32s(1.5, 5),
      ...f32s(350, -2, 3),
      ...f32s(...numbers(9, 1)),
      ...f32s(1, 2, 3, 4),
      ...f32s(...numbers(6, 11)),
      ...f32s(...numbers(5, 21)),
      ...[...i16s(-5), 6, 1, ...f32s(300, 21, 11)],
      ...probe,
      ...echo,
      ...rinko,
      ...seapoint,
    ])
    expect(record.toObject()).toMatchObject({
      velocityData: { ambiguityVelocity: 2.5, velocity: [[0.5], [-0.25], [1.5]], amplitude: [[655.35], [1], [0]], correlation: [[100], [50], [0]] },
      pressureData: { pressure: 15, pressureSensorTemperature: 5 },
      eulerAnglesData: { heading: 350, pitch: -2, roll: 3 },
      dcmData: [
        [1, 2, 3],
        [4, 5, 6],
        [7, 8, 9],
      ],
      quaternionsData: { w: 1, x: 2, y: 3, z: 4 },
      rawCompassData: { magnetometer: { x: 11, y: 12, z: 13 }, accelerometer: { x: 14, y: 15, z: 16 } },
      rawAHRSData: { gyro: { x: 21, y: 22, z: 23 }, figureOfMerit: 24, imuTemperature: 25 },
      pyroscienceAquaphoxData: {
        status: -5,
        validity: { dissolvedOxygenConcentrationValid: false, oxygenVolumeFractionValid: true, sampleTemperatureValid: true },
        dissolvedOxygenConcentration: 300,
        oxygenVolumeFraction: 21,
        sampleTemperature: 11,
      },
      probeCheckData: {
        blanking: 0.5,
        sampleDistance: 0.25,
        nSamplesPerBeam: 2,
        probeAmplitude: [
          [-Infinity, -0.01],
          [0.02, 0.03],
          [0.04, 1],
        ],
      },
      echosounderData: { blanking: 1, binSize: 0.125, frequency: 1e6, nSamplesPerBeam: 3, echoAmplitude: [[-Infinity, 2, -0.01]] },
      rinkoEcData: { status: -1, validity: { dissolvedOxygenConcentrationValid: true, sampleTemperatureValid: true }, dissolvedOxygenConcentration: 250, sampleTemperature: 12.5 },
      seapointStmsData: { status: 0, validity: { sSignalValid: false, rSignalValid: true }, sSignal: 1, rSignal: 2 },
    })
    // With every block there, an export path that yields undefined points to no member of the
    // record.
    const missing = Object.values(TavrelDataFormat8.exportConfig).filter(({ path }) => exportedValue(record, path) === undefined)
    expect(missing).toEqual([])
  })

  test('finds the blocks behind those whose length they state themselves', () => {
    // The probe check has no samples and takes 10 bytes, the echo sounder 14 + 2 * 3 = 20, so the
    // RINKO block starts 30 bytes behind the first block.
    const record = measurement(bit.probe | bit.echo | bit.rinko, [...f32s(1, 1), ...u16s(0), ...echo, ...rinko])
    expect(record.probeCheckData.probeAmplitude).toEqual([[], [], []])
    expect(record.rinkoEcData.sampleTemperature).toBe(12.5)
    expect([record._probeCheckDataLength, record._echosounderDataLength, record._nEchoSamplesPerBeam, record._seapointStmsDataLength]).toEqual([10, 20, 3, 0])
  })

  test('shows three beams at most, for the pressure lies behind them', () => {
    // 0x1c puts 111 into bits 10-12, which announces seven beams; only three rows may come out.
    const { velocityData } = measurement(bit.velocity | bit.pressure, [...velocity, ...f32s(9, 9)], { 53: [0x1c] })
    expect([velocityData.velocity, velocityData.amplitude, velocityData.correlation].map(rows => rows?.length)).toEqual([3, 3, 3])
  })

  test('fails with a range error where a damaged record ends', () => {
    // The probe check claims 65535 samples, or 10 + 6 * 65535 = 393220 bytes, but only two bytes
    // follow its count. The velocity in front stays readable, while the Seapoint block would start
    // far behind the end.
    const record = measurement(bit.velocity | bit.probe | bit.seapoint, [...velocity, ...f32s(1, 1), ...u16s(65535), 1, 2])
    expect(record.velocityData.ambiguityVelocity).toBe(2.5)
    expect(() => record.probeCheckData).toThrow(RangeError)
    expect(() => record.seapointStmsData).toThrow(RangeError)
    expect(() => new TavrelDataFormat8(frame(200, [1])).toObject()).toThrow(RangeError)
  })

  test('exports the members of whole blocks, and none of a block that is cut or absent', () => {
    // Only 4 of the 8 pressure bytes are there. The pressure itself would be readable, but export
    // asks for the whole block and gives undefined.
    const record = measurement(bit.velocity | bit.pressure, [...velocity, ...f32s(1.5)])
    const paths = ['velocityData.velocity', 'pressureData.pressure', 'eulerAnglesData.heading']
    expect(paths.map(path => columnValueReader(record, path)(record))).toEqual([[[0.5], [-0.25], [1.5]], undefined, undefined])
  })

  test('exports in the order of the schema', () => {
    const entries = Object.values(TavrelDataFormat8.exportConfig)
    // Counts the exported entries of the whole schema, so it has to change whenever an exported
    // field is added or removed.
    expect(entries).toHaveLength(104)
    expect(
      entries
        .filter(({ level }) => level === ExportLevel.basic)
        .map(({ name }) => name)
        .join(' '),
    ).toBe(
      'dateTime ensembleCounter waterTemperature soundSpeed batteryVoltage coordinateSystem velocityDataAmbiguityVelocity vel amp corr pressureDataPressure ' +
        'pressureDataPressureSensorTemperature eulerAnglesDataHeading eulerAnglesDataPitch eulerAnglesDataRoll echosounderDataBlanking echosounderDataBinSize ' +
        'echosounderDataFrequency echosounderDataNSamplesPerBeam echosounderDataEchoAmplitude',
    )
    // Every entry carries the same `order`, so the sequence checked above comes from the entries'
    // own positions and not from this number.
    expect(new Set(entries.map(({ order }) => order))).toEqual(new Set([9999]))
  })

  test('describes the sample axes of the blocks that are there', () => {
    // 50 is the length of the time axis and 10 its chunk length, as the shapes below show.
    const schema = measurement(bit.velocity | bit.probe, [...velocity, ...probe]).toStorageSchema(50, 10)
    expect(schema.velocityData).toHaveProperty('velocity', {
      data_type: 'float32',
      shape: [3, 50, 1],
      chunk_shape: [3, 10, 1],
      attributes: { dimensions: ['beam', 'time', 'cell'], exportName: 'vel', unit: 'm/s', level: 1, beamLabels: ['X', 'Y', 'Z'], lastDimStartStepCount: [0, 0, 1] },
    })
    // Taken from the block itself: blanking 0.5, sample distance 0.25 and 2 samples.
    expect(schema.probeCheckData).toHaveProperty('probeAmplitude.attributes.lastDimStartStepCount', [0.5, 0.25, 2])
    expect(schema).not.toHaveProperty('echosounderData')
  })
})
