/*
 * Runs whole conversions and compares what they wrote, which messages they sent and how their
 * output ended. Most tests build binary records, hand them to `runConverter` as a list of files,
 * each a list of byte pieces, and check the text or the unpacked archive that comes back. `end`
 * tells a finished file ("closed") from an abandoned one ("dropped"). Tests that run over several
 * converter classes hold what these must have in common: the count of trimmed records and the
 * dropping of the file after a failure or a cancel. The last tests use the message channel and the
 * reader of text records directly.
 */
import { unzipSync, strFromU8 } from 'fflate'
import { describe, expect, test, vi } from 'vitest'
import { frame } from '@/records/kit/test-frame'
import { ConversionState, PreferredCoordinateSystem } from './conversion-config'
import { CsvConverter } from './csv/csv-converter'
import { CsvZipConverter } from './csv/csv-zip-converter'
import { unitsTable } from './csv/units-table'
import { readStringDataRecords } from './input-files'
import { MatConverter } from './mat/mat-converter'
import { connectOutput, serveOutput } from './output-channel'
import { createTestOutput, runConverter } from './test-conversion'
import { damaged, profileRecord, textRecord } from './test-records'

const state = (data: ConversionState) => ({ type: 'state', data })
/**
 * Record number n is also n minutes after the first, so a test can tell from an index which time
 * it stands for.
 */
const profiles = (count: number) => Array.from({ length: count }, (_, minute) => profileRecord({ minute }))

/** The fields of the columns whose names match, line by line. */
function pick(text: string, names: RegExp): string[] {
  const lines = text.split('\n').map(line => line.split(';'))
  // Each line must have as many fields as the header, or a value could slip under another heading
  // unseen.
  expect(new Set(lines.map(line => line.length)).size).toBe(1)
  // Headings choose the fields, so the first string returned is the matching headings themselves.
  // Empty fields stay as bare spaces: "0.005 0.006  " ends in two of them. `names` must not be a
  // global pattern, since `test` would then carry its position from one heading to the next.
  return lines.map(line => line.filter((_, i) => names.test(lines[0][i])).join(' '))
}

