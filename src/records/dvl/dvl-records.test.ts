/*
 * Lays out records byte by byte, wraps them with `frame` and checks what the classes decode and
 * export. One shared head feeds both the bottom-track and the altimeter tests, so a change to its
 * bytes needs the same change in the expected values. Damaged records are covered too: a field
 * throws when it is read past the end.
 */
import { describe, expect, test } from 'vitest'
import { ExportLevel } from '@/records/export-level'
import { f32s, layOut, u16s, u32s, setFlags } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { DF21BottomTrack } from './df21-bottom-track'
import { DF30AltimeterData } from './df30-altimeter-data'
import { FastPressureDataDF41 } from './fast-pressure-data-df41'

/**
 * Keys are byte offsets. The clock at 6 holds year 124 (1900 + 124 = 2024), month 0 for January,
 * day 1, 02:03:04, and 9876 units of 100 µs. That is 987.6 ms: 987 ms go into dateTime and the
 * remaining 600 µs into microSeconds.
 */
const head = {
  0: [3, 36],
  2: u32s(200_456),
  6: [124, 0, 1, 2, 3, 4, ...u16s(9876)],
  14: u16s(4),
  16: [0xd0, 0x80, 0xff, 0xff],
  20: [0x11, 0x81, 0x71, 0x3f],
  24: f32s(1480.5, 8.25, 1.5),
}

const decodedHead = {
  isValid: true,
  offsetOfData: 36,
  serialNumber: 200_456,
  dateTime: new Date('2024-01-01T02:03:04.987Z'),
  microSeconds: 600,
  numBeams: 4,
  soundSpeed: 1480.5,
  temperature: 8.25,
  pressure: 1.5,
}

describe('DF21BottomTrack', () => {
  // Each value tells its place: number i is i - 0.5, so velocityX, the 25th, must read 23.5. The
  // 44 floats fill bytes 36 to 211.
  const values = Array.from({ length: 44 }, (_, i) => i - 0.5)
  const data = layOut(212, { ...head, 36: f32s(...values) })

  test('decodes the head and all estimates in their order', () => {
    const record = new DF21BottomTrack(frame(29, data))
    const object = record.toObject()
    expect(object).toMatchObject(decodedHead)
    // Many more bits are set in these four bytes; those without a name must not show up.
    expect(setFlags(record.error)).toEqual(['measurementNotFinished', 'tagErrorBeam4QuadraturePhase'])
    // The bytes form 0x3f718111 in little-endian order: bits 0, 4, 8, 15, 16 and 20 to 22 are
    // named flags, and the top four bits, 0011, give the RTC alarm.
    expect(setFlags(record.status)).toEqual(['beam1VelocityValid', 'beam1DistanceValid', 'beam1FomValid', 'z2VelocityValid', 'xFomValid', 'less3Capacity', 'less6Capacity', 'less12Capacity'])
    expect(record.status.previousWakeupState).toBe('RTC alarm')
    expect(Object.values(object).slice(-44)).toEqual(values)
    expect(record).toMatchObject({ velocityBeam1: -0.5, distanceBeam4: 6.5, timeVelBeam4: 22.5, velocityX: 23.5, fomZ1: 29.5, timeVelZ2: 42.5 })
    // `toBe` compares identity, so this checks that a cached field is decoded once.
    expect(record.error).toBe(record.error)
    expect(record.status).toBe(record.status)
  })

  test('is named by its id', () => {
    expect([27, 29].map(id => new DF21BottomTrack(frame(id, data)).label)).toEqual(['Bottom Track', 'Water Track'])
  })

  test('reads a damaged record as far as it goes', () => {
    // 23 bytes end one short of the status word at 20 to 23, while the serial number at 2 to 5 is
    // whole.
    const record = new DF21BottomTrack(frame(27, data.subarray(0, 23)))
    expect(record.serialNumber).toBe(200_456)
    expect(() => record.status).toThrow(RangeError)
    expect(() => record.velocityBeam1).toThrow(RangeError)
  })

  test('exports the date at the basic level only', () => {
    const entries = Object.values(DF21BottomTrack.exportConfig)
    expect(entries).toHaveLength(98)
    expect(entries.filter(({ level }) => level === ExportLevel.basic).map(({ name }) => name)).toEqual(['dateTime'])
    expect(DF21BottomTrack.exportConfig.fomZ1).toMatchObject({
      unit: 'm/s',
      description: ['Estimated velocity uncertainty reported as one standard deviation (Figure of merit - FOM) in Z1 dimension.', 'Invalid estimates set to 10.0'],
    })
  })
})

describe('DF30AltimeterData', () => {
  test('decodes the distance behind the common head', () => {
    // The first four bytes are 0x41480000, the float 12.5.
    const record = new DF30AltimeterData(frame(33, layOut(42, { ...head, 36: [0, 0, 0x48, 0x41, 0xff, 0xff] })))
    expect(record.toObject()).toMatchObject({ ...decodedHead, altimeterDistance: 12.5, altimeterQuality: 65535 })
    // The same status bytes as above, but the low bits have no names in this class.
    expect(record.status).toEqual({ less3Capacity: true, less6Capacity: true, less12Capacity: true, previousWakeupState: 'RTC alarm' })
    expect(record.label).toBe('Altimeter')
  })

  test('has its own names and levels for the common head', () => {
    const entries = Object.values(DF30AltimeterData.exportConfig)
    expect(entries).toHaveLength(36)
    expect(entries.filter(({ level }) => level === ExportLevel.basic).map(({ name }) => name)).toEqual(['dateTime', 'nBeams', 'temperature', 'pressure', 'altimeterDistance'])
  })
})

test('FastPressureDataDF41 holds a depth', () => {
  expect(new FastPressureDataDF41(frame(65, [0, 0, 0x20, 0x41, 1, 2]))).toMatchObject({ isValid: true, depth: 10, label: 'DF41 FastPressureData' })
  // Three bytes are one too few for the float.
  expect(() => new FastPressureDataDF41(frame(65, [0, 0, 0x20])).depth).toThrow(RangeError)
})
