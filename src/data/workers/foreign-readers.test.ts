/*
 * Runs records through the CSV, zip and MAT converters and has Python read the files back, so that
 * the outputs are judged by readers from outside the program. The records for the comparison are
 * grown at load time by a seeded random search, and one shared Python run reads the three outputs
 * of each. The comparison then goes field by field, while the other tests vary the settings or
 * expect fixed contents.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { ExportLevel } from '@/records/export-level'
import { exportedValue, OrvexDataRecord, type RecordType } from '@/records/kit'
import { i32s, layOut, u32s } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { allRecordTypes, recordClassLookup } from '@/records/lookup'
import { parseSensorConfig } from '@/records/orvex/sensor-config'
import {
  readWithPython,
  requireForeignReaders,
  type MatArray,
  type MatContent,
  type Table,
  type ZipContent,
} from '../../../e2e/readers/foreign-readers'
import { PreferredCoordinateSystem } from './conversion-config'
import type { Converter } from './converter'
import { CsvConverter } from './csv/csv-converter'
import { CsvZipConverter } from './csv/csv-zip-converter'
import { MatConverter } from './mat/mat-converter'
import { runConverter, type TestJob } from './test-conversion'
import { pointRecord, profileRecord, textRecord, velocityRecord } from './test-records'

const folder = await mkdtemp(join(tmpdir(), 'quorvane-outputs-'))
afterAll(() => rm(folder, { recursive: true }))
beforeEach(requireForeignReaders)

async function convertTo(name: string, Kind: typeof Converter, records: Uint8Array[], job?: TestJob): Promise<string> {
  const { bytes, end, messages } = await runConverter(Kind, [records], job)
  // When a conversion doesn't close, its messages appear in the failure, which the bare end would
  // not explain.
  expect(end, JSON.stringify(messages.map(message => String(message.data)))).toBe('closed')
  await writeFile(join(folder, name), bytes)
  return join(folder, name)
}

/**
 * A fixed start makes the same numbers in each run. The sequence is shared, so a type's record
 * also depends on how many were drawn for the types before it. The product stays far below 2 ** 53
 * and is therefore exact.
 */
let seed = 3
const random = (below: number) => (seed = (seed * 48271) % 0x7fffffff) % below

/** A whole record of the class with as many of its values as can be found: bytes are changed at random, and good changes kept. */
function growRecord(type: RecordType): Uint8Array {
  const paths = Object.values(type.exportConfig).map(({ path }) => path)
  const make = (data: Uint8Array) => frame(type.validIds[0], data)
  const score = (data: Uint8Array) => {
    const record = new type(make(data))
    try {
      record.toObject()
    } catch {
      // Below the 0 of a record that decodes without values: once a change decodes, none that
      // throws can replace it.
      return -1
    }
    const sizes = paths
      .map(path => exportedValue(record, path))
      .map(value => (Array.isArray(value) ? value.flat().length : Number(value !== undefined)))
    // At most 4 count for a path, so that one long list can't outweigh several fields: a list of
    // 100 values gives 4, five single values give 5.
    return sizes.reduce((sum, size) => sum + Math.min(size, 4), 0)
  }
  // Byte 0 carries the version that the class expects. The changes below start at byte 1 and leave
  // it alone.
  let data = new Uint8Array(2000).map((_, i) => (i === 0 ? (type.version ?? 0) : i < 250 ? 0 : random(64)))
  let best = score(data)
  for (let round = 0; round < 1500; round++) {
    // Odd rounds change one of the bytes 1 to 80, even ones one of 1 to 250, so the front is tried
    // more often.
    const changed = data.with(1 + random(round % 2 ? 80 : 250), [1, 2, 3, 16, 32, 255, random(256)][random(7)])
    const next = score(changed)
    // An equal score is kept too: the search can drift over changes that pay off only with a later
    // one.
    if (next >= best) [data, best] = [changed, next]
  }
  return make(data)
}

/** Raw echoes and texts fit only one of the outputs; the first generation has no records of this form. */
const tableTypes = Object.values(allRecordTypes()).filter(
  type =>
    type.prototype instanceof OrvexDataRecord &&
    recordClassLookup(type.validIds[0], type.version) === type &&
    !/^(EchosounderRaw|String)Data$/.test(type.className),
) as (RecordType & { prototype: unknown })[]

const grownRecords = tableTypes.map(growRecord)

type Outputs = [Table, ZipContent, MatContent]
/**
 * The first test that needs the outputs starts the reading, and the others await the same promise,
 * even a failed one.
 */
