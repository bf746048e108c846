/*
 * Follows a recording's faults from the configuration text to the corrected compass values.
 * Configuration lines are parsed into a tree, from which the faults are detected by firmware,
 * product and sensor. Fault sets made by hand then drive the magnetometer correction, and the
 * heading is computed from fields given directly.
 */
import { expect, test } from 'vitest'
import { parseSensorConfig } from '@/records/orvex/sensor-config'
import { correctMagnetometer, tiltCompensatedHeading } from './compass'
import { detectRecordingBugs, noBugs } from './recording-bugs'

/**
 * With `hx` at 0 and this sensor, a row shows a compass fault only if it changes one of them.
 */
const usual = { product: 'Veyra', sensor: 'B-1', hx: 0, zCell: 1, isCorrected: false, isDeveloper: true }

// Many rows stand on either side of a range's end, which itself is free of the fault: 2216.13 has
// the wrong Z sign, 2216.14 does not.
test.each([
  ['2216.13', { sensor: 'J-1' }, 'hasFWBug hasFWMagTempBug'],
  ['2216.13', { sensor: 'J-1', isCorrected: true }, 'hasFWMagTempBug isZSignMended'],
  ['2216.14', { sensor: 'J-1' }, 'hasFWMagTempBug'],
  ['2217.6', { sensor: 'J-2' }, 'hasFWMagTempBug'],
  ['2217.7', { sensor: 'J-2' }, ''],
  ['9001.6', { hx: 5 }, 'hasSWBug'],
  ['9001.6', { hx: 5, isDeveloper: false }, ''],
  ['9001.6', { hx: 5, isCorrected: true }, ''],
  ['10000.0', { product: 'Ondrel Z-Cell', hx: 5 }, ''],
  ['10002.8', { product: 'Ondrel Z-Cell', hx: 5 }, 'hasSWBug hasZCellBug'],
  ['10002.9', { product: 'Ondrel Z-Cell', hx: 5 }, 'hasZCellBug'],
  ['10002.3', { product: 'Ondrel Z-Cell', zCell: 0 }, ''],
  ['10003.0', { product: 'Ondrel Z-Cell' }, ''],
  ['10002.1', { product: '2D 400', hx: -1 }, 'hasSWBug'],
  ['10002.2', { product: '2D 400', hx: -1 }, ''],
  ['2216', { sensor: 'J-1' }, ''],
])('firmware %s with %o has: %s', (version, differences, expected) => {
  const { product, sensor, hx, zCell, isCorrected, isDeveloper } = { ...usual, ...differences }
  // "2216" has no dot and so yields no FWMINOR; such a version lies in no range.
  const firmware = version.replace('.', ',FWMINOR=')
  const lines = [
    `ID,STR="${product}"`,
    `GETHW,FW=${firmware},SENSOR="${sensor}"`,
    `GETUSER,HX=${hx},HY=0,HZ=0`,
    `GETAVG,ZCELL=${zCell}`,
  ]
  const { hasBug, ...faults } = detectRecordingBugs(parseSensorConfig(lines.join('\r\n'))!, isCorrected, isDeveloper)
  const found = Object.entries(faults).filter(([, isFound]) => isFound)
  expect([found.map(([name]) => name).join(' '), hasBug]).toEqual([expected, expected !== ''])
})

test('corrects hard iron, then the sign of Z, then the drift since 22 °C', () => {
  const bugs = { ...noBugs, hasSWBug: true, hasFWBug: true, hasFWMagTempBug: true }
  const entry = { InstrumentSerialNumber: '1', Px: [2, 3], Py: [1, 0, 0], Pz: [1, 9] }
  const offsets = { HX: 1, HY: 2, HZ: 3 }
  const corrected = correctMagnetometer({ x: 100, y: 200, z: 300 }, 20, offsets, bugs, entry)
  // From 22 to 20 °C the drifts are 43 - 47 = -4, 400 - 484 = -84 and 29 - 31 = -2. Z is 300 - 6 =
  // 294, less -2 is 296, then negated.
  expect(corrected).toEqual({ x: 98 + 4, y: 196 + 84, z: -294 - 2 })
  // The same when the temperature is left for a second repair.
  const compassOnly = correctMagnetometer({ x: 100, y: 200, z: 300 }, 20, offsets, { ...bugs, hasFWMagTempBug: false })
  // Z now comes in as -294, so its drift is turned round to 2, which again gives -296.
  const temperatureOnly = { ...noBugs, hasFWMagTempBug: true, isZSignMended: true }
  expect(correctMagnetometer(compassOnly, 20, offsets, temperatureOnly, entry)).toEqual(corrected)
})

test('an unreadable offset is refused', () => {
  const bugs = { ...noBugs, hasSWBug: true }
  expect(() => correctMagnetometer({ x: 1, y: 2, z: 3 }, 20, { HX: NaN, HY: 0, HZ: 0 }, bugs)).toThrow('unreadable')
})

// Orientations other than UP and ZUP turn Y and Z round, XUP included. In the fifth row a pitch of
// 30 levels X to -0.5 with Y at 0.5, hence 135.
test.each([
  [[0, 1, 0], 0, 0, 'ZUP', 90],
  [[0, 1, 0], 0, 0, 'DOWN', 270],
  [[0, 1, 0], 0, 0, 'XUP', 270],
  [[1, -1e-20, 0], 0, 0, 'UP', 0],
  [[0, 0.5, 1], 30, 0, 'UP', 135],
  [[0.5, 0, 1], 0, 30, 'UP', 315],
])('the field %j at pitch %d and roll %d, %s, is a heading of %d', ([x, y, z], pitch, roll, orientation, heading) => {
  expect(tiltCompensatedHeading({ x, y, z }, pitch, roll, orientation)).toBeCloseTo(heading, 9)
})
