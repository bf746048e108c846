/*
 * Converts recordings through the page's form and checks the files that come out, partly with
 * readers that run in Python. The tests share one application; before each of them its folder is
 * emptied and the conversion page opened again. Their input is made from one opening and 300
 * profiles kept in memory, which they write whole, cut, damaged or lengthened. Three tests stall
 * the disk to hold a conversion midway while they cancel it, end its worker, or reload or leave
 * the page. A conversion that does not finish must leave the old output file as it was.
 */
import { readdir, readFile, rm, symlink, truncate, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import {
  makeProfiles,
  measureAt,
  opening,
  recordingStart,
  useConversionPage,
  writeLongRecording,
} from './helpers/converting'
import { watchNotifications } from './helpers/notifications'
import { startApplication, type Application } from './harness'
import {
  readWithPython,
  requireForeignReaders,
  type MatArray,
  type MatContent,
  type Table,
  type ZipContent,
} from './readers/foreign-readers'

let application: Application
let converter: ReturnType<typeof useConversionPage>
/**
 * The profiles are also kept one by one, because the test of damaged files cuts single records.
 */
const profiles = makeProfiles(300)
const recording = Buffer.concat([opening, ...profiles])

const pathOf = (name: string) => join(application.folder, name)
const checkBox = (name: string) => application.page.getByRole('checkbox', { name })
const readLines = async (name: string) => (await readFile(pathOf(name), 'utf8')).split('\n')

/**
 * The text is read before OK is pressed, since the dialog is gone afterwards. Waiting until it is
 * hidden keeps it from covering the next click or being taken for a later dialog with the same
 * title.
 */
async function dismiss(title: string): Promise<string> {
  const dialog = application.page.getByRole('dialog').filter({ hasText: title })
  const text = await dialog.innerText()
  await dialog.getByRole('button', { name: 'OK' }).click()
  await dialog.waitFor({ state: 'hidden' })
  return text
}

/**
 * Goes through the DevTools protocol because it can hand the browser a path on disk, which an
 * event made by a script in the page cannot. The drop lands 10 pixels inside the upper left corner
 * of the field. The field must be visible, as boundingBox gives null otherwise.
 */
async function dropAtEdgeOfField(name: string): Promise<void> {
  const { page } = application
  const session = await page.context().newCDPSession(page)
  const { x, y } = (await page.locator('.q-file').boundingBox())!
  const data = { items: [], files: [pathOf(name)], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: x + 10, y: y + 10, data })
  }
}

beforeAll(async () => {
  // The page must show the instrument's clock, not that of this computer.
  application = await startApplication({ isQuiet: true, env: { TZ: 'Asia/Tokyo' } })
  converter = useConversionPage(application)
})
afterAll(() => application.stop())
beforeEach(async () => {
  for (const name of await readdir(application.folder)) await rm(pathOf(name))
  await converter.open()
})

test('a recording becomes zip, CSV and MAT, in which foreign readers find what was measured', async context => {
  requireForeignReaders(context)
  await writeFile(pathOf('bay.orvex'), recording)
  await dropAtEdgeOfField('bay.orvex')
  await application.page.getByText('Ondrel Profiler').waitFor()
  await converter.convert('all.zip')
  // With the string data and the units off, one table is left for the CSV file, which must equal
  // the same table inside the zip file.
  await checkBox('String Data (1 entries)').uncheck()
  await checkBox('Units file').uncheck()
  await converter.convert('one.csv')
  // The last save dialog must have proposed a name made of the recording's name and the table's.
  expect((await application.getDialogCalls()).at(-1)).toContain('bay_AverageVelocityDF.csv')
  await converter.select('Output Format', 'Matlab')
  // Set only for the MAT file. The CSV keeps east and north, from which the speed in the MAT file
  // can be worked out independently.
  await converter.select('Velocity Coordinate System', 'Speed Direction Up')
  await converter.convert('one.mat')

  const [zip, table, mat] = await readWithPython<[ZipContent, Table, MatContent]>(
    ...['all.zip', 'one.csv', 'one.mat'].map(pathOf),
  )
  expect(Object.keys(zip)).toEqual(['Average Velocity DF7.csv', 'String Data.csv', 'Units.csv'])
  expect(zip['Average Velocity DF7.csv']).toEqual(table)
  expect(mat.config).toMatchObject({ idStr: 'Ondrel Profiler', getavgNc: { records: [[20]] } })
  const [header, ...lines] = table
  const data = mat.dataAverageVelocityDF7 as Record<string, MatArray>
  expect([lines.length, data.idx.records.length]).toEqual([300, 300])
  lines.forEach((line, i) => {
    const { sea } = measureAt(i)
    const field = (name: string) => line[header.indexOf(name)]
    const [east, north] = [Number(field('velEast#5')), Number(field('velNorth#5'))]
    expect(`${field('dateTime')}Z`).toBe(sea.time.toISOString())
    expect(Number(field('pressure'))).toBeCloseTo(sea.pressure, 2)
    // The simulator adds a centimetre per second of noise.
    expect(Math.abs(east - sea.current(5.5)[0])).toBeLessThan(0.011)
    // Column #5 counts from one and the MAT array from zero, so index 4 is the same cell. For 0.3
    // east and 0.4 north the speed must be 0.5.
    expect(data.velSpeed.records[i][4]).toBeCloseTo(Math.hypot(east, north), 6)
    // Matlab counts days, and 719529 is the first of January 1970; noon on the following day would
    // be 719530.5. Eight decimals of a day allow a difference of about 0.4 milliseconds.
    expect(data.dateTime.records[i][0]).toBeCloseTo(719_529 + sea.time.getTime() / 86_400_000, 8)
  })
})

