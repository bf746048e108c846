/*
 * Checks the tables against records that took the whole way: the simulator writes the bytes, the
 * real decoder reads them, and the row functions list the result. For df8 the same record also
 * goes through readDf8Sensors, so that table and charts are compared on one input. The helpers
 * reduce translated labels to bare keys and rows to a lookup by label, which lets the tests name a
 * row directly.
 */
import { expect, test } from 'vitest'
import { toColumns } from '@/instruments/objects/record-ring-buffer'
import { VelocityDataV3 } from '@/records/orvex/velocity-data-v3'
import { TavrelDataFormat8 } from '@/records/pellix2/tavrel-data-format8'
import { CurrentProfileDataV7 } from '@/records/profile/current-profile-data-v7'
import { writePointVelocity, type PointBlocks } from '../../../simulator/records/point-velocity'
import { lookAtSea } from '../../../simulator/records/sea'
import { writeAverageProfile, writeVelocity } from '../../../simulator/records/writers'
import type { Columns, Df3Record, Df7Record, Df8Record } from '../records/records'
import { readDf8Sensors } from '../sensors/sensor-readings'
import { listDf8Rows } from './df8-rows'
import { listDf3Rows, listDf7Rows } from './profile-rows'
import type { TableRow } from './rows'

/**
 * One fixed moment, so the simulated sea doesn't depend on when the tests run.
 */
const sea = lookAtSea(new Date(0))
const measurement = {
  family: 'welm2',
  serialNumber: 1,
  counter: 0,
  sea,
  beams: 3,
  cells: 4,
  cellSize: 1,
  blanking: 0.5,
}
/**
 * Drops everything up to the last dot, so "Df7.SensorCard.pressure" becomes "pressure". Texts that
 * the row functions write themselves have no dot and stay whole.
 */
const t = (key: string) => key.replace(/^.*\./, '')
/**
 * Headings have no label and are left out. If two rows share a label, the later one wins.
 */
const byLabel = (rows: TableRow[]) =>
  Object.fromEntries(rows.flatMap(row => ('label' in row ? [[row.label, row.values]] : [])))

/**
 * The given blocks come last in the spread and so override the defaults: `{ ahrs: false }`
 * switches off just that block.
 */
function decodeDf8(blocks: Partial<PointBlocks>) {
  const chosen = { velocity: true, ahrs: true, echo: true, coordinates: 'XYZ', ...blocks }
  return new TavrelDataFormat8(writePointVelocity({ ...measurement, family: 'pellix2' }, chosen)).toObject()
}

// The pages declare the records' fields on their own: a wrong name would show as "--".
test('every row finds its value in a decoded record', () => {
  // The cast goes through unknown because the pages' types aren't derived from the decoder's, so
  // the compiler can't compare the field names.
  const df3 = new VelocityDataV3(writeVelocity(0x15, measurement)).toObject() as unknown as Df3Record
  const df7 = new CurrentProfileDataV7(writeAverageProfile(measurement, 'XYZ')).toObject() as unknown as Df7Record
  const df8 = decodeDf8({ externalSensor: 'AQUAPHOX' }) as unknown as Df8Record
  const tables = [listDf3Rows(df3, 'welm2', t), listDf7Rows(df7, t), listDf8Rows(df8, t)].map(byLabel)
  for (const table of tables) {
    // Comparing the list of faulty labels with [] makes a failure name the rows that found no
    // value.
    expect(Object.keys(table).filter(label => table[label].includes(undefined))).toEqual([])
    // Ties a row to the simulated sea, which shows that the value is the right one and not merely
    // present.
    expect(table.pressure[0]).toBeCloseTo(sea.pressure)
  }
  expect(tables[1]['Coordinate system']).toEqual(['XYZ'])
  expect(tables[0]).toHaveProperty('transmittedEnergy')
  // The same record with the other instrument type, so the type alone accounts for the missing
  // row.
  expect(byLabel(listDf3Rows(df3, 'ondrel2', t))).not.toHaveProperty('transmittedEnergy')
})

// Each case gives the sensor, its labels, and its values rounded to whole numbers, so the
// fractions don't matter.
test.each([
  ['AQUAPHOX', ['Dissolved O2 Concentration', 'O2 Volume Fraction', 'Sample Temperature'], [284, 20, 8]],
  ['RINKO_EC', ['Dissolved O2 Concentration', 'Sample Temperature'], [284, 8]],
  ['SEAPOINT_STM_S', ['R signal', 'S signal'], [29, 11]],
])('the values of an external %s stand in the table and in the charts', (externalSensor, labels, values) => {
  const record = decodeDf8({ externalSensor })
  const table = byLabel(listDf8Rows(record as unknown as Df8Record, t))
  expect(labels.map(label => Math.round(Number(table[label][0])))).toEqual(values)
  const { lists } = readDf8Sensors(toColumns([record]) as Columns<Df8Record>)
  // The lists of the external sensors begin at index 9. Flattening two levels leaves the bare
  // numbers, and a slot without a measurement adds none: RINKO_EC leaves two.
  expect(lists.slice(9).flat(2).map(Math.round)).toEqual(values)
})

test('a Pellix2 without attitude sensors shows dashes, and draws no lines for them', () => {
  const record = decodeDf8({ ahrs: false })
  // The compass axes carry the table's own dashes, while the quaternions stay undefined but keep
  // their four places.
  expect(byLabel(listDf8Rows(record as unknown as Df8Record, t))).toMatchObject({
    RawAHRS: [false],
    rawMagnetometer: ['----', '----', '----'],
    quaternions: [undefined, undefined, undefined, undefined],
  })
  const { lists } = readDf8Sensors(toColumns([record]) as Columns<Df8Record>)
  // One digit per chart: the count of finite values in its first line. A single record gives 1 or
  // 0, so here just the charts at index 4 to 7 have something to draw.
  expect(lists.map(([first]) => first.filter(Number.isFinite).length).join('')).toBe('000011110000')
})
