import { expect, test } from 'vitest'
import { ExportLevel } from '@/records/export-level'
import { i32s, layOut, u16s } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { defaultSensorConfig, PreferredCoordinateSystem } from './conversion-config'
import { CsvConverter } from './csv/csv-converter'
import { runConverter, type TestJob } from './test-conversion'
import { pointRecord, profileRecord, textRecord, velocityRecord } from './test-records'

const identity = { ROWS: 3, COLS: 3, M11: 1, M12: 0, M13: 0, M21: 0, M22: 1, M23: 0, M31: 0, M32: 0, M33: 1 }

/** The named fields of each line, and how many records had values without a place. */
async function convert(records: Uint8Array[], names: string, job: TestJob = {}): Promise<string[]> {
  const { text, messages } = await runConverter(CsvConverter, [records], job)
  const [header, ...lines] = text.split('\n').map(line => line.split(';'))
  const fields = lines.map(line => names.split(' ').map(name => line[header.indexOf(name)]))
  const trimmed = messages.find(message => message.type === 'trimmed')
  return [...fields.map(line => line.join(' ')), ...(trimmed ? [`trimmed: ${trimmed.data}`] : [])]
}

test('the coordinate system is that of the velocities in the table', async () => {
  const records = [pointRecord([1, 2, 3], { system: 'XYZ', heading: 90 })]
  const sensorConfig = { ...defaultSensorConfig, READXFVEL: identity }
  expect(await convert(records, 'coordinateSystem velX#1')).toEqual(['XYZ 1'])
  const job = { preferredCoordinateSystem: PreferredCoordinateSystem.ENU, sensorConfig }
  expect(await convert(records, 'coordinateSystem velEast#1', job)).toEqual(['ENU 1'])
})

test('a sensor that comes with some records only has its columns', async () => {
  const records = [profileRecord(), profileRecord({ quality: [2] }), profileRecord()]
  expect(await convert(records, 'pressure qualityDataFishBeam1')).toEqual(['20 ', '20 true', '20 '])
})

test('versions of a record share a table by the names of their columns', async () => {
  // Two beams with 1 and 2 m/s in both; the ninth version has a cell of amplitudes as well.
  const velocities = i32s(100_000, 200_000)
  const first = frame(23, layOut(86, { 0: [1, 78, 0x20], 30: u16s(2 << 12), 60: [-5 & 255], 78: velocities }))
  const ninth = frame(23, layOut(92, { 0: [9, 78, 0x60], 30: [2 << 5], 32: u16s(1), 82: velocities, 90: [10, 20] }))
  const [columns, job] = ['nBeams nCells vel#1 vel#2', { level: ExportLevel.all }]
  expect(await convert([first, ninth], columns, job)).toEqual(['2 0 1 2', '2 1 1 2', 'trimmed: 1'])
  expect(await convert([ninth, first], columns, job)).toEqual(['2 1 1 2', '2 0 1 2', 'trimmed: 1'])
})

test('only times that are true UTC say so', async () => {
  const currentMeter = frame(86, layOut(200, { 2: u16s(186), 14: [124, 0, 15, 13, 5, 30] }))
  expect(await convert([currentMeter], 'dateTime')).toEqual(['2024-01-15T13:05:30.000Z'])
  expect(await convert([profileRecord()], 'dateTime')).toEqual(['2024-01-01T00:00:00.000'])
})

const burst = velocityRecord(21, [[300], [400], [50]])

test.each<[string, Uint8Array, string, string]>([
  ['a list of beams', burst, ',', ',0 1 2 3,'],
  ['the same, where a comma does no harm', burst, ';', ';0,1,2,3;'],
  ['a text with the delimiter', textRecord('ID,STR="a"'), ',', '0,"ID,STR=""a"""'],
  ['the same without it', textRecord('ID,STR="a"'), ';', '0;ID,STR="a"'],
  ['a line end', textRecord('one\ntwo'), ';', '0;"one\ntwo"'],
])('%s breaks no line', async (_, record, delimiter, expected) => {
  const { text } = await runConverter(CsvConverter, [[record]], { delimiter, level: ExportLevel.all })
  expect(text).toContain(expected)
})

test('velocimeter records whose blocks or axes take turns keep their values apart', async () => {
  const first = pointRecord([1, 2, 3], { heading: 90 })
  const inOtherAxes = pointRecord([4, 5, 6], { heading: 80, system: 'XYZ' })
  // An oxygen sensor's block in place of the angles, which are as long.
  const withOxygen = frame(200, first.slice(10).with(4, 1).with(5, 4))
  const records = [first, inOtherAxes, first, withOxygen, first]
  const texts = await convert(records, 'velEast#1 eulerAnglesDataHeading')
  expect(texts).toEqual(['1 90', ' 80', '1 90', '1 ', '1 90', 'trimmed: 1'])
})