test('several files are refused until they are to be merged, and a range narrows the export', async () => {
  const { page } = application
  await writeFile(pathOf('1.renamed'), recording.subarray(0, 50_001))
  await writeFile(pathOf('2.orvex'), recording.subarray(50_001))
  await converter.choose('1.renamed', '2.orvex')
  await dismiss('Batch conversion not supported')
  // Two files without a merge must offer no way to start at all.
  expect(await converter.startButton.count()).toBe(0)

  // Pressed once more at the end of the test, because the application is shared with the tests
  // that follow.
  await page.keyboard.press('Control+Alt+N')
  await checkBox('Merge multiple files').check()
  await page.getByText('Files will be merged in output').waitFor()
  await checkBox('Select All').uncheck()
  await checkBox('Average Velocity DF7 (300 entries)').check()
  await checkBox('Select range to export').check()
  const startField = page.getByRole('textbox', { name: 'Start Time' })
  // Makes the form "date time" without milliseconds and zone, in the instrument's clock. The nine
  // hours equal Tokyo's distance from UTC: a page that took the text for local time would begin at
  // the very start of the recording and cut nothing.
  await startField.fill(new Date(recordingStart + 9 * 3_600_000).toISOString().slice(0, 19).replace('T', ' '))
  await startField.press('Enter')
  await converter.convert('merged.csv')
  await page.keyboard.press('Control+Alt+N')

  const [, first, ...others] = await readLines('merged.csv')
  expect(first.split(';', 2)).toEqual(['61', new Date(recordingStart + 9 * 3_600_000).toISOString().slice(0, -1)])
  // With the first row this makes 240 of the 300 entries, so the range has dropped the 60 before
  // the start time.
  expect(others).toHaveLength(239)
})

test('empty and foreign files say so, and a damaged one gives its sound records', async () => {
  // Each file is named after the length of its content: 0.orvex for the empty one and 21000.orvex
  // for the text.
  for (const content of ['', 'No recording at all. '.repeat(1000)]) {
    await writeFile(pathOf(`${content.length}.orvex`), content)
    await converter.choose(`${content.length}.orvex`)
    expect(await dismiss('No Content')).toContain('No valid data packages found')
  }
  const [first, second, third, fourth] = profiles
  // The second record breaks off after 100 bytes with a whole one behind it, and the fourth breaks
  // off at the end of the file. One invalid package is expected, not two. The damaged second
  // record still uses up index 1, so the third keeps index 2.
  await writeFile(pathOf('cut.orvex'), Buffer.concat([first, second.subarray(0, 100), third, fourth.subarray(0, 200)]))
  await converter.choose('cut.orvex')
  expect(await dismiss('Invalid Data')).toContain('1 invalid data packages')
  await checkBox('Units file').uncheck()
  await converter.convert('cut.csv')
  expect((await readLines('cut.csv')).map(line => line.split(';')[0])).toEqual(['idx', '0', '2'])
})