let reading: Promise<Outputs[]> | undefined

/** One Python reads all of them, for its start takes longer than that. */
async function readOutputs(): Promise<Outputs[]> {
  // With all decimals the fields can be compared exactly with the stored numbers.
  const job = { level: ExportLevel.all, useAllDecimals: true }
  const paths: string[] = []
  for (const [i, record] of grownRecords.entries()) {
    paths.push(await convertTo(`${i}.csv`, CsvConverter, [record, record], job))
    paths.push(await convertTo(`${i}.zip`, CsvZipConverter, [record, record], job))
    paths.push(await convertTo(`${i}.mat`, MatConverter, [record, record], job))
  }
  const contents = await readWithPython<(Table | ZipContent | MatContent)[]>(...paths)
  // Paths were added in threes, so record 2 has the contents 6 to 8.
  return grownRecords.map((_, i) => contents.slice(3 * i, 3 * i + 3) as Outputs)
}

/** Where a field of a table stands in a data struct. */
function findInStruct(struct: MatContent[string], heading: string): { array: MatArray; row: number } | undefined {
  // `abc#2` means row 1 of `abc`, and a heading without a number row 0. `abcBeam3` can also mean
  // row 2 of a list `abc`, which is tried only when the struct has no field of the whole name.
  const [, name, place = '1'] = /^(.*?)(?:#(\d+))?$/.exec(heading) ?? []
  const [, listName, element] = /^(.*)(?:Beam|Unknown)(\d+)$/.exec(heading) ?? []
  // Field names are cut to 63 characters.
  const field = name.slice(0, 63)
  if (field in struct) return { array: struct[field] as MatArray, row: Number(place) - 1 }
  return listName in struct ? { array: struct[listName] as MatArray, row: Number(element) - 1 } : undefined
}

function toNumber(field: string): number | null {
  // Number('') would be 0, and a missing value would pass for a real one.
  if (field === '') return null
  if (field === 'true' || field === 'false') return Number(field === 'true')
  // Without a zone mark the time would be taken as local, hence the Z. Days are counted as in
  // MATLAB: 2024-01-01T00:45 is day 19723.03125 since 1970, and becomes 739252.03125.
  return /^\d+-\d\d-\d\dT/.test(field) ? Date.parse(field.replace(/Z?$/, 'Z')) / 86_400_000 + 719_529 : Number(field)
}

test.for(tableTypes.map((type, i) => [type.className, type, i] as const))(
  'CSV, zip and MAT agree on %s',
  async ([, type, i]) => {
    const [table, zip, mat] = (await (reading ??= readOutputs()))[i]
    expect(Object.values(zip)[0]).toEqual(table)
    const [header, ...lines] = table
    // No heading occurs twice, and there are exactly two lines, both as wide as the header.
    expect([new Set(header).size, ...lines.map(line => line.length)]).toEqual([
      header.length,
      header.length,
      header.length,
    ])

    const decoded = new type(grownRecords[i])
    const [struct] = Object.values(mat)
    let compared = 0
    header.forEach((heading, i) => {
      const value = toNumber(lines[1][i])
      const found = findInStruct(struct, heading)
      // Only texts and lists of bytes stay out of a MAT-file.
      if (!found) return expect(value === null || Number.isNaN(value), heading).toBe(true)
      const stored = found.array.records[1][found.row]
      // A float32 array has lost digits, so the field is rounded alike: 0.1 becomes
      // 0.10000000149011612. Null stays out, for Math.fround(null) is 0.
      const expected = found.array.type === 'float32' && value !== null ? Math.fround(value) : value
      expect(stored === expected, `${heading}: ${stored} and ${expected}`).toBe(true)
      compared++
    })
    // A value of the MAT-file that no heading led to would leave the count short.
    expect(compared).toBe(Object.values(struct).reduce((sum, array) => sum + (array as MatArray).records[1].length, 0))
    for (const { name: heading, path, level } of Object.values(type.exportConfig)) {
      const value = exportedValue(decoded, path)
      // The outputs could agree on a wrong number, so single finite values are also held against
      // the decoded record.
      if (level >= 0 && Number.isFinite(value)) expect(lines[1][header.indexOf(heading)], heading).toBe(String(value))
    }
  },
)

test('each line of a table has the fields of its header, whatever the settings', async () => {
  const { ORIGINAL, ENU, XYZ, BEAM, SDU } = PreferredCoordinateSystem
  const velocities = [[100, 200], [300, 400], [50, 60]] // prettier-ignore
  const turned = [
    profileRecord({ velocities, system: 'XYZ' }),
    velocityRecord(21, velocities, { system: 'BEAM' }),
    velocityRecord(22, velocities),
    pointRecord([1, 2, 3], { system: 'XYZ', heading: 90 }),
  ]
  const matrix = 'ROWS=3,COLS=3,M11=2,M12=-1,M13=-1,M21=0,M22=-1,M23=1,M31=1,M32=1,M33=1'
  const sensorConfig = parseSensorConfig(`ID,STR="Ondrel"\r\nGETXFAVG,${matrix}`)
  // The text contains all three delimiters, quotes and line breaks, so a field left unquoted would
  // break its line.
  const jobs = [
    ...[textRecord('ID,STR="a;b"\r\n\t"c"\nd'), ...grownRecords].map(record => [record, ORIGINAL] as const),
    ...turned.flatMap(record => [ENU, XYZ, BEAM, SDU].map(system => [record, system] as const)),
  ].flatMap(([record, preferredCoordinateSystem]) =>
    [ExportLevel.basic, ExportLevel.all].flatMap(level =>
      [';', ',', '\t'].map(delimiter => ({ record, sensorConfig, preferredCoordinateSystem, level, delimiter })),
    ),
  )
  const paths: string[] = []
  for (const { record, ...job } of jobs) {
    paths.push(await convertTo(`settings-${paths.length}.csv`, CsvConverter, [record, record], job))
  }
  const tables = await readWithPython<Table[]>(...paths)
  const broken = jobs.filter((_, i) => {
    const [header, ...lines] = tables[i]
    return lines.length !== 2 || lines.some(line => line.length !== header.length)
  })
  // Comparing a list shows the settings of all failing jobs at once, with a byte of the record in
  // place of its contents.
  expect(broken.map(({ record, ...job }) => ({ ...job, id: record[2] }))).toEqual([])
})

test('a MAT-file has its groups, their units and the configuration', async () => {
  // Samples come in pairs, real and imaginary, as fractions of 2 ** 31: 2 ** 30 is read back as
  // 0.5, and -(2 ** 29) as -0.25.
  const echo = (index: number) =>
    frame(
      35,
      layOut(48, { 1: [32], 12: u32s(index << 12), 20: u32s(2), 32: i32s(2 ** 30, -(2 ** 29), 0, 2 ** 28) }),
      12,
    )
  const records = [
    profileRecord({ minute: 45, velocities: [[1, 2]], scale: 1 }),
    echo(1),
    profileRecord({ minute: 54, velocities: [[3]], scale: 1 }),
    echo(0),
    profileRecord({ minute: 63, velocities: [] }),
    frame(130, layOut(100, {})),
  ]
  const sensorConfig = parseSensorConfig('ID,STR="Sjø",SN=1500\r\nGETAVG,CS=0.5')
  const [mat] = await readWithPython<[MatContent]>(
    await convertTo('groups.mat', MatConverter, records, { level: ExportLevel.all, sensorConfig }),
  )

  // Groups stand in the order of their first record, which is why the second echo sounder precedes
  // the first.
  const groups = ['AverageVelocityDF7', 'EchoSounderRaw2', 'EchoSounderRaw1', 'IMU']
  expect(Object.keys(mat)).toEqual([
    ...groups.map(name => `data${name}`),
    ...groups.map(name => `units${name}`),
    'config',
  ])
  // `idx` counts records of every group, hence the gaps. The profile with one cell is filled up
  // with 0 to the width of two, while the one without cells gives null.
  expect(mat.dataAverageVelocityDF7).toMatchObject({
    idx: { type: 'uint32', records: [[0], [2], [4]] },
    dateTime: { type: 'float64', records: [[739252.03125], [739252.0375], [739252.04375]] },
    velEast: {
      type: 'float64',
      records: [
        [1, 2],
        [3, 0],
        [null, null],
      ],
    },
    statusInAir: { type: 'int8' },
  })
  expect(mat.dataEchoSounderRaw2.echosounderRawData).toEqual({
    type: 'complex64',
    records: [[0.5, 0]],
    imaginary: [[-0.25, 0.125]],
  })
  expect(mat.unitsAverageVelocityDF7).toMatchObject({ temperature: 'degC', vel: 'm/s' })
  expect(Object.values(mat.unitsIMU)).toContain('µs')
  expect(mat.config).toEqual({
    idStr: 'Sjø',
    idSn: { type: 'int16', records: [[1500]] },
    getclockstrTime: '',
    getavgCs: { type: 'float32', records: [[0.5]] },
  })
})