describe('a CSV file', () => {
  test('has a header and a line for each record, and no line end after the last', async () => {
    // Velocities are given beam by beam but written cell by cell: 1234 and -5 are the first cell
    // and become 1.234 and -0.005. The -32768 of the second cell leaves an empty field, while the
    // 0 beside it is written.
    const record = profileRecord({
      velocities: [
        [1234, -32768],
        [-5, 0],
      ],
      quality: [0, 2],
    })
    // The text record is not of the chosen id but still takes index 0, so the one line begins with
    // 1.
    const { text, messages, end } = await runConverter(CsvConverter, [[textRecord('ID,SN=1'), record]], {
      validDatasetIds: [38],
    })
    expect(pick(text, /^(idx|dateTime|temperature|pressure|vel|qualityData(Fish|Overall))/)).toEqual([
      'idx dateTime temperature pressure velEast#1 velNorth#1 velEast#2 velNorth#2 qualityDataFishBeam1 qualityDataFishBeam2 qualityDataOverallBeam1 qualityDataOverallBeam2',
      '1 2024-01-01T00:00:00.000 2.50 20 1.234 -0.005  0 false true false true',
    ])
    expect([messages, end]).toEqual([[state(ConversionState.done)], 'closed'])
  })

  // The header is a batch of its own and a further one ends at each thousandth row. So 1000 rows
  // take two writes with nothing left for `finish`, and 1001 take three. Without records no table
  // is opened, hence no header either.
  test.each([
    [0, 0],
    [999, 2],
    [1000, 2],
    [1001, 3],
  ])('of %i records takes %i writes', async (count, writeCount) => {
    const { writes, end, text } = await runConverter(CsvConverter, [profiles(count)])
    // Without records the text is empty, splits into one empty line, and `slice(1)` leaves an
    // empty list. `parseInt` stops at the first delimiter and so reads the index.
    expect(
      text
        .split('\n')
        .slice(1)
        .map(line => parseInt(line)),
    ).toEqual(Array.from({ length: count }, (_, idx) => idx))
    expect([writes.length, end]).toEqual([writeCount, 'closed'])
  })

  test('takes several files as one, skips damaged records and includes both ends of the range', async () => {
    const [first, second, third, fourth, fifth] = profiles(5)
    // The second record is cut in two, with an empty file between its halves. The damaged third
    // one gives no line but keeps its index 2, so the numbering goes from 1 to 3.
    const inputs = [[first, second.subarray(0, 50)], [], [second.subarray(50), damaged(third), fourth, fifth]]
    // Minutes 1 and 3 are exactly the times of the second and fourth records; the first and fifth
    // lie just outside.
    const dateRange = [new Date('2024-01-01T00:01Z'), new Date('2024-01-01T00:03Z')]
    expect(pick((await runConverter(CsvConverter, inputs, { dateRange })).text, /idx/)).toEqual(['idx', '1', '3'])
  })

  test('keeps every value under its own heading when plans take turns, and tells what had no place', async () => {
    // The columns have room for two cells in the first record's coordinate system. The others have
    // fewer cells, more cells, none, or another system.
    const records = [
      profileRecord({
        velocities: [
          [1, 2],
          [3, 4],
        ],
      }),
      profileRecord({ velocities: [[5], [6]] }),
      profileRecord({
        velocities: [
          [7, 8, 9],
          [10, 11, 12],
        ],
      }),
      profileRecord({ velocities: [] }),
      profileRecord({
        velocities: [
          [1, 2],
          [3, 4],
        ],
        system: 'BEAM',
      }),
    ]
    const { text, messages } = await runConverter(CsvConverter, [records])
    expect(pick(text, /vel/)).toEqual([
      'velEast#1 velNorth#1 velEast#2 velNorth#2',
      '0.001 0.003 0.002 0.004',
      '0.005 0.006  ',
      '0.007 0.010 0.008 0.011',
      '   ',
      '   ',
    ])
    // Records are counted, not values: the third loses both 9 and 12 but counts once, and the
    // fifth loses its beam velocities. The fourth has nothing to lose and is not counted.
    expect(messages).toEqual([{ type: 'trimmed', data: 2 }, state(ConversionState.done)])
  })

  test('keeps the values of a record that waits for a whole one, however far behind that comes', async () => {
    // The first record claims 500 cells that it does not hold, so the columns wait for the next
    // one. Records are valid during their visit only, so one that waits must be kept in a way that
    // two megabytes of further input cannot overwrite.
    const records = [profileRecord({ pressure: 7, cells: 500 }), new Uint8Array(2e6), profileRecord({ pressure: 8 })]
    expect(pick((await runConverter(CsvConverter, [records])).text, /^pressure$/)).toEqual(['pressure', '7', '8'])
  })

  test('does not take its columns from a record that claims more than it holds', async () => {
    const boastful = profileRecord({ quality: [0], cells: 65535 })
    const { text } = await runConverter(CsvConverter, [[boastful, profileRecord()]])
    // The columns come from the second record. The first keeps its line, with three empty fields.
    expect(pick(text, /idx|vel|quality/)).toEqual(['idx velEast#1 velNorth#1 velUp#1', '0   ', '1 1.000 0 0.250'])
    // When no whole record follows, the table is still written, without columns for the block.
    expect(pick((await runConverter(CsvConverter, [[boastful]])).text, /idx|vel|quality/)).toEqual(['idx', '0'])
  })
})

