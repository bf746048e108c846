/*
 * Runs `velocityColumns` on records built from bytes and compares the named rows that come out.
 * The matrices are small whole numbers, so that expected values can be worked out by hand from
 * beams 1, 2 and 3. Profiles come first, then data format 3 and the velocimeter, which differ in
 * how they choose a matrix, describe their orientation or supply their angles.
 */
import { expect, test } from 'vitest'
import { defaultSensorConfig, PreferredCoordinateSystem } from '@/data/workers/conversion-config'
import { pointRecord, profileRecord, velocityRecord, type TestProfile } from '@/data/workers/test-records'
import type { DataRecord } from '@/records/kit'
import { layOut, u16s, u32s } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import type { SensorConfigGroup } from '@/records/orvex/sensor-config'
import { VelocityDataV3 } from '@/records/orvex/velocity-data-v3'
import { TavrelDataFormat8 } from '@/records/pellix2/tavrel-data-format8'
import { CurrentProfileDataV7 } from '@/records/profile/current-profile-data-v7'
import { velocityColumns, type Rows } from './velocity-columns'

const { ENU, XYZ, BEAM, SDU, ORIGINAL } = PreferredCoordinateSystem
type Entries = Record<string, SensorConfigGroup>

/**
 * Writes the elements under the keys that `matrixOf` reads: row 2, column 3 becomes `M23`. The row
 * count also serves as `COLS`, so the rows must form a square.
 */
function entry(...rows: number[][]): SensorConfigGroup {
  const elements = rows.flatMap((row, i) => row.map((value, j) => [`M${i + 1}${j + 1}`, value]))
  return { ROWS: rows.length, COLS: rows.length, ...Object.fromEntries(elements) }
}
const doubling = entry([2, 0, 0], [0, 2, 0], [0, 0, 2])
/**
 * Beams 1, 2, 3 give X = 1 + 2 = 3, Y = 2 - 3 = -1 and Z = 2 * 3 = 6. Results of 3, -1, 6 below
 * therefore show that this matrix was used.
 */
const average = { GETXFAVG: entry([1, 1, 0], [0, 1, -1], [0, 0, 2]) }
/**
 * The z-cell matrix takes two beams: 1 and 2 give X = 2 and Y = 3 * 1 = 3, which can't be confused
 * with the 3 and -1 of the averages.
 */
const zCell = { ...average, GETXFAVGZCELL: entry([0, 1], [3, 0]) }

function convert(
  matrix: Rows,
  record: DataRecord,
  target: PreferredCoordinateSystem,
  entries: Entries,
  path = 'velocityData',
) {
  // The default configuration has no matrix, so a test has just those that it passes as `entries`.
  const options = {
    namePrefix: '',
    sensorConfig: { ...defaultSensorConfig, ...entries },
    col: { path },
    preferredCoordinateSystem: target,
  }
  // Six decimals hide the rounding errors of the angles. Adding 0 turns -0 into 0, which `toEqual`
  // would tell apart. Infinities and NaN, the marks of missing values, become undefined.
  const round = (value: number) => (Number.isFinite(value) ? Number(value.toFixed(6)) + 0 : undefined)
  return Object.fromEntries(
    velocityColumns(matrix, record, options).rows.map(({ name, values }) => [name, values.map(round)]),
  )
}

function convertProfile(
  velocities: Rows,
  profile: TestProfile,
  target: PreferredCoordinateSystem,
  entries: Entries = {},
) {
  // The matrix is read back from the record, so that a stored -32768 arrives as the record's mark
  // for a missing velocity.
  const record = new CurrentProfileDataV7(profileRecord({ ...profile, velocities, scale: 1 }))
  return convert(record.velocityData, record, target, entries)
}

const cell = [[1], [2], [3]]

// A profile that names no system is in ENU, and its default heading lets X point east and Y north.
// In the case with four beams, the identity matrix thus leaves East 3 and North 4: speed 5,
// direction atan2(3, 4) = 36.87 degrees. With a z-cell, the 9 in the third row must vanish, as the
// first cell has a 0 there.
test.each<[string, Rows, TestProfile, PreferredCoordinateSystem, Entries, object]>([
  ['the original system needs no matrix', cell, { system: 'XYZ' }, ORIGINAL, {}, { X: [1], Y: [2], Z: [3] }],
  ['nor does the own system, even with a z-cell', cell, {}, ENU, zCell, { East: [1], North: [2], Up: [3] }],
  [
    'beams to instrument, by the matrix of the averages',
    cell,
    { system: 'BEAM' },
    XYZ,
    { GETXFBURST: doubling, ...average },
    { X: [3], Y: [-1], Z: [6] },
  ],
  ['and back', [[3], [-1], [6]], { system: 'XYZ' }, BEAM, average, { Beam1: [1], Beam2: [2], Beam3: [3] }],
  [
    'X points north at heading 0',
    cell,
    { system: 'XYZ', heading: 0 },
    ENU,
    average,
    { East: [-2], North: [1], Up: [3] },
  ],
  [
    'looking down reverses Y and Z',
    cell,
    { system: 'XYZ', heading: 90, isDown: true },
    ENU,
    average,
    { East: [1], North: [-2], Up: [-3] },
  ],
  [
    'four beams give two vertical velocities',
    [[3], [4], [1], [2]],
    { system: 'BEAM' },
    SDU,
    { GETXFAVG: entry([1, 0, 0, 0], [0, 1, 0, 0], [0, 0, 1, 0], [0, 0, 0, 1]) },
    { Speed: [5], Direction: [36.869898], Up: [1], Up2: [2] },
  ],
  [
    'speed and direction come from East and North alone, and a missing one leaves neither',
    [
      [1, 0, -1, -32768, 1],
      [0, -1, 0, 1, -32768],
      [7, 7, 7, 7, 7],
    ],
    {},
    SDU,
    {},
    { Speed: [1, 1, 1, undefined, undefined], Direction: [90, 180, 270, undefined, undefined], Up: [7, 7, 7, 7, 7] },
  ],
  [
    'a z-cell has its own matrix and no third component',
    [
      [1, 1],
      [2, 2],
      [9, 3],
    ],
    { system: 'BEAM' },
    XYZ,
    zCell,
    { X: [2, 3], Y: [3, -1], Z: [0, 6] },
  ],
  [
    'also when it is the only cell, and already in earth coordinates',
    [[3], [4], [9]],
    {},
    SDU,
    zCell,
    { Speed: [5], Direction: [36.869898], Up: [0] },
  ],
])('%s', (_name, velocities, profile, target, entries, expected) => {
  expect(convertProfile(velocities, profile, target, entries)).toEqual(expected)
})

