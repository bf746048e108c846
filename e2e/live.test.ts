/*
 * Drives the application against a simulated instrument on a serial line and compares what the
 * user sees and records with what the instrument did. The tests share one user and one page; each
 * plugs in its own instrument through `connect`, which ends on the page for testing it. File
 * dialogs take an answer that was set beforehand, so `answerDialog` has to come before the click
 * that opens one. A test that starts measuring ends by stopping the stream or pulling the cable,
 * which leaves the page free for the next.
 */
import { readdir, readFile, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { SimulatorOptions } from '../simulator/simulator'
import { startConnecting } from './helpers/connecting'
import { expectMoving, readChart } from './helpers/data-panel'

let user: Awaited<ReturnType<typeof startConnecting>>
/**
 * Gathered over the whole run, so an error thrown in one test can also fail a later one that
 * expects the list to be empty.
 */
const pageErrors: Error[] = []
beforeAll(async () => {
  user = await startConnecting('serial')
  user.page.on('pageerror', error => pageErrors.push(error))
})
afterAll(() => user?.stop())

const stop = 'Stop the instrument and return to command mode'
const tab = (name: string) => user.page.getByRole('tab', { name })
const box = (name: string) => user.page.getByRole('checkbox', { name })
/**
 * A label can occur more than once on the page; the last value that carries it counts, and within
 * it the first cell.
 */
const valueOf = (label: string) =>
  user.page
    .locator('.tv-value', { has: user.page.getByText(label, { exact: true }) })
    .last()
    .locator('.tv-value__cell')
    .first()
    .innerText()

async function connect(options: Omit<SimulatorOptions, 'link'>) {
  await user.goTo('/connection')
  const simulator = await user.plugIn(options)
  await user.connect()
  await user.page.locator('.connected-device').getByText('Serial number').waitFor()
  await user.goTo('/testInstrument')
  return simulator
}

async function chooseRecording(path: string) {
  // The answer must be in place before the click, which opens the dialog at once. The size option
  // then shows that the chosen file has been accepted.
  await user.application.answerDialog(path)
  await box('Data recording to file').click()
  await box('Maximum file size').waitFor()
}

it('runs a function test, shows what the instrument measures, and gives it its settings back', async () => {
  const simulator = await connect({ family: 'ondrel2', settings: 'PLAN FN="DEP01" MIAVG=900' })
  const { instrument, received } = simulator
  // Gives the value as the instrument holds it, quotes included: a name is `"DEP01"` and an empty
  // one is `""`.
  const plan = (name: string) => instrument.settings.get('PLAN')?.get(name)?.value
  await user.button('Start function test').click()
  await user.page.getByRole('tab', { name: 'DF7 Velocity data', selected: true }).waitFor()
  // The function test has put its own values in place of the user's: the name is cleared and the
  // interval has gone from 900 to 1.
  expect([plan('FN'), plan('MIAVG'), await tab('DF3').count()]).toEqual(['""', '1', 0])
  await user.button('Open data table').click()
  expect(await valueOf('Number of cells')).toBe('20')
  // With no decimals asked for, anything less than 0.5 away from 12.4 will do.
  expect(Number(await valueOf('Battery'))).toBeCloseTo(12.4, 0)
  await expectMoving(() => readChart(user.page))

  await user.page.evaluate(() => {
    // The original function is kept first, as the replacement would otherwise call itself. Time
    // shown for a record has to come from the instrument and not from this clock, which is now an
    // hour behind.
    const { now } = Date
    // The user sets the computer's clock back.
    Date.now = () => now() - 3_600_000
  })
  await tab('DF7 Sensor data').click()
  await user.button('Open data table').click()
  await user.button('Chart options').click()
  await user.page.getByText('Pitch and roll').click()
  await user.page.keyboard.press('Escape')
  await user.page.locator('#SensorDataDashboard').getByText('Roll', { exact: true }).waitFor()
  await user.button('Pause the charts').click()
  const pausedAt = await valueOf('Time')
  // The instrument's clock has to run more than 3.5 seconds past the displayed time before the
  // next line can show that the pause holds.
  await expect.poll(() => instrument.clock.now().getTime() - Date.parse(pausedAt)).toBeGreaterThan(3500)
  expect(await valueOf('Time')).toBe(pausedAt)
  await user.button('Continue updating charts').click()
  await expectMoving(() => valueOf('Time'))
  // Two records whose year is 64 off, under their old checksum.
  for (let i = 0; i < 2; i++) simulator.damageRecord({ id: 0x26, dataByte: 24, bits: 0x40 })
  // A copy of the count at this moment; the simulator's own goes on rising and ends the loop after
  // three more records.
  const { recordsSent } = simulator
  while (simulator.recordsSent < recordsSent + 3) {
    // A year that is 64 off would exceed the limit of one hour by far. Reading again and again
    // gives a damaged record the chance to show up, if it were accepted.
    expect(Math.abs(Date.parse(await valueOf('Time')) - Date.parse(pausedAt))).toBeLessThan(3_600_000)
  }
  await user.button('Redraw dashboard').click()
  // Redrawing takes back the choice of pitch and roll made above.
  await user.page.locator('#SensorDataDashboard').getByText('Roll', { exact: true }).waitFor({ state: 'detached' })

  await user.button(stop).click()
  // The button works again once the stop is complete, so the settings are compared after that.
  await expect.poll(() => user.button('Start function test').isEnabled()).toBe(true)
  expect(received.join()).toContain('SAVE,CONFIG')
  expect([instrument.state, plan('FN'), plan('MIAVG'), plan('SO')]).toEqual(['command', '"DEP01"', '900', '0'])
  expect(pageErrors).toEqual([])
})

it('records a series that, joined, is what the instrument sent, until another page stops the stream', async () => {
  const { instrument } = await connect({ family: 'welm2', settings: 'PLAN BURST=1 MIAVG=1\nBURST SR=4' })
  const { folder } = user.application
  // Sorting by name gives the order of the series: `run.orvex` would come before `run_002.orvex`,
  // and that before `run_003.orvex`.
  const listFiles = async () => (await readdir(folder)).filter(name => name.startsWith('run')).sort()
  await chooseRecording(join(folder, 'run.orvex'))
  await box('Maximum file size').click()
  // So few samples fill a file quickly, so the second file that the test waits for comes soon.
  await user.page.getByRole('spinbutton', { name: 'Number of samples' }).fill('6')
  await user.page.getByRole('radio', { name: 'Create new file' }).click()
  await box('Include header').click()
  await user.button('Start current configuration').click()
  await tab('DF3 Velocity data').click()
  await expectMoving(() => readChart(user.page))
  await tab('DF3 Sensor data').click()
  await expectMoving(() => readChart(user.page))
  await expect.poll(listFiles).toContain('run_002.orvex')

  await user.goTo('/software')
  await user.page.getByRole('heading', { name: 'Software' }).waitFor()
  // This page asks before it opens. Going back the first time leaves the stream running; the
  // second time the last button lets the page open and ends the stream.
  await user.goTo('/downloadData')
  await user.button('Go back to Test instrument').click()
  await tab('DF3 Sensor data').waitFor()

  await user.goTo('/downloadData')
  await user.page.locator('.guard-card').getByRole('button').last().click()
  await user.page.locator('.guard-card').waitFor({ state: 'detached' })
  const names = await listFiles()
  await user.expectTold(`Recording file closed: ${names.at(-1)}`)
  const [first, ...later] = await Promise.all(names.map(name => readFile(join(folder, name))))
  // Each later file has to begin with a header of its own. Latin-1 turns every byte into one
  // character, and the `s` flag lets the dot match a byte that happens to be a newline.
  for (const file of later) expect(file.toString('latin1', 0, 13)).toMatch(/^\xa5\n\xa0\x30.{6}ID,/s)
  // Drops the repeated header: 10 bytes and then as many as the number at offset 4 says. With 200
  // there, the data starts at byte 210. The first file keeps its header, as the instrument's own
  // recording has one too.
  const joined = Buffer.concat([first, ...later.map(file => file.subarray(10 + file.readUInt16LE(4)))])
  const sent = instrument.recorder.read('Data.orvex')
  // On a serial line the replies to the start and the stop stand around the data.
  expect(joined.includes(sent)).toBe(true)
  // Bounds what the replies may add, so that data recorded twice would be noticed.
  expect(joined.length - sent.length).toBeLessThan(100)
  expect(pageErrors).toEqual([])
})

it('starts with a deployment file, when its dialog has been cancelled before', async () => {
  const { instrument } = await connect({ family: 'ondrel2', settings: 'PLAN MIAVG=1\nAVG AI=1' })
  const path = join(user.application.folder, 'plan.deploy')
  await user.goTo('/planning/hardware')
  await user.application.answerDialog(path)
  await user.button('Save to file').click()
  // Waits for the file's content, because the start below reads the same file.
  await expect.poll(() => readFile(path, 'utf8').catch(() => '')).toContain('SAVE,CONFIG')
  await user.goTo('/testInstrument')
  await user.page.keyboard.press('Control+Alt+n')
  // A cancelled dialog has to end in a message and leave the page able to try again, which the
  // second click shows.
  await user.application.answerDialog(undefined)
  await user.button('Start with a deployment file').click()
  await user.expectTold('Error starting instrument')
  await user.application.answerDialog(path)
  await user.button('Start with a deployment file').click()
  await tab('DF7 Velocity data').waitFor()
  expect(instrument.state).toBe('measuring')
  await user.button(stop).click()
  await user.button('Start function test').waitFor()
  await user.page.keyboard.press('Control+Alt+n')
})

it('sends nothing to a Pellix2 whose line is too slow for its records', async () => {
  const { received } = await connect({ family: 'pellix2', settings: 'VEL SR=64' })
  // Connecting has sent commands already; the comparison at the end covers what comes after this
  // point.
  const count = received.length
  await user.button('Start function test').click()
  const dialog = user.page.getByRole('dialog')
  await dialog.getByText('64 Hz requires a baud rate of at least 230400').waitFor()
  await dialog.getByRole('button').click()
  await dialog.waitFor({ state: 'detached' })
  expect(received.slice(count)).toEqual([])
})

it('draws the echo of a Pellix2, goes on when the disk is full, and keeps a recording when the cable is pulled', async () => {
  const simulator = await connect({ family: 'pellix2', settings: 'BURST ECHO=1\nVEL SR=32' })
  const onFullDisk = join(user.application.folder, 'full.plx2')
  // Every write to `/dev/full` fails with ENOSPC. The link gives the device a name with the ending
  // of a recording.
  await symlink('/dev/full', onFullDisk)
  await chooseRecording(onFullDisk)
  await user.button('Start current configuration').click()
  await user.page.getByRole('tab', { name: 'Echosounder', selected: true }).waitFor()
  await user.expectTold('ENOSPC')
  await user.button('Open data table').click()
  // The values still move after the failed write, so the error has ended the recording but not the
  // display.
  await expectMoving(() => valueOf('Ensemble count'))
  await expectMoving(() => readChart(user.page))

  const path = join(user.application.folder, 'echo.plx2')
  await user.application.answerDialog(path)
  await user.button('Start data recording to file').click()
  await user.button('Stop data recording to file').waitFor()
  // Enough data has to be on disk before the cable goes, or the comparison below would say little.
  await expect.poll(async () => (await readFile(path)).length).toBeGreaterThan(10_000)
  await simulator.pull()
  await user.expectTold('Recording file closed: echo.plx2')
  // The recording began while the instrument was already measuring, so it is one unbroken part of
  // the instrument's data and not the whole.
  expect(simulator.instrument.recorder.read('Data.plx2').includes(await readFile(path))).toBe(true)
  expect(pageErrors).toEqual([])
})
