// @vitest-environment happy-dom
import { File } from 'node:buffer'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, watch } from 'vue'
import { fileRepairMessages } from '@/i18n/data/file-repair-messages'
import { createTranslator } from '@/i18n/translator'
import { collectNotifications } from '@/instruments/logging/test-notifications'
import { frame } from '@/records/kit/test-frame'
import { f32s, i16s, layOut, u16s, u32s } from '@/records/kit/test-bytes'
import { readDatasets } from '@/records/lookup'
import type { StringData } from '@/records/orvex/string-data'
import { REPAIR_CHUNK_SIZE, repairRecording } from './repair-recording'
import { useFileRepair } from './use-file-repair'
import { findRecordingBugs } from './use-repair-check'
import type { VelocityRecord } from './velocity-record'

/**
 * The mock factory below is hoisted above the imports, so the function it hands out must be
 * created in a hoisted call too.
 */
const chooseFileToSave = vi.hoisted(() => vi.fn())
vi.mock('@/engine/files/save-file', () => ({ chooseFileToSave }))
// Each test gets its own stores; `void` keeps the hook from returning the store container.
beforeEach(() => void setActivePinia(createPinia()))
// Puts the silenced `console.error` back, so that the next test reports its errors again.
afterEach(() => vi.restoreAllMocks())

/**
 * The smallest 16-bit count marks a cell without a value. `countsOf` gives the same number for it,
 * so rows that go in and rows that come out are written alike.
 */
const none = -32768
const hardIronFault = 'FW=10002,FWMINOR=3'
const compassFaults = 'FW=9001,FWMINOR=6,SENSOR="J-1"'
/**
 * The serial number equals the 7 that both record builders write; a list without it ends the
 * repair, as the last case of the runs below shows.
 */
const compensationList = [{ InstrumentSerialNumber: '7', Px: [0], Py: [0], Pz: [0] }]
/**
 * Keyed by the number of beams, because a matrix must be as wide as the record has rows.
 */
const matrices: Record<number, string> = {
  2: 'ROWS=2,COLS=2,M11=1,M12=1,M21=-1,M22=1',
  3: 'ROWS=3,COLS=3,M11=2,M12=-1,M13=-1,M21=0,M22=-1,M23=1,M31=1,M32=1,M33=1',
  4: 'ROWS=4,COLS=4,M11=1,M12=0,M13=-1,M14=0,M21=0,M22=-1,M23=0,M24=1,M31=1,M32=0,M33=1,M34=0,M41=0,M42=1,M43=0,M44=1',
}

const text = (content: string) => frame(160, new TextEncoder().encode(content))
/**
 * The defaults give the hard-iron fault alone. Its offsets of 50 and -50 turn the field (100, 0,
 * 0) into (0, 100, 0): 100 - 2 * 50 = 0 and 0 + 2 * 50 = 100.
 */
const configuration = ({ firmware = hardIronFault, product = 'Ondrel', beams = 3 } = {}) =>
  text(
    `ID,STR="${product}"\r\nGETHW,${firmware}\r\nGETUSER,HX=50,HY=-50,HZ=0\r\nGETAVG,ZCELL=1\r\nGETXFAVG,${matrices[beams]}`,
  )

// Both lie level and looked north, as the field (100, 0, 0) says; without the hard iron's 100 they look east.
function format7(rows: number[][], coordinates = 0) {
  // The keys are byte offsets within the data. The heading at 48 is not set and so stays 0, which
  // is the north of the recorded state.
  const pieces = { 0: [1], 2: u16s(160), 8: [1], 20: u32s(7), 76: [rows.length, coordinates, rows[0].length] }
  // With the scale of 0.001 a count of 100 means 0.1 m/s. The velocities begin at 160, one
  // component after the other.
  const readings = { 104: f32s(100, 0, 0), 132: f32s(0.001), 147: [4], 160: i16s(...rows.flat()) }
  return frame(38, layOut(160 + 2 * rows.flat().length, { ...pieces, ...readings }))
}
function format3(rows: number[][], coordinates = 0) {
  // Beams, coordinate system and cells share 16 bits: three beams, system 1 and two cells give
  // 12288 + 1024 + 2 = 13314.
  const pieces = { 0: [3, 76, 0x20], 4: u32s(7), 30: u16s((rows.length << 12) | (coordinates << 10) | rows[0].length) }
  // The scale is a power of ten in a signed byte: -3 is stored as 253 and gives the same 0.001 as
  // in format 7.
  const readings = { 40: i16s(100, 0, 0), 58: [-3 & 255], 68: u32s(4 << 25), 76: i16s(...rows.flat()) }
  return frame(22, layOut(76 + 2 * rows.flat().length, { ...pieces, ...readings }))
}
/**
 * Three beams with one cell in earth coordinates; at the repaired heading of 90 its counts become
 * 200, -100 and 30.
 */
const profile = format7([[100], [200], [30]])