// The third entry lacks `COLS`: its presence is enough to take the z-cell path, where it is then
// refused. In the last case no matrix has two rows, so the first one present is taken and its size
// doesn't fit.
test.each<[Rows, Entries, string]>([
  [cell, {}, 'No transfer matrix in config file'],
  [cell, { GETXFAVG: { ROWS: 5, COLS: 5 } }, 'Invalid rotation matrix, expected 2, 3 or 4 rows'],
  [cell, { GETXFAVGZCELL: { ROWS: 2 } }, 'No GETXFAVGZCELL transfer matrix in config file'],
  [[[1], [2]], zCell, 'Invalid Z-cell velocity data'],
  [[[1], [2]], average, 'A record has 2 beams, but the transfer matrix of the recording has 3'],
])('a transform that cannot be made fails: %#', (velocities, entries, message) => {
  expect(() => convertProfile(velocities, { system: 'BEAM' }, XYZ, entries)).toThrow(message)
})

/**
 * With 1 in all four beams, the results 1, 2, 3, 4 show the diagonal itself. `GETXFAVG` comes
 * first in the search but has three rows, so the beam count must lead to `GETXFBURST`.
 */
const scaling = entry([1, 0, 0, 0], [0, 2, 0, 0], [0, 0, 3, 0], [0, 0, 0, 4])

test.each<[string, 21 | 22, Rows, Entries, object]>([
  ['a burst has no z-cell', 21, cell, zCell, { X: [3], Y: [-1], Z: [6] }],
  [
    'an average has none when the plan says so',
    22,
    cell,
    { ...zCell, GETAVG: { ZCELL: 0 } },
    { X: [3], Y: [-1], Z: [6] },
  ],
  ['and one when it says that', 22, cell, { ...zCell, GETAVG: { ZCELL: 1 } }, { X: [2], Y: [3], Z: [0] }],
  [
    'four beams take the matrix that serves them',
    21,
    [[1], [1], [1], [1]],
    { ...zCell, GETXFBURST: scaling },
    { X: [1], Y: [2], Z: [3], Z2: [4] },
  ],
])('data format 3: %s', (_name, id, velocities, entries, expected) => {
  // The rows are passed to `convert` directly; the record supplies the id, the system and the
  // angles.
  const record = new VelocityDataV3(velocityRecord(id, velocities, { system: 'BEAM' }))
  expect(convert(velocities, record, XYZ, entries)).toEqual(expected)
})

// Same velocities and result as the profile that looks down. If `describeProfile` missed this
// format's word, North would be 2 and Up 3.
test('data format 3 has its own word for looking down', () => {
  const threeAxesOneCell = u16s((3 << 12) | (1 << 10) | 1)
  const record = new VelocityDataV3(frame(22, layOut(76, { 24: u16s(9000), 30: threeAxesOneCell, 68: u32s(5 << 25) })))
  expect(convert(cell, record, ENU, average)).toEqual({ East: [1], North: [-2], Up: [-3] })
})

test('a velocimeter needs its angles for the earth only, and its amplitudes stay by beam', () => {
  const point = (heading?: number) => new TavrelDataFormat8(pointRecord([0, 0, 0], { system: 'BEAM', heading }))
  // `ROWS: 9` would be refused in the other entries; `READXFVEL` counts as three rows whatever it
  // says.
  const entries = { READXFVEL: { ...doubling, ROWS: 9 } }
  expect(convert(cell, point(90), ENU, entries, 'velocityData.velocity')).toEqual({ East: [2], North: [4], Up: [6] })
  // The amplitude path isn't a velocity column, so the same target leaves values and beam names
  // alone.
  expect(convert(cell, point(90), ENU, entries, 'velocityData.amplitude')).toEqual({
    Beam1: [1],
    Beam2: [2],
    Beam3: [3],
  })
  // Without a heading the record has no angles. Beam to XYZ needs the matrix alone, while ENU must
  // fail rather than be computed with angles of 0.
  expect(convert(cell, point(), XYZ, entries, 'velocityData.velocity')).toEqual({ X: [2], Y: [4], Z: [6] })
  expect(() => convert(cell, point(), ENU, entries, 'velocityData.velocity')).toThrow('No AHRS data included')
})
