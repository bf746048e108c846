/*
 * Checks the record classes against bytes laid out by offset and framed with a record id. A table
 * first runs the shared expectations over twelve classes: validity, label, number of columns,
 * export order and failure on damaged data. The later tests fill records with distinct values, so
 * that a field read from a wrong offset shows up as a wrong number. Many also cut the data short
 * or set unnamed bits, to fix what throws, what reads as unset and what is ignored.
 */
import { describe, expect, test } from 'vitest'
import { ExportLevel } from '@/records/export-level'
import { exportedValue, type RecordType } from '@/records/kit'
import { f32s, f64s, i16s, layOut, u16s, u32s, setFlags } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { AdcpData } from './adcp-data'
import { AhrsDataV1, AhrsDataV2, InsDataV2 } from './ahrs-data'
import { AltimeterData } from './altimeter-data'
import { BottomTrackData } from './bottom-track-data'
import { CurrentProfileData } from './current-profile-data'
import { FastPressureData } from './fast-pressure-data'
import { FieldCalibrationData } from './field-calibration-data'
import { ImuData } from './imu-data'
import { MagnetometerData } from './magnetometer-data'
import { StringData } from './string-data'
import { WaterTrackData } from './water-track-data'

/** Data that begins with the common part, whose time is 2023-11-14 22:13:20.5. */
const data = (length: number, offsetOfData: number, pieces: Parameters<typeof layOut>[1], version = 1) =>
  layOut(length, { 0: [version, offsetOfData, 0xff], 4: u32s(1_700_000_000, 500_000), ...pieces })

/**
 * Consecutive whole numbers, which a 32-bit float holds exactly, so they can be compared without
 * tolerance: `floats(3, 31)` is 31, 32, 33.
 */
const floats = (count: number, first = 1) => Array.from({ length: count }, (_, i) => first + i)

/**
 * The last number counts the export entries and must change with the fields. Each flag and each
 * axis is an entry, a matrix or block is one: the magnetometer has 6 common ones, 4 flags and 3
 * axes, so 13.
 */
const classes: [label: string, type: RecordType, id: number, columns: number][] = [
  ['IMU', ImuData, 130, 25],
  ['Magnetometer', MagnetometerData, 135, 13],
  ['Field Calibration', FieldCalibrationData, 139, 16],
  ['FastPressure', FastPressureData, 150, 7],
  ['Altimeter', AltimeterData, 170, 16],
  ['Bottom Track', BottomTrackData, 180, 49],
  ['Water Track', WaterTrackData, 190, 49],
  ['Current Profile', CurrentProfileData, 192, 18],
  ['ADCP', AdcpData, 193, 33],
  ['AHRS', AhrsDataV1, 210, 21],
  ['AHRS', AhrsDataV2, 210, 21],
  ['INS', InsDataV2, 220, 42],
]

test.each(classes)('a damaged %s record fails with a range error, a whole one exports its date first', (label, type, id, columns) => {
  // 300 bytes are enough for the longest fixed layout, that of INS, which ends at 40 + 172 = 212.
  const whole = new type(frame(id, data(300, 40, {})))
  expect(whole).toMatchObject({ isValid: true, label })
  expect(whole.toObject()).toMatchObject({ flags: { isSystemClock: true }, dateTime: new Date('2023-11-14T22:13:20.500Z') })

  const entries = Object.values(type.exportConfig)
  expect(entries).toHaveLength(columns)
  // Sorting is stable, so `timeStamp` stays ahead of `microSeconds` although both have order -1;
  // `dateTime` has -2 and comes before them.
  const written = entries.filter(({ level, path }) => level > ExportLevel.hide && exportedValue(whole, path) !== undefined).sort((a, b) => a.order - b.order)
  expect(written.slice(0, 3).map(({ name }) => name)).toEqual(['dateTime', 'timeStamp', 'microSeconds'])

  // In turn: an empty record, one whose variable part would start beyond its end, no bytes at all,
  // a single byte, and a frame cut off in the middle. The 13 bytes of the second hold the whole
  // common part, so there the failure comes from the fields of the type itself.
  for (const bytes of [frame(id, []), frame(id, data(13, 255, {})), new Uint8Array(0), new Uint8Array([0xa5]), frame(id, data(300, 40, {})).subarray(0, 50)]) {
    // Construction stands outside the expectation because it must succeed even on damaged bytes;
    // only reading the fields throws.
    const damaged = new type(bytes)
    expect(() => damaged.toObject()).toThrow(RangeError)
  }
})

