/*
 * Takes a plan through the steps of the planning page and checks what reaches the simulated
 * instrument: its settings, the order of the commands and its state afterwards. The tests share
 * one application in the variable user, which is replaced after a failure, so it must be read anew
 * in each test. user.plan gives a test its simulator, and start runs the checks and confirms the
 * summary. Results are then read from the simulator through setting, listCommands and
 * listKeywords, and from files that the application saved.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { error, unwrapNmea } from '../simulator/peer/replies'
import type { Simulator } from '../simulator/simulator'
import { startPlanning } from './helpers/planning-user'

let user: Awaited<ReturnType<typeof startPlanning>>
// 5 hours and 45 minutes ahead of UTC.
const startApplication = async () => void (user = await startPlanning({ env: { TZ: 'Asia/Kathmandu' } }))
beforeAll(startApplication)
// A test that fails may leave a dialog open, or another language.
afterEach(async ({ task }) => {
  // stop must be over before the new start assigns user, or the old application would be left
  // running. After a test that passed, the application is kept.
  if (task.result?.state === 'fail') await user.stop().then(startApplication)
})
afterAll(() => user?.stop())

/**
 * Values are compared as text in the form the instrument holds them, so a string keeps its quotes:
 * '"OFF"', but '1200'. An unknown group or name gives undefined.
 */
const setting = ({ instrument }: Simulator, group: string, name: string) =>
  instrument.settings.get(group)?.get(name)?.value
/**
 * from is an index into all lines received. A test notes the length beforehand to leave out
 * earlier commands, such as those of connecting.
 */
const listCommands = ({ received }: Simulator, from = 0) => received.slice(from).map(line => unwrapNmea(line) ?? line)
/** Each run of equal keywords once. */
const listKeywords = (simulator: Simulator, from = 0) =>
  listCommands(simulator, from)
    .map(command => command.split(',')[0])
    .filter((keyword, index, all) => keyword !== all[index - 1])

/**
 * Returns once the summary is confirmed, not when the instrument has started: the callers differ
 * in what they expect next.
 */
async function start() {
  await user.button('Start deployment').click()
  await user.passChecks()
  await user.answer('Deployment summary', 'Confirm')
}

it('plans on every step, and starts at the planned time after all checks', async () => {
  // A unit of its own: its plan comes back with it.
  const simulator = await user.plan({ family: 'ondrel2', model: 'Profiler 2 MHz' })
  await user.page.getByRole('button', { name: 'Modem' }).click()
  await user.tick('Enable')
  await user.next(2)
  await user.choose('Sound velocity', 'Fixed')
  await user.type('Fixed sound velocity', '1600')
  await user.next()
  const energy = Number(await user.figure('Energy usage'))
  // No Enter: the click that ends the typing must also arrive.
  await user.field('Measurement interval').fill('1200')
  await user.next()
  // The figure is computed anew after the change, hence the poll. Measuring less often must need
  // less energy, which also proves that the typed interval arrived.
  await expect.poll(async () => Number(await user.figure('Energy usage'))).toBeLessThan(energy)
  await user.choose('Telemetry format', 'DF101')
  await user.next()
  await user.tick('Start now')
  await user.tick('Use UTC time')
  await user.choose('LED status', 'Off')
  await user.write('Name', 'Fjord')
  // February has no 30th day. The date must be refused and not rolled over into March.
  await user.field('Deployment time (local)').fill('2099-02-30 05:00:00')
  await user.button('Start deployment').click()
  await user.expectTold('"2099-02-30 05:00:00" is not a valid deployment time')
  await user.field('Deployment time (local)').fill('2099-03-01 05:00:00')

  // As one does who is sent to the calibration pages.
  await user.goTo('/connection')
  // Only when the old card is gone does openPlan show a new one, and then everything entered so
  // far must still be there.
  await user.page.locator('.planning-card').waitFor({ state: 'detached' })
  await user.openPlan()

  // Taken this late so that the list of commands begins with the checks.
  const before = simulator.received.length
  // The second click must not set off a second run: the expected sequence is anchored at both ends
  // and would show the repetition.
  await user.button('Start deployment').dblclick()
  await user.passChecks()
  await user.dialog('Fully open the coupler').getByRole('button', { name: 'Start' }).click()
  await user.answer('Close the coupler', 'Start')
  // The summary spans several lines, which the s flag lets the dots cross. Interval, name and time
  // must come in this order.
  expect(await user.dialog('Deployment summary').innerText()).toMatch(/1200.*Fjord.*2099-03-01 05:00:00/s)
  await user.answer('Deployment summary', 'Confirm')
  await user.dialog('Successful deployment!').waitFor()

  // Repeated commands count once here, so several SETDEFAULT or ADDLINE in a row do not matter.
  // What matters is that everything is saved before DEPLOY, and that DEPLOY is last.
  expect(listKeywords(simulator, before).join(' ')).toMatch(
    /^GETUSER READABSPRESSURE GETUSER READIMCCT ID SETINST .*SETDEFAULT .*ADDLINE SETPLAN .*SAVE SETINST SAVE DEPLOY$/,
  )
  // 05:00 on 1 March less 5:45 is 23:15 on the day before, which is 28 February, as 2099 is no
  // leap year.
  expect(listCommands(simulator).at(-1)).toBe('DEPLOY,TIME="2099-02-28 23:15:00"')
  const { recorder, state } = simulator.instrument
  expect(state).toBe('measuring')
  const written = ['PLAN MIAVG', 'PLAN SV', 'TMAVG DF', 'IMM EN', 'INST LED'].map(name => name.split(' '))
  expect(written.map(([group, name]) => setting(simulator, group, name))).toEqual(['1200', '1600', '101', '1', '"OFF"'])
  const copy = recorder.read(recorder.names.find(name => name.endsWith('_Fjord.deploy'))!)
  expect(copy.toString()).toContain('"OpenTestStatus":"BAD","OpenTestZ":4')

  await user.answer('Successful deployment!', 'Ok')
  await user.expectUnconnected()
  // The connection ends with the deployment, and must not be reported as lost.
  expect(await user.page.getByText('connection to the instrument was lost').count()).toBe(0)
})

