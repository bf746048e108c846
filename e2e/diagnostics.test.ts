/*
 * Runs the spectrum analyzer and the probe check of simulated instruments through the page. It
 * checks that the charts move, that a recording has no gaps and that the instrument gets its own
 * settings back. connect plugs in an instrument whose plan is named DEP01; the name is blank while
 * the analyzer runs and must return afterwards, which the tests read from the simulator and not
 * from the page. Both tests share one page, and an error thrown in it fails the test during which
 * it came.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { error } from '../simulator/peer/replies'
import type { SimulatorOptions } from '../simulator/simulator'
import { startConnecting } from './helpers/connecting'
import { expectMoving, readChart } from './helpers/data-panel'

let user: Awaited<ReturnType<typeof startConnecting>>
const pageErrors: Error[] = []
beforeAll(async () => {
  user = await startConnecting('serial')
  user.page.on('pageerror', error => pageErrors.push(error))
})
// splice(0) hands over the errors and empties the list, so an error is not charged to the next
// test as well.
afterEach(() => expect(pageErrors.splice(0)).toEqual([]))
afterAll(() => user?.stop())

const tab = (name: string) => user.page.getByRole('tab', { name, exact: true })
const text = (shown: string) => user.page.getByRole('main').getByText(shown, { exact: true })
const valuesOf = (label: string | RegExp) =>
  user.page
    .locator('.tv-value', { has: user.page.getByText(label, { exact: true }) })
    .locator('.tv-value__cell')
    .allInnerTexts()

/** `ownSetting` is a command that makes it differ from its defaults. */
async function connect(options: Omit<SimulatorOptions, 'link'>, ownSetting?: string) {
  await user.goTo('/connection')
  const simulator = await user.plugIn({ settings: 'PLAN FN="DEP01"', ...options })
  // Given before the connect, so that the application finds the setting already in place.
  if (ownSetting) simulator.instrument.answer(ownSetting, false)
  await user.connect()
  await user.page.locator('.connected-device').getByText('Serial number').waitFor()
  await user.goTo('/diagnostics')
  // Gives the value as the instrument holds it, with the quotation marks of a text, or undefined
  // when the group or the name is missing.
  const setting = (group: string, name: string) => simulator.instrument.settings.get(group)?.get(name)?.value
  return { simulator, setting }
}

async function switchOption(name: string) {
  await user.button('Chart options').click()
  const option = user.page.getByRole('switch', { name })
  await option.click()
  await user.page.keyboard.press('Escape')
  // The menu must be gone before the caller goes on, or it could catch the next click.
  await option.waitFor({ state: 'detached' })
}

/** The ensemble counters of the spectrum records in a recording. */
function listSpectrumCounters(file: Buffer): number[] {
  const header = Buffer.from([0xa5, 10, 0x20])
  const counters: number[] = []
  // The counter takes the 4 bytes from offset 82, so a record needs at least 86 bytes; one cut off
  // earlier at the end of the file ends the loop.
  for (let at = file.indexOf(header); at >= 0 && at + 86 <= file.length;) {
    counters.push(file.readUInt32LE(at + 82))
    // The length at offset 4 counts what follows the 10 bytes of header: a record at 0 with length
    // 200 lets the search go on at 210. Skipping the content keeps bytes in it that look like a
    // header from being counted.
    at = file.indexOf(header, at + 10 + file.readUInt16LE(at + 4))
  }
  return counters
}