// Fractions of a millisecond are cut, not rounded, so 999,999 µs give .999. Microseconds beyond a
// second carry over, and the largest seconds value is read as unsigned.
test.each([
  [0, 0, '1970-01-01T00:00:00.000Z'],
  [1, 999_999, '1970-01-01T00:00:01.999Z'],
  [1, 1_500_000, '1970-01-01T00:00:02.500Z'],
  [0xffffffff, 0, '2106-02-07T06:28:15.000Z'],
])('%i s and %i µs are a date', (seconds, microSeconds, expected) => {
  // The piece at 4 replaces the default time, since the given pieces are spread last.
  const record = new FastPressureData(frame(150, data(20, 16, { 4: u32s(seconds, microSeconds) })))
  expect(record.dateTime.toISOString()).toBe(expected)
})

describe('AdcpData', () => {
  // The fixed fields end at byte 96 and the blocks start at 100, where `offsetOfData` points. The
  // defaults set bits that have no name, to show that they are ignored.
  const adcp = (cells: number, blocks: readonly number[], configuration = 0x07, status = 0xff) =>
    new AdcpData(
      frame(
        193,
        data(100 + blocks.length, 100, {
          16: u32s(4_000_000_000),
          20: [configuration, status],
          24: f32s(1500, 4.5, 1.25, 0.5, 0.25),
          44: u16s(cells),
          48: f32s(1, 2, 3),
          60: f64s(10.123456789, -59.5),
          76: f32s(4, 5, 6, 7, 8),
          100: blocks,
        }),
      ),
    )

  test('decodes all fields, the blocks by component', () => {
    // Two cells make six velocities in 12 bytes, then six quality bytes, two per component.
    // Velocities are stored in thousandths, and the lowest number, -32768, comes out as -Infinity.
    const record = adcp(2, [...i16s(1000, -1, -32768, 32767, 5, 6), 0xc0, 0x3f, 1, 2, 4, 8])
    const none = { lowAmplitude: false, lowCorrelation: false, amplitudeSpike: false, beyondSurfaceBottom: false, sidelobeInterference: false, velocitySpike: false }
    expect(record.toObject()).toMatchObject({
      serialNumber: 4_000_000_000,
      configuration: { coordinateSystem: 'NED' },
      soundSpeed: 1500,
      temperature: 4.5,
      pressure: 1.25,
      cellSize: 0.5,
      blankingDistance: 0.25,
      numberOfCells: 2,
      positionX: 1,
      positionY: 2,
      positionZ: 3,
      longitude: 10.123456789,
      latitude: -59.5,
      roll: 4,
      pitch: 5,
      heading: 6,
      depth: 7,
      altitude: 8,
      velocityData: [
        [1, -0.001],
        [-Infinity, 32.767],
        [0.005, 0.006],
      ],
    })
    // 0xc0 sets only the two unnamed bits, 0x3f all six named ones.
    expect(record.qcData[0]).toEqual([none, Object.fromEntries(Object.keys(none).map(name => [name, true]))])
    expect(record.qcData.slice(1).map(cells => cells.flatMap(setFlags))).toEqual([
      ['lowAmplitude', 'lowCorrelation'],
      ['amplitudeSpike', 'beyondSurfaceBottom'],
    ])
    expect(record.coordinateSystemLabels).toEqual(['North', 'East', 'Down'])
    // Eight bits are set, but bit 5 has no name.
    expect(setFlags(record.status)).toHaveLength(7)
  })

  test('has three empty rows without cells', () => {
    // The low two bits of 0xfc are 0, which is Vehicle, and 0x20 is the unnamed bit of the status.
    const record = adcp(0, [], 0xfc, 0x20)
    expect([record.velocityData, record.qcData]).toEqual([
      [[], [], []],
      [[], [], []],
    ])
    expect(record.coordinateSystemLabels).toEqual(['VehicleX', 'VehicleY', 'VehicleZ'])
    expect(setFlags(record.status)).toEqual([])
  })

  test('reads missing quality as none, but fails for missing velocities', () => {
    // The single quality byte belongs to the first component; the other two are missing and read
    // as unset.
    expect(adcp(1, [...i16s(1, 2, 3), 1]).qcData.map(([cell]) => cell.lowAmplitude)).toEqual([true, false, false])
    // 65,535 cells would need 393,210 bytes of velocities, and only 6 are there.
    expect(() => adcp(0xffff, i16s(1, 2, 3)).velocityData).toThrow(RangeError)
  })
})