it.each([
  // The 2D profiler has nothing to choose on the first two steps, the Welm2 nothing on the first.
  { family: 'welm2', choice: 'Waves', written: ['PLAN BURST 1', 'PLAN MIAVG 1800', 'TMAVG EN 1'] },
  { family: 'horizontalProfiler2D', written: ['PLAN MIAVG 1800', 'TMAVG EN 1'] },
  {
    family: 'pellix2',
    part: 'Sync',
    choice: 'Echo sounder',
    written: ['SYNC EN 1', 'BURST ECHO 1', 'BURST MI 1800', 'TMAHRS EN 1'],
  },
] as const)('starts a $family at once with what was planned on each step', async ({ family, written, ...edits }) => {
  const simulator = await user.plan({ family })
  await user.type('Deployment length', '1')
  if (edits.part) {
    await user.button(edits.part).click()
    await user.tick('Enable')
  }
  // Every family goes through the same number of steps, even where a step offers it nothing to
  // choose.
  await user.next()
  if (edits.choice) await user.tick(edits.choice)
  await user.next()
  await user.type('Salinity', '12')
  await user.next()
  await user.type('Measurement interval', '1800')
  await user.next()
  // Clicks the telemetry checkbox that is enabled and passes over any disabled one of the same
  // name.
  await user.page.getByRole('checkbox', { name: 'Enable telemetry', disabled: false }).click()
  await user.next()
  await user.page.getByRole('checkbox', { name: 'Start now' }).check()
  await user.write('Name', 'Reef')
  await start()
  await user.answer('Data recording will start in 0 seconds from now.', 'Ok')
  await user.expectUnconnected()
  // The Pellix2 is started by a bare DEPLOY; the others get a time even when they start at once.
  expect(listCommands(simulator).at(-1)).toMatch(family === 'pellix2' ? /^DEPLOY$/ : /^DEPLOY,TIME=/)
  expect([simulator.instrument.state, setting(simulator, 'PLAN', 'FN')]).toEqual([
    'measuring',
    expect.stringContaining('_Reef.'),
  ])
  // A line such as "PLAN SA 12" splits into group, name and value. Comparing whole triples makes a
  // failure name the setting concerned.
  const expected = [...written, 'PLAN SA 12'].map(line => line.split(' '))
  expect(expected.map(([group, name]) => [group, name, setting(simulator, group, name)])).toEqual(expected)
})