describe('a zip archive', () => {
  const unpack = (bytes: Uint8Array) =>
    Object.entries(unzipSync(bytes)).map(([name, content]) => [name, strFromU8(content)])
  const velocities = [1, 2, 3].map(beam => Array.from({ length: 100 }, (_, cell) => 1000 * beam + cell))
  // Each line has 300 velocities of about six characters with their delimiter, which makes some
  // 4.5 million bytes in 2500 lines. With at most 1000 rows to a batch, the entry gets several
  // writes.
  const manyPieces = Array.from({ length: 2500 }, (_, minute) => profileRecord({ minute, velocities }))

  test('has a table for each id, in their order and under names of their own, and then the units', async () => {
    const records = [textRecord('one\r\ntwo µ'), frame(99, [1, 2, 3, 4]), profileRecord(), frame(98, [1, 2, 3, 4])]
    const { bytes, messages } = await runConverter(CsvZipConverter, [records])
    // Tables follow their numeric ids, so 98 gets the plain name "Unknown" and 99, coming later,
    // needs its id added. The indexes are those of the whole recording. The units follow the first
    // appearance instead: the text record has index 0, so `string` leads.
    expect(unpack(bytes)).toEqual([
      ['Average Velocity DF7.csv', expect.stringMatching(/^idx;dateTime;.*\n2;.*\n$/)],
      ['Unknown.csv', 'idx\n3\n'],
      ['Unknown 99.csv', 'idx\n1\n'],
      ['String Data.csv', 'idx;string\n0;one|two µ\n'],
      [
        'Units.csv',
        expect.stringMatching(
          /^Variable,Unit,Description\nstring,,String data record.\ndateTime,.*\nvel,m\/s,.*[^\n]$/s,
        ),
      ],
    ])
    expect(messages).toEqual([state(ConversionState.saving), state(ConversionState.done)])
  })

  test('holds a table of many pieces whole', async () => {
    const records = [manyPieces]
    const { text } = await runConverter(CsvConverter, records)
    // Without the units the table is the sole entry. It differs from the plain file by the line
    // end that the archive adds after the last line.
    const { bytes } = await runConverter(CsvZipConverter, records, { includeUnitsFile: false })
    expect(text.length).toBeGreaterThan(4 * 2 ** 20)
    expect(unpack(bytes).map(([, content]) => content === `${text}\n`)).toEqual([true])
  })

  test('is empty without sound records, and says so', async () => {
    const { bytes, messages } = await runConverter(CsvZipConverter, [[damaged(profileRecord())]])
    expect(unpack(bytes)).toEqual([])
    // The saving state is sent for an empty archive too, so the last two messages alone are
    // compared.
    expect(messages.slice(-2)).toEqual([{ type: 'empty' }, state(ConversionState.done)])
  })

  test('is empty when only the configuration is left of the chosen range', async () => {
    const dateRange = [new Date(Date.UTC(2030, 0)), new Date(Date.UTC(2031, 0))]
    // The text record has no time and passes the range, so it gets a table. As another type was
    // chosen beside it, it does not count as a measurement.
    const job = { validDatasetIds: [38, 160], dateRange }
    const { messages } = await runConverter(CsvZipConverter, [[textRecord('ID,SN=1'), profileRecord()]], job)
    expect(messages).toContainEqual({ type: 'empty' })
  })

  test('quotes in its units only what must be', () => {
    const a = { name: 'a', unit: 'm', description: ['up, "or"', '', 'down'] }
    const b = { name: 'b', description: [''] }
    const tables = [
      { label: 'First', units: [a, b] },
      { label: 'Second', units: [{ ...a, description: [] }] },
    ]
    // The variable `a` has the same unit in both tables and gets one line, with the first
    // description. Its parts are joined by spaces without the empty one; the comma then calls for
    // quotes, and the inner quotes are doubled.
    expect(unitsTable(tables)).toBe('Variable,Unit,Description\na,m,"up, ""or"" down"\nb,,')
  })

  test('has a line for each table where they differ in a unit', () => {
    const pressureIn = (unit: string) => [{ name: 'pressure', unit, description: [] }]
    const tables = [
      { label: 'Altimeter', units: pressureIn('bar') },
      { label: 'Velocity', units: pressureIn('dBar') },
    ]
    expect(unitsTable(tables).split('\n').slice(1)).toEqual(['pressure (Altimeter),bar,', 'pressure (Velocity),dBar,'])
  })

  test('gives the direction of a current its own unit', async () => {
    const job = { preferredCoordinateSystem: PreferredCoordinateSystem.SDU }
    // One id gives one table, so the second entry is the units; the pattern skips the table and
    // both names.
    const [, [, units]] = unpack((await runConverter(CsvZipConverter, [profiles(1)], job)).bytes)
    expect(units.match(/^vel\w*,[^,]*/gm)).toEqual(['vel,m/s', 'velDirection,deg'])
  })
})