it('shows the spectrum and the velocities of a Welm2, records them, and gives the plan its name back', async () => {
  const { simulator, setting } = await connect({ family: 'welm2' })
  await user.choose('Number of frequency bins', '1024')
  await user.page.getByText('SETSPECTRUM, EN=1, BW="BROAD", NFFT=1024').waitFor()
  await user.button('Start spectrum analyzer').click()
  await user.button('Open data table').click()
  await expect.poll(() => valuesOf('Number of bins')).toEqual(['1024'])
  expect(setting('PLAN', 'FN')).toBe('""')
  await expect.poll(() => valuesOf(/^Amplitude at 1000 kHz/)).toHaveLength(3)
  await expectMoving(() => readChart(user.page))

  const path = join(user.application.folder, 'noise.orvex')
  // The answer has to be ready before the click that opens the dialog.
  await user.application.answerDialog(path)
  await user.button('Start data recording to file').click()
  await user.button('Stop data recording to file').waitFor()
  await switchOption('Projections and distribution')
  await text('Distribution').waitFor()
  await user.button('Pause charts').click()
  const pausedAt = await valuesOf('Ensemble count')
  // This takes the number as it stands now, while the poll reads the live property. With 20
  // records sent it waits for the 25th, so an unchanged count on the page means that the charts
  // are paused and not that data is lacking.
  const { recordsSent } = simulator
  await expect.poll(() => simulator.recordsSent).toBeGreaterThan(recordsSent + 4)
  expect(await valuesOf('Ensemble count')).toEqual(pausedAt)
  await user.button('Continue updating charts').click()
  await expectMoving(() => valuesOf('Ensemble count'))
  await user.button('Redraw dashboard').click()
  await text('Distribution').waitFor({ state: 'detached' })

  await tab('Spectrum and DF3 Velocity').click()
  await user.page.getByText('Time Series @').first().waitFor()
  await expectMoving(() => readChart(user.page, 'last'))
  await user.button('Stop and return to command mode').click()
  await user.button('Start spectrum analyzer').waitFor()
  expect([simulator.instrument.state, setting('PLAN', 'FN'), setting('SPECTRUM', 'EN')]).toEqual([
    'command',
    '"DEP01"',
    '0',
  ])

  const file = await readFile(path)
  // Latin-1 turns each byte into one character, so the pattern checks bytes: four fixed ones and
  // six free ones make the header, and the text starts with "ID,". The s flag lets the dot match a
  // line feed byte, too.
  expect(file.toString('latin1', 0, 13)).toMatch(/^\xa5\n\xa0\x30.{6}ID,/s)
  const counters = listSpectrumCounters(file)
  expect(counters.length).toBeGreaterThan(2)
  // The counters must follow one another, such as 7, 8, 9: pausing the charts, redrawing and
  // changing tabs may not cost the recording a record.
  expect(counters).toEqual(counters.map((_, index) => counters[0] + index))
})

it('checks the probe of a Pellix2 after a refused start, until planning stops it and drops its old plan', async () => {
  const { simulator, setting } = await connect({ family: 'pellix2' }, 'SETBURST,MI=900')
  // Planning is opened before the check so that it already has settings that can turn out to be
  // changed at the end.
  await user.goTo('/planning/hardware')
  await text('Recorder capacity').waitFor()
  await user.goTo('/diagnostics')
  await tab('Probe check').click()
  // Meant for one START; the second start below succeeds without a new order.
  simulator.order({ at: 'START', refusal: error(), reason: 'Battery low' }, 1)
  await user.button('Start probe check').click()
  await user.expectTold('Failed to start streaming probe check data: Battery low')
  // A refused start must give the plan its name back just as a stop does.
  await expect.poll(() => setting('PLAN', 'FN')).toBe('"DEP01"')

  await user.button('Start probe check').click()
  await user.button('Open data table').click()
  await expect.poll(() => valuesOf('Samples pr beam')).toEqual(['100'])
  await expectMoving(() => readChart(user.page))
  await switchOption('Show average data')
  await text('Average beam 3').waitFor()
  await tab('Spectrum').click()
  await text('Spectrum analyzer is not available while running probe check.').waitFor()

  await user.goTo('/planning/hardware')
  // The check is stopped from the planning page, and the instrument must end up as if it had been
  // stopped under diagnostics.
  await user.button('Stop diagnostics').click()
  await user.expectTold("The instrument's settings have changed")
  await user.page.locator('.guard-card').waitFor({ state: 'detached' })
  expect([simulator.instrument.state, setting('PLAN', 'FN'), setting('BURST', 'PROBE')]).toEqual([
    'command',
    '"DEP01"',
    '0',
  ])
  await user.goTo('/diagnostics')
  // One more start shows that diagnostics still works after it was stopped from elsewhere.
  await user.button('Start spectrum analyzer').click()
  await expectMoving(() => readChart(user.page))
})