it('lets no slip of the hand change the plan or skip a question', async () => {
  const { page, field } = user
  // An offset of 0 is what later brings up the question about the pressure offset.
  await user.plan({ family: 'ondrel2', settings: 'USER POFF=0' })
  await user.next(3)
  await user.type('Profile end', '10.4')
  await field('Measurement interval').click()
  // The step may still be sliding open, and take the field away from under the pointer.
  const countFocusedAfterWheel = async () => {
    await field('Measurement interval').hover()
    await page.mouse.wheel(0, 100)
    return page.locator('input:focus').count()
  }
  // Turning the wheel over a focused number field would change its value. Once the field has lost
  // the focus, 600 must still stand in it.
  await expect.poll(countFocusedAfterWheel).toBe(0)
  expect(await field('Measurement interval').inputValue()).toBe('600')

  // A tap moves the focus and clicks in one turn.
  await field('Deployment length').fill('45')
  // Focus and click happen in one call, so the page gets no turn between the end of the typing and
  // the step back. Reaching the Salinity field next proves that the step back worked.
  await user.button('Back').evaluate((back: HTMLElement) => (back.focus(), back.click()))
  await field('Salinity').click()
  await user.type('Deployment length', '46')
  await user.next()
  expect(await field('Profile end').inputValue()).toBe('10.4')

  // A decimal comma is accepted and shown as a point.
  await user.type('Cell size', '0,5')
  expect(await field('Cell size').inputValue()).toBe('0.5')
  // All at once, as from the clipboard.
  await field('Cell size').selectText()
  // insertText causes no key events, so the comma must be replaced in the text itself and not by
  // watching the keys.
  await page.keyboard.insertText('0,6')
  await page.keyboard.press('Tab')
  expect(await field('Cell size').inputValue()).toBe('0.6')

  await user.button('Start deployment').click()
  await user.dialog('The pressure offset has not been set').waitFor()
  // The second press of a double click, landing where the pointer still is although the question
  // is now open. Neither this nor Escape may close it, or the answer below would find no dialog.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  await page.keyboard.press('Escape')
  await user.answer('The pressure offset has not been set', 'Yes')
  // A trial click makes all the checks of a click without clicking: the button must be enabled and
  // uncovered again.
  await user.button('Start deployment').click({ trial: true })
})

it('never starts after a save that was refused, nor tells of a start that was cut off', async () => {
  const simulator = await user.plan({ family: 'ondrel2' })
  simulator.order({ refusal: error(), at: 'SETAVG', reason: 'Memory is locked' }, 1)
  await start()
  await user.expectTold('Could not configure instrument. Memory is locked')
  await user.button('Start deployment').click({ trial: true })
  // DEPLOY would start the instrument with a half-written plan.
  expect(listKeywords(simulator)).not.toContain('DEPLOY')

  simulator.order({ refusal: error(), at: 'DEPLOY', reason: 'Battery is low' }, 1)
  await start()
  await user.expectTold('Could not start deployment. Battery is low')

  simulator.order({ refusal: error(), dieAfter: 0, at: 'DEPLOY' })
  await start()
  await user.expectTold('The connection to the instrument was lost.')
  // The message of the previous attempt may still be on the page. The lookahead rules it out, so
  // that one about the cut connection is needed.
  await user.expectTold(/Could not start deployment\. (?!Battery)/)
  // The instrument has not started either, so a report of success would be wrong.
  expect([await user.dialog('Successful').count(), simulator.instrument.state]).toEqual([0, 'command'])
})

it('plans offline into a file, which the connected twin takes', async () => {
  const path = join(user.application.folder, 'plan.deploy')
  await user.goTo('/virtual')
  await user.page.getByText('2 MHz 500 m Gen2').click()
  await user.openPlan()
  expect(await user.page.locator('.planning-footer').innerText()).toBe('Save to file')
  await user.next(3)
  await user.type('Measurement interval', '900')
  await user.type('Deployment length', '9000')
  await user.application.answerDialog(path)
  await user.button('Save to file').click()
  await user.answer('You have performance warnings.', 'Save')
  // Until the file exists, reading fails; the empty text lets the poll go on.
  await expect.poll(() => readFile(path, 'utf8').catch(() => '')).toContain('MIAVG=900')

  const simulator = await user.plan({ family: 'ondrel2', model: 'Current Meter' })
  await user.type('Deployment length', '30')
  const damaged = join(user.application.folder, 'damaged.deploy')
  // One digit is changed and the hash in the file left as it was, so the two no longer agree.
  await writeFile(damaged, (await readFile(path, 'utf8')).replace('"value":900', '"value":901'))
  await user.page.locator('input[type=file]').setInputFiles(damaged)
  await user.expectTold('The deployment file hash check failed')
  await user.button('Load from file').click()
  await user.expectTold('The plan was loaded from')
  await user.next(3)
  // 900 was typed into the offline plan alone, so it can only have come from the file.
  await expect.poll(() => user.field('Measurement interval').inputValue()).toBe('900')
  await user.button('Save to instrument').click()
  await user.expectTold('Instrument configured (but not started).')
  // Saving writes the plan and leaves the instrument in command mode.
  expect([simulator.instrument.state, setting(simulator, 'PLAN', 'MIAVG')]).toEqual(['command', '900'])
})