test.each([CsvConverter, CsvZipConverter, MatConverter])(
  '$name tells of a block that comes when the columns are long decided',
  async Kind => {
    // These thousand records settle the columns without any velocities, so each of the three that
    // follow has values without a place.
    const before = new Array<Uint8Array>(1000).fill(profileRecord({ velocities: [] }))
    const { messages } = await runConverter(Kind, [[...before, ...profiles(3)]])
    expect(messages).toContainEqual({ type: 'trimmed', data: 3 })
  },
)

describe.each([CsvConverter, CsvZipConverter, MatConverter])('a job of $name drops its file', Kind => {
  const lastOf = (messages: unknown[]) => messages.at(-1)

  test('when a transform cannot be made', async () => {
    // Beam coordinates need a matrix from a configuration record, and these inputs have none.
    const { messages, end } = await runConverter(Kind, [profiles(2)], {
      preferredCoordinateSystem: PreferredCoordinateSystem.BEAM,
    })
    expect([lastOf(messages), end]).toEqual([
      { type: 'error', data: new Error('No transfer matrix in config file') },
      'dropped',
    ])
  })

  test('when a write fails', async () => {
    const { messages, end } = await runConverter(Kind, [profiles(2)], {
      onWrite: () => Promise.reject(new Error('Disk full')),
    })
    expect([lastOf(messages), end]).toEqual([{ type: 'error', data: new Error('Disk full') }, 'dropped'])
  })

  test('when it is cancelled', async () => {
    const { messages, end } = await runConverter(Kind, [profiles(2)], {
      // The cancel arrives in the middle of a write. Both its own handling and the conversion it
      // stops report the state, so the test looks at the last message.
      onWrite: converter => converter.handleMessage({ data: { type: 'cancel' } }),
    })
    expect([lastOf(messages), end]).toEqual([state(ConversionState.canceled), 'dropped'])
  })
})

describe('the channel from a worker to its file', () => {
  async function connect(onWrite?: () => Promise<void>) {
    const { port1, port2 } = new MessageChannel()
    const { file, output } = createTestOutput(onWrite)
    const served = serveOutput(port1, output)
    return { file, served, writer: await connectOutput(port2) }
  }

  test('holds the worker back while the disk is slow, and loses nothing', async () => {
    // The promise's executor runs at once, so `release` is the real resolver before anything can
    // call it.
    let release = () => {}
    const slowDisk = new Promise<void>(resolve => (release = resolve))
    const { file, served, writer } = await connect(() => slowDisk)
    const bytes = Buffer.alloc(12e6, 'abcdefg')
    // The writer gets a copy, which leaves `bytes` whole for the comparison whatever becomes of
    // the buffer sent.
    const writing = writer.write(new Uint8Array(bytes)).then(() => writer.close())
    // No write can complete before `release`, so these sixteen have begun without an answer from
    // the disk.
    await vi.waitFor(() => expect(file.writes).toHaveLength(16))
    release()
    await writing
    expect([Buffer.concat(file.writes).equals(bytes), await served.end()]).toEqual([true, true])
  })

  test('does not close a file whose last write failed', async () => {
    const { file, served, writer } = await connect(() => Promise.reject(new Error('Disk full')))
    // This write resolves although the disk refuses it: the failure shows when the file is closed.
    await writer.write(Uint8Array.of(1))
    await expect(writer.close()).rejects.toThrow('Disk full')
    expect([await served.end(), file.end]).toEqual([false, 'dropped'])
  })
})

test('readStringDataRecords looks at so many records of any kind', async () => {
  const file = new Blob([textRecord('first'), profileRecord(), textRecord('second')] as BlobPart[])
  const read = async (limit?: number) => (await readStringDataRecords([file], limit)).map(record => record.string)
  // With a limit of 2 the profile uses up the second place, so the second text is not reached.
  expect([await read(2), await read()]).toEqual([['first'], ['first', 'second']])
})