describe('CurrentProfileData', () => {
  // A whole record has 48 + 12 + 6 + 6 = 72 bytes. The data is shortened before framing, so the
  // frame fits what is left.
  const profile = (length: number, configuration = 0xfd) =>
    new CurrentProfileData(
      frame(
        192,
        data(72, 48, {
          20: [configuration],
          24: f32s(1500, 4.5, 1.25, 0.5, 0.25),
          44: [...u16s(2), ...i16s(-2), ...i16s(1500, -32768, 3, 4, 5, 6), 2, 4, 6, 8, 10, 255, 100, 99, 98, 97, 96, 95],
        }).subarray(0, length),
      ),
    )

  test('decodes the three blocks', () => {
    const record = profile(72)
    expect(record.toObject()).toMatchObject({
      configuration: { coordinateSystem: 'Beam' },
      cellSize: 0.5,
      blankingDistance: 0.25,
      ambiguityVelocity: -2,
      velocityData: [
        [1.5, -Infinity],
        [0.003, 0.004],
        [0.005, 0.006],
      ],
      amplitudeData: [
        [1, 2],
        [3, 4],
        [5, 127.5],
      ],
      correlationData: [
        [100, 99],
        [98, 97],
        [96, 95],
      ],
    })
    // Code 2 means ENU in the ADCP record but has no name in this one.
    expect([record, profile(72, 2)].map(r => r.coordinateSystemLabels[0])).toEqual(['Beam1', 'Unknown1'])
  })

  test('fails block by block where the data ends', () => {
    // One byte short: the amplitudes end at 66 and are complete, the correlations lack their last
    // value.
    const record = profile(71)
    expect(record.amplitudeData).toHaveLength(3)
    expect(() => record.correlationData).toThrow(RangeError)
  })
})

describe('attitude and navigation', () => {
  // Holds the quality measures of both versions at once, bytes at 25 and 26 and floats at 28 and
  // 32. The status at 76 replaces the twentieth float, so 20 is expected nowhere.
  const pieces = (offset: number) => ({
    16: u32s(77),
    24: [2, 200, 100, 0, ...f32s(0.5, 0.25)],
    [offset]: f32s(...floats(24)),
    [offset + 76]: [0xff, 0, 0, 0],
    [offset + 96]: f64s(59.9, 10.5),
    [offset + 120]: f32s(...floats(13, 31)),
  })

  const attitude = {
    serialNumber: 77,
    status: {},
    error: {},
    operationMode: 2,
    operationModeString: 'Regular AHRS mode',
    ahrsData: {
      roll: 1,
      pitch: 2,
      heading: 3,
      quaternionW: 4,
      quaternionX: 5,
      quaternionY: 6,
      quaternionZ: 7,
      rotationMatrix: [
        [8, 9, 10],
        [11, 12, 13],
        [14, 15, 16],
      ],
    },
    declination: 17,
    depth: 18,
  }

  test('the versions keep their quality measures in different places', () => {
    // Cut to 108 bytes, 36 + 72, which is exactly where the depth ends.
    const bytes = frame(210, data(208, 36, pieces(36)).subarray(0, 108))
    expect(new AhrsDataV1(bytes).toObject()).toMatchObject({ ...attitude, fomAhrs: 200, fomFc1: 100 })
    const record = new AhrsDataV2(bytes)
    expect(record.toObject()).toMatchObject({ ...attitude, fomAhrs: 0.5, fomFc1: 0.25 })
    // The empty group is cached, so a second read returns the same object.
    expect(record.status).toBe(record.status)
  })

  test.each([36, 40])('navigation follows the attitude from offset %i', offset => {
    // Two offsets prove that the fields move with `offsetOfData`; the last one, the turn rate,
    // ends 172 bytes after it.
    const record = new InsDataV2(frame(220, data(offset + 172, offset, pieces(offset))))
    expect(record.toObject()).toMatchObject({
      ...attitude,
      fomAhrs: 0.5,
      fomIns: 19,
      statusIns: { latLonIsValid: true },
      courseOverGround: 21,
      temperature: 22,
      pressure: 23,
      altitude: 24,
      latitude: 59.9,
      longitude: 10.5,
      positionNed: { x: 31, y: 32, z: 33 },
      velocityNed: { x: 34, y: 35, z: 36 },
      velocityVehicle: { x: 37, y: 38, z: 39 },
      speedOverGround: 40,
      turnRate: { x: 41, y: 42, z: 43 },
    })
  })

  test('an attitude block that does not fit fails as a whole', () => {
    // The rotation matrix ends at 36 + 64 = 100, one byte too far. The angles before it are
    // present but cannot be read either, as the group is read in one go.
    const record = new AhrsDataV2(frame(210, data(99, 36, {})))
    expect(record.isValid).toBe(true)
    expect(() => record.ahrsData).toThrow(RangeError)
  })
})