/**
 * Flipping one bit of the last byte breaks the data checksum but keeps the length. `with` copies,
 * so the sound record stays usable.
 */
const damaged = (record: Uint8Array) => record.with(-1, record[record.length - 1] ^ 1)

/**
 * Two dots in the name let the test of the suggested name show that just the last one starts the
 * extension.
 */
const toFile = (...parts: Uint8Array[]) => new File([Buffer.concat(parts)], 'a.b.odl') as unknown as globalThis.File

/**
 * Goes the way of the application: the faults are found in the file itself and not set by hand.
 * The output is then read again as a recording of its own.
 */
async function repair(input: globalThis.File) {
  const written: Uint8Array[] = []
  const output = { write: async (bytes: string | Uint8Array) => void written.push(bytes as Uint8Array) }
  await repairRecording({ input, output, bugs: await findRecordingBugs([input], true), compensationList })
  const file = toFile(...written)
  const [texts, records]: [string[], VelocityRecord[]] = [[], []]
  // Damaged records are skipped here, so they are missing from `texts` and `records`; tests that
  // care for them look at `bytes`.
  for await (const { dataset } of readDatasets(file.stream(), { invalidAction: 'skip' })) {
    if (dataset.id === 160) texts.push((dataset as StringData).string)
    else records.push(dataset as VelocityRecord)
  }
  return { file, bytes: Buffer.concat(written), texts, records }
}

/**
 * Both builders scale by 0.001, so the factor of 1000 leads back to the stored counts, and
 * rounding removes the floating-point error.
 */
const countsOf = ({ velocityData }: VelocityRecord) =>
  velocityData.map(row => row.map(value => (Number.isFinite(value) ? Math.round(value * 1000) : none)))

// prettier-ignore
test.each([
  ['format 7', format7, [[100, none, 100], [200, 200, 200], [30, 30, none]], [[200, none, 200], [-100, none, -100], [30, 30, none]]],
  ['format 3, four beams', format3, [[100], [200], [30], [-40]], [[200], [-100], [30], [-40]]],
  ['two beams', format7, [[100], [200]], [[200], [-100]]],
])('%s: the current turns with the heading, and what had no value gets none', async (_, write, before, after) => {
  // The same rows are written twice, in earth and in beam coordinates (2). Beam velocities do not
  // depend on the heading, so the second record must keep its counts.
  const { records, texts } = await repair(toFile(configuration({ beams: before.length }), write(before), write(before, 2)))
  expect(records.map(countsOf)).toEqual([after, before])
  // Heading and field are repaired in both records, also where the velocities stay.
  for (const record of records) expect([record.heading, record.magnetometer]).toEqual([90, { x: 0, y: 100, z: 0 }])
  // The offsets change their sign, to fit a field from which they have been taken twice.
  expect(texts[0]).toContain('HX=-50,HY=50,HZ=0')
})

test('the z-cell is put back, and the file claims no other repair', async () => {
  // Two cells per row show that the repair touches the first cell and leaves the second.
  const rows = [[1, 2], [3, 4], [5, 6]] // prettier-ignore
  const opening = configuration({ product: 'Ondrel Z-Cell' })
  // The same rows in earth (0), instrument (1) and beam (2) coordinates, for the three ways the
  // z-cell repair can go.
  const { records, texts } = await repair(toFile(opening, format7(rows), format3(rows, 1), format7(rows, 2)))
  expect(records.map(record => countsOf(record).join(' '))).toEqual(['3,2 -1,4 5,6', '3,2 1,4 5,6', '1,2 3,4 5,6'])
  // The z-cell repair leaves before the compass is looked at, so the heading stays 0.
  expect(records[0].heading).toBe(0)
  expect(texts).toEqual([expect.stringContaining('HX=50'), '\x1aZCELLCORRECTED,FIXED="true",SW="0.0.0-test"'])
})

test.each([
  [{ firmware: hardIronFault }, [], ['COMPASS']],
  [{ firmware: compassFaults }, [], ['COMPASS', 'MAGTEMP']],
  [{ firmware: compassFaults }, [text('COMPASSBUGFIX')], ['MAGTEMP']],
  [{ product: 'Ondrel Z-Cell' }, [], ['ZCELL']],
])('a repaired file is not reported again, and a second repair changes nothing: %o', async (kind, notes, markers) => {
  // The notes stand right behind the configuration, where the check looks for what has been
  // repaired already.
  const first = await repair(toFile(configuration(kind), ...notes, profile))
  // The lookahead leaves the fault's name alone. An old compass note does not match, so the third
  // case counts just the marker that this repair adds.
  expect(first.texts.join().match(/[A-Z]+(?=CORRECTED)/g)).toEqual(markers)
  expect(await findRecordingBugs([first.file], true)).toMatchObject({ hasBug: false })
  // Here the check finds no fault, so the second run has to copy its input byte for byte.
  expect((await repair(first.file)).bytes).toEqual(first.bytes)
})