test('a full disk, a missing matrix, a cancel, a dead worker and a lost input say so and leave the old file', async () => {
  const { page } = application
  await writeLongRecording(pathOf('long.orvex'), profiles, 10e6)
  await writeFile(pathOf('old.csv'), 'old')
  // Replaces the page's Worker by one that remembers its latest instance, so that the test can
  // terminate it later. This has to happen before the conversion creates its worker.
  await page.evaluate(`{
    window.Worker = class extends Worker { constructor(...given) { super(...given); window.lastWorker = this } }
  }`)
  async function interrupt(action: () => Promise<unknown>) {
    const releaseDisk = await converter.stallDisk()
    await converter.start('old.csv')
    // The third entry beside long.orvex and old.csv appears once the conversion writes, so the
    // action meets a conversion that is really under way.
    await expect.poll(() => readdir(application.folder)).toHaveLength(3)
    await action()
    await releaseDisk()
  }
  const expectOldFile = async () => {
    // The exact list also proves that nothing half written stays in the folder.
    expect(await readdir(application.folder)).toEqual(['long.orvex', 'old.csv'])
    expect(await readLines('old.csv')).toEqual(['old'])
  }
  await converter.choose('long.orvex')
  await checkBox('Units file').uncheck()

  await interrupt(() => converter.cancelButton.click())
  await converter.waitForStatus('Canceled')
  await expectOldFile()

  // terminate() raises no event on the worker, so the page must notice the loss by other means.
  await interrupt(() => page.evaluate('lastWorker.terminate()'))
  expect(await dismiss('Conversion Error')).toContain('ended unexpectedly')
  await converter.waitForStatus('Operation Failed')
  await expectOldFile()

  // On Linux every write to /dev/full fails for lack of space, so the link stands for a full disk
  // under an ordinary file name. It is removed afterwards because expectOldFile allows only two
  // entries.
  await symlink('/dev/full', pathOf('full.csv'))
  await converter.start('full.csv')
  expect(await dismiss('Conversion Error')).toMatch(/space/)
  await rm(pathOf('full.csv'))

  await converter.select('Velocity Coordinate System', 'Beam')
  await converter.start('old.csv')
  expect(await dismiss('Conversion Error')).toContain('No transfer matrix in config file')
  await expectOldFile()

  // Leaves the coordinate system that has just failed; otherwise the missing matrix could hide the
  // error of the changed input. The truncation comes last because it spoils the recording.
  await converter.select('Velocity Coordinate System', 'Keep Original')
  await truncate(pathOf('long.orvex'), 1e6)
  await converter.start('old.csv')
  expect(await dismiss('Conversion Error')).toContain('"long.orvex" was moved or changed')
  await expectOldFile()
})

test('a zip file of many pieces is whole; a cancel, a full disk and a closed page leave the old file', async context => {
  requireForeignReaders(context)
  const { page } = application
  await writeLongRecording(pathOf('long.orvex'), profiles, 3e6)
  await converter.choose('long.orvex')
  await converter.convert('long.zip')
  await checkBox('Units file').uncheck()
  await converter.convert('long.csv')
  const [zip, table] = await readWithPython<[ZipContent, Table]>(pathOf('long.zip'), pathOf('long.csv'))
  // Compares to a boolean so that a failure prints false and not the difference between two very
  // long tables.
  expect(zip['Average Velocity DF7.csv'].join('\n') === table.join('\n')).toBe(true)

  await checkBox('Units file').check()
  const old = await readFile(pathOf('long.zip'))
  const names = ['long.csv', 'long.orvex', 'long.zip']
  async function beginAnew() {
    const releaseDisk = await converter.stallDisk()
    await converter.start('long.zip')
    // The fourth entry, beside the three names, is the new zip file in the making.
    await expect.poll(() => readdir(application.folder)).toHaveLength(4)
    return releaseDisk
  }
  const expectOldFile = async () => {
    // Polls because after a reload the page shows nothing that tells when the clearing up is
    // finished.
    await expect.poll(() => readdir(application.folder)).toEqual(names)
    expect((await readFile(pathOf('long.zip'))).equals(old)).toBe(true)
    await expect.poll(() => page.workers()).toEqual([])
  }

  const releaseDisk = await beginAnew()
  await converter.cancelButton.click()
  await converter.waitForStatus('Canceled')
  await expectOldFile()
  // The disk is released only after the check, so the folder must be in order while the writing is
  // still held up.
  await releaseDisk()

  await symlink('/dev/full', pathOf('full.zip'))
  await converter.start('full.zip')
  expect(await dismiss('Conversion Error')).toMatch(/space/)
  await rm(pathOf('full.zip'))

  await beginAnew()
  await page.reload()
  await expectOldFile()
})

test('a conversion whose page was left is there on coming back, and its end is notified', async () => {
  const { page } = application
  await writeFile(pathOf('bay.orvex'), recording)
  // Keeps the conversion unfinished while the test goes to another page and back; otherwise it
  // could end before the card is looked for.
  const releaseDisk = await converter.stallDisk()
  const { expectTold } = await watchNotifications(page)
  await converter.choose('bay.orvex')
  await converter.start('later.zip')
  // Either word may be on show, depending on how far the conversion got before the disk held it.
  await converter.waitForStatus(/Converting|Saving/)
  await application.goTo('/software')
  await page.getByRole('heading', { name: 'Software' }).waitFor()
  await application.goTo('/conversion')
  const card = page.getByRole('region', { name: 'bay.orvex' })
  await card.getByRole('button', { name: 'Cancel' }).waitFor()
  await releaseDisk()
  await expectTold('saved as later.zip')
  await card.waitFor({ state: 'detached' })
  expect(await readdir(application.folder)).toContain('later.zip')
})
