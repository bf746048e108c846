/*
 * Builds GNSS records from hand-laid bytes and compares what the class decodes, labels and exports
 * with literal values. One 124-byte data part serves twice: whole for the full decode, and cut
 * short to show where reads begin to fail. Layout offsets count from the first data byte, since
 * `frame` supplies the header.
 */
import { describe, expect, test } from 'vitest'
import { ExportLevel } from '@/records/export-level'
import { exportedValue } from '@/records/kit'
import { i16s, i32s, layOut, u16s, u32s } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { GnssData } from './gnss-data'

/**
 * Bytes 18 to 31 and 110 to 115 belong to no field and hold 0xee, so a read that strays there
 * shows up. 4,000,000,000 exceeds the signed 32-bit range and so tells unsigned reads from signed
 * ones.
 */
const fix = layOut(124, {
  0: [1, 18, 0xf4, 0xff],
  4: [124, 0, 15, 12, 30, 45, ...u16s(1234)],
  12: [...u16s(65535), ...i16s(-150, 250)],
  18: new Array<number>(14).fill(0xee),
  32: u32s(500_000_000),
  36: [...u16s(2024), 1, 15, 12, 30, 46, 0xf5],
  44: u32s(25),
  48: i32s(-7),
  52: [4, 0xb5, 0x5f, 12],
  56: i32s(105_000_000, -1, 9, -2000),
  72: u32s(4_000_000_000, 1500),
  80: i32s(-9, 20, 30, 40, -12_345_678),
  100: u32s(50, 4_000_000_000),
  108: u16s(150),
  110: new Array<number>(6).fill(0xee),
  116: [...i32s(100_000), ...i16s(-1234), ...u16s(40000)],
})

describe('GnssData', () => {
  test('decodes every field', () => {
    const record = new GnssData(frame(65, fix))
    // The clock counts years from 1900 and months from 0: 124 and 0 give January 2024. Its 1234
    // units of 100 µs split into 123 ms in `dateTime` and 400 in `microSeconds`.
    expect(record.toObject()).toEqual({
      isValid: true,
      checkSumOk: true,
      headerSize: 10,
      id: 65,
      family: 0x30,
      dataSize: 124,
      version: 1,
      offsetOfData: 18,
      includedData: { compassIncluded: true, accelerometerIncluded: false },
      year: 124,
      month: 0,
      day: 15,
      hour: 12,
      minutes: 30,
      seconds: 45,
      microSeconds100: 1234,
      dateTime: new Date('2024-01-15T12:30:45.123Z'),
      microSeconds: 400,
      heading: 655.35,
      pitch: -1.5,
      roll: 2.5,
      gpsTimeOfWeek: 500_000_000,
      yearUtc: 2024,
      monthUtc: 1,
      dayUtc: 15,
      hourUtc: 12,
      minuteUtc: 30,
      secondUtc: 46,
      validFlags: { validDate: true, validTime: false, fullyResolved: true, validMagneticDeclination: false },
      timeAccuracy: 25,
      nanoSecond: -7,
      fixType: 'GNSS + dead reckoning combined',
      fixStatusFlags: { gnssFixOk: true, differentialSolution: false, powerSaveModeState: 'Inactive', headingValid: true, carrierSolution: 'Fixed solution' },
      fixStatusFlagsAdditional: { confirmedAvailable: false, confirmedDate: true, confirmedTime: false },
      numberOfSatellites: 12,
      longitude: 10.5,
      latitude: -1e-7,
      heightAboveEllipsoid: 0.009000000000000001,
      heightAboveSeaLevel: -2,
      horizontalAccuracy: 4_000_000,
      verticalAccuracy: 1.5,
      velocityNorth: -0.009000000000000001,
      velocityEast: 0.02,
      velocityDown: 0.03,
      groundSpeed: 0.04,
      headingOfMotions: -123.45678,
      speedAccuracy: 0.05,
      headingAccuracy: 40_000,
      positionDOP: 1.5,
      headingVehicle: 1,
      magneticDeclination: -1.234,
      magneticDeclinationAccuracy: 400,
    })
    expect(record.label).toBe('GNSS Data')
  })

  test('names unknown codes by their number', () => {
    // With 0xff, the three-bit code reads 7 and the two-bit code 3.
    const { fixType, fixStatusFlags } = new GnssData(frame(65, layOut(124, { 52: [255, 0xff] })))
    expect([fixType, fixStatusFlags.powerSaveModeState, fixStatusFlags.carrierSolution]).toEqual(['Unknown (255)', 'Unknown (7)', 'Unknown (3)'])
  })

  test('reads a short record as far as it goes', () => {
    const of = (length: number) => new GnssData(frame(65, fix.subarray(0, length)))
    // The last field takes bytes 122 and 123, so one missing byte fails the whole object.
    expect(() => of(123).toObject()).toThrow(RangeError)
    expect(of(54).fixStatusFlags.gnssFixOk).toBe(true)
    expect(() => of(54).numberOfSatellites).toThrow(RangeError)
    // Byte 53 is a `word` and throws when absent; byte 54 is read by `flags`, which counts it as
    // 0.
    expect(() => of(53).fixStatusFlags).toThrow(RangeError)
    expect(of(53).fixStatusFlagsAdditional).toEqual({ confirmedAvailable: false, confirmedDate: false, confirmedTime: false })
  })

  test('gives no date for the four bytes that other instruments store under its id', () => {
    const record = new GnssData(frame(65, [0, 0, 0x20, 0x41]))
    // The clock starts at offset 4, just behind these four bytes.
    expect(exportedValue(record, 'dateTime')).toBeUndefined()
  })

  test('exports by level', () => {
    const entries = Object.values(GnssData.exportConfig)
    const atLeast = (least: ExportLevel) => entries.filter(({ level }) => level >= least).length
    // The counts are cumulative: 15 basic entries, 17 more at `all`, and 24 below that. Members of
    // flag groups count singly.
    expect([atLeast(ExportLevel.basic), atLeast(ExportLevel.all), entries.length]).toEqual([15, 32, 56])
  })
})