test('the markers are found behind a configuration that is not the first record', async () => {
  // Three such records make the configuration the fourth, the last place where the check looks for
  // it. The two markers then take places five and six.
  const other = frame(99, new Uint8Array(8))
  const { file, texts } = await repair(toFile(other, other, other, configuration({ firmware: compassFaults }), profile))
  expect(texts).toHaveLength(3)
  expect(await findRecordingBugs([file], true)).toMatchObject({ hasBug: false })
})

test('every sound record comes out once and repaired, and no damaged one comes out sound', async () => {
  // One changed byte gives a record of full length with a wrong checksum.
  const broken = profile.with(100, 1)
  const opening = [configuration(), new Uint8Array(700), broken, profile.subarray(0, 30), profile]
  // The next one begins in the last bytes of the first slice.
  const gap = new Uint8Array(REPAIR_CHUNK_SIZE - 5 - Buffer.concat(opening).length)
  // The last part is a record cut off by the end of the file.
  const { records, bytes } = await repair(toFile(...opening, gap, profile, profile, profile.subarray(0, 100)))
  expect(records.map(record => record.heading)).toEqual([90, 90, 90])
  // Counting from the broken record leaves out the configuration and whatever is written before
  // it.
  const rest = bytes.subarray(bytes.indexOf(broken))
  // The length has room for the broken record, the stub of 30 bytes and three sound records, but
  // not for the gap of zeros or the cut tail.
  expect(rest.length).toBe(broken.length + 30 + 3 * profile.length)
})

test('behind a damaged configuration the z-cell is put back, and the copy passes the check', async () => {
  // The z-cell repair takes nothing from the hard-iron offsets, so it can do without a sound
  // configuration, unlike the compass repair in the runs below.
  const opening = damaged(configuration({ product: 'Ondrel Z-Cell' }))
  const { file, bytes, records } = await repair(toFile(opening, profile))
  expect(records.map(countsOf)).toEqual([[[200], [-100], [30]]])
  // The damaged configuration stays at the start, unchanged to the byte.
  expect(bytes.indexOf(opening)).toBe(0)
  expect(await findRecordingBugs([file], true)).toMatchObject({ hasBug: false })
})

test('a file that gives fewer bytes than it had is not repaired', async () => {
  // An own property hides the getter of the file, so the size promises more bytes than the stream
  // delivers.
  const input = Object.defineProperty(toFile(configuration(), profile), 'size', { value: 5000 })
  await expect(repair(input)).rejects.toThrow('could not be read to its end')
})

test.each([
  ['done', [configuration(), profile], false, 'close', 'saved as fixed.odl'],
  ['cancelled', [configuration(), profile], true, 'abort', 'was canceled'],
  ['without a configuration', [profile], false, 'abort', 'StringData not found'],
  ['in need of a damaged configuration', [damaged(configuration()), profile], false, 'abort', 'is damaged'],
  ['without coefficients', [configuration({ firmware: compassFaults }), profile], false, 'abort', 'of instrument 7'],
])('a run that is %s ends its output and says so', async (_, parts, isCancelled, ending, message) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Collects both ways to end an output, so a run that closed and aborted would show two entries.
  const endings: string[] = []
  const end = (how: string) => async () => void endings.push(how)
  const output = { write: async () => {}, close: end('close'), abort: end('abort') }
  chooseFileToSave.mockResolvedValue({ name: 'fixed.odl', createWritable: async () => output })
  // `useFileRepair` registers a dispose hook, which needs an active scope.
  const run = effectScope().run(() => useFileRepair(createTranslator(fileRepairMessages, 'en')))!
  // Cancels at the first progress that differs from 0. Without the synchronous flush the watcher
  // would wait in a queue, and the run could be over before it is called.
  if (isCancelled) watch(run.progress, run.cancel, { flush: 'sync' })
  const input = toFile(...parts)
  // The empty list is read just for the fault that needs coefficients; there it leads to the
  // message about instrument 7.
  await run.start(input, await findRecordingBugs([input], true), new Blob(['{"records":[]}']))
  expect(chooseFileToSave.mock.lastCall?.[0].suggestedName).toBe('a.b_fixed.odl')
  expect([endings, run.working.value]).toEqual([[ending], false])
  expect(run.outcome.value?.message).toContain(message)
})

test('a run that ends after its page was left is notified', async () => {
  const output = { write: async () => {}, close: async () => {} }
  chooseFileToSave.mockResolvedValue({ name: 'fixed.odl', createWritable: async () => output })
  const notices = collectNotifications()
  const page = effectScope()
  const { start } = page.run(() => useFileRepair(createTranslator(fileRepairMessages, 'en')))!
  const input = toFile(configuration(), profile)
  const bugs = await findRecordingBugs([input], true)
  // This run ends while its page is still there, so it must add no notification.
  await start(input, bugs)
  // Stopping the scope stands for leaving the page; `start` stays callable.
  page.stop()
  await start(input, bugs)
  expect(notices).toEqual([expect.stringContaining('saved as fixed.odl')])
})