describe('single sensors', () => {
  test('the status of the measurement unit skips the bits between', () => {
    const imu = (status: number) => new ImuData(frame(130, data(48, 20, { 12: u32s(status), 20: f32s(...floats(7)) })))
    expect(imu(0xffffffff).toObject()).toMatchObject({ accelerometer: { x: 1, y: 2, z: 3 }, gyro: { x: 4, y: 5, z: 6 }, temperature: 7 })
    expect(setFlags(imu(0xffffffff).status)).toHaveLength(12)
    expect(setFlags(imu(1 << 16).status)).toEqual([])
    // Bits 15 and 26 are the first named bit after the gap and the last one.
    expect(setFlags(imu((1 << 15) | (1 << 26)).status)).toEqual(['hasChecksumError', 'hasAccelerometerFailure'])
  })

  test('the magnetometer and its calibration', () => {
    // The status is little-endian, so 0xe0 in its fourth byte sets bits 29 to 31. NaN and infinity
    // pass through unchanged.
    const magnetometer = new MagnetometerData(frame(135, data(28, 16, { 12: [0, 0, 0, 0xe0], 16: f32s(0.5, NaN, -Infinity) })))
    expect(magnetometer.magnetometer).toEqual({ x: 0.5, y: NaN, z: -Infinity })
    expect(setFlags(magnetometer.status)).toEqual(['dvlActive', 'dvlAcousticsActive', 'dvlTransmitterActive'])

    const calibration = new FieldCalibrationData(frame(139, data(84, 16, { 12: [1], 16: f32s(...floats(17)) })))
    expect(calibration.toObject()).toMatchObject({
      status: { pointUsedInEstimation: true },
      hardIron: { x: 1, y: 2, z: 3 },
      softIronMatrix: [
        [4, 5, 6],
        [7, 8, 9],
        [10, 11, 12],
      ],
      newPoint: { x: 13, y: 14, z: 15 },
      fom: 16,
      coverage: 17,
    })
    // The matrix adds its 3 by 3 shape after the record dimension, both in the array and in its
    // chunks.
    expect(calibration.toStorageSchema(10, 5).softIronMatrix).toMatchObject({ shape: [10, 3, 3], chunk_shape: [5, 3, 3] })
  })

  test('a status that ends early is not set, a value that does fails', () => {
    // Only two of the four status bytes exist; they still give bits 0 and 15, and the rest count
    // as unset.
    const record = new ImuData(frame(130, data(14, 16, { 12: [1, 0x80] })))
    expect(setFlags(record.status)).toEqual(['isValid', 'hasChecksumError'])
    expect(() => record.gyro).toThrow(RangeError)
  })

  test('the altimeter', () => {
    // All fields here have fixed offsets, so `offsetOfData` can point at the very end.
    const bytes = data(42, 42, { 12: u32s(0xffffffff), 16: u32s(0xffffffff), 24: f32s(1500, 4.5, 1.25, 12.5), 40: [0xff, 0xff] })
    const record = new AltimeterData(frame(170, bytes, 12))
    expect(record.toObject()).toMatchObject({ serialNumber: 0xffffffff, soundSpeed: 1500, temperature: 4.5, pressure: 1.25, altimeterDistance: 12.5, altimeterQuality: 65535 })
    expect(setFlags(record.status)).toEqual(['altimeterDistanceValid', 'altimeterQualityValid', 'pressureValid', 'temperatureValid'])
  })
})

test('bottom and water track differ in their ids and in one description only', () => {
  // Five status bits are set but four names are expected, so one of the bits is unnamed. The 25
  // floats fill bytes 24 to 123.
  const bytes = data(124, 124, { 12: u32s(0x3_8201), 16: u32s(77), 24: f32s(...floats(25)) })
  const [bottom, water] = [new BottomTrackData(frame(180, bytes)), new WaterTrackData(frame(190, bytes))]
  const { id: _id, ...object } = bottom.toObject()
  expect(object).toMatchObject({ serialNumber: 77, error: {}, isValid: true })
  expect(Object.values(object).slice(-25)).toEqual(floats(25))
  expect(bottom).toMatchObject({ velocityBeam1: 4, distanceBeam1: 7, fomBeam1: 10, dtBeam1: 13, timeVelBeam1: 16, velocityX: 19, fomX: 22, dtXYZ: 25 })
  expect(setFlags(bottom.status)).toEqual(['beam1VelocityValid', 'xVelocityValid', 'pressureValid', 'temperatureValid'])
  expect(water.toObject()).toMatchObject(object)

  const differing = Object.keys(BottomTrackData.exportConfig).filter(key => BottomTrackData.exportConfig[key].description[0] !== WaterTrackData.exportConfig[key].description[0])
  expect(differing).toEqual(['dtBeam1', 'dtBeam2', 'dtBeam3'])
  // A wrong id does not throw: the record is marked invalid and its label falls back to the class
  // name.
  expect(new WaterTrackData(frame(180, bytes))).toMatchObject({ isValid: false, label: 'WaterTrackData' })
})

test('a text record has no common part', () => {
  // The text starts at the first byte; the zero bytes and the line feed do not appear in the
  // result.
  const record = new StringData(frame(160, [0x4f, 0, 0x4b, 0, 0x0a]))
  expect(record).toMatchObject({ isValid: true, string: 'OK', label: 'String Data', className: 'StringData' })
})
