/*
 * Supplies test bytes for the fixed part of data format 3 and the values they decode to, so that
 * the tests of several record types can share them. The two objects have to be changed together.
 */
import { i16s, u16s, u32s } from '@/records/kit/test-bytes'

/** For tests: the fixed part of a record of data format 3, without the words at 2 and 30; `later` as for its fields. */
export const df3Head = (later: 0 | 2 = 0) => ({
  0: [3, 76 + later],
  4: u32s(200_456),
  8: [124, 0, 15, 13, 5, 30, ...u16s(12345)],
  16: [...u16s(15005), ...i16s(-150), ...u32s(100_500), ...u16s(35999), ...i16s(-100, 250)],
  32: [...u16s(1500, 50), 60, 120],
  38: [...u16s(124), ...i16s(1, -2, 3, 16384, -8192, 0)],
  52: later ? u32s(3_000_001_234) : u16s(1234),
  [54 + later]: [...u16s(0x4321, 77), 0xfd, 0xec, ...i16s(21500, 2150), 0xc1, 0x80],
  [72 + later]: u32s(4_000_000_000),
})

/**
 * Stored numbers are scaled: 15005 gives 1500.5 and 35999 gives 359.99. The two temperatures of
 * 21.5 come from 21500 and 2150, so mixing up their scales would show. Ambiguity velocity and
 * blanking are left to the tests themselves.
 */
export const decodedDf3Head = {
  isValid: true,
  version: 3,
  serialNumber: 200_456,
  dateTime: new Date('2024-01-15T13:05:31.234Z'),
  microSeconds: 500,
  speedOfSound: 1500.5,
  temperature: -1.5,
  pressure: 100.5,
  heading: 359.99,
  pitch: -1,
  roll: 2.5,
  cellSize: 1.5,
  nominalCorrelation: 60,
  batteryVoltage: 12.4,
  magnetometer: { x: 1, y: -2, z: 3 },
  accelerometer: { x: 1, y: -0.5, z: 0 },
  dataSetDescription: [0, 1, 2, 3],
  transmittedEnergy: 77,
  velocityScaling: -3,
  powerLevel: -20,
  magnetometerTemperature: 21.5,
  realTimeClockTemperature: 21.5,
  ensembleCounter: 4_000_000_000,
}
