/*
 * Checks that an instrument at work is protected from the rest of the application: other pages are
 * covered while it starts or is deployed, a function test is undone, and closing the window asks
 * first. The tests share one application and run in order, each with an instrument from user.plan.
 * Whether work was left alone or undone is read from the simulator's state and settings. The last
 * test closes the page for good, so no other may follow it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Simulator } from '../simulator/simulator'
import { startPlanning } from './helpers/planning-user'

// Each kind of work against each way out is tried in src/running-work.test.ts; here, that pages and window go by it.

let user: Awaited<ReturnType<typeof startPlanning>>
beforeAll(async () => void (user = await startPlanning()))
afterAll(() => user?.stop())

/**
 * The values come in the order of the names, with undefined for a setting that does not exist.
 */
const readSettings = ({ instrument }: Simulator, group: string, ...names: string[]) =>
  names.map(name => instrument.settings.get(group)?.get(name)?.value)

/**
 * The page does open, as its heading shows, but a card with the reason lies over it.
 */
async function expectCovered(route: string, title: string, reason: string) {
  await user.goTo(route)
  await user.page.locator('h1', { hasText: title }).waitFor()
  await user.page.locator('.guard-card', { hasText: reason }).waitFor()
}

async function disconnect() {
  await user.page.locator('.disconnect-button').click()
  await user.expectUnconnected()
}

it('keeps other pages from an instrument that is being started, and then from the deployed one', async () => {
  const simulator = await user.plan({ family: 'ondrel2' })
  await user.next(3)
  await user.type('Measurement interval', '1800')
  await user.next(2)
  await user.button('Start deployment').click()
  await user.passChecks()
  // Ordered only after the checks, which thus run at full speed. From the confirmation on, each
  // answer takes two seconds, which keeps the start going while two pages are visited.
  simulator.order({ delayMs: 2000 })
  await user.answer('Deployment summary', 'Confirm')
  await expectCovered('/testInstrument', 'Test instrument', 'Starting the deployment is not finished')
  await expectCovered('/maintenance/reset', 'Maintenance', 'Starting the deployment is not finished')
  simulator.order()

  await user.dialog('Successful deployment!').waitFor()
  await user.page.keyboard.press('Escape')
  await user.dialog('Successful deployment!').waitFor({ state: 'detached' })
  await expectCovered('/downloadData', 'Download data', 'The instrument is deployed')
  await disconnect()
  // Disconnecting from a deployed instrument must send nothing more: DEPLOY stays the last
  // command, and the measurement goes on.
  expect([simulator.received.at(-1), simulator.instrument.state]).toEqual([
    expect.stringContaining('DEPLOY'),
    'measuring',
  ])
  expect(readSettings(simulator, 'PLAN', 'MIAVG', 'FN')).toEqual(['1800', expect.stringMatching(/^"\w/)])
})

it('undoes a function test before Disconnect, and after a pulled cable before a plan is made', async () => {
  // Another unit than before: for that one the user has a plan of his own.
  const simulator = await user.plan({ family: 'welm2', settings: 'PLAN FN="DEP01" MIAVG=900' })
  // A function test overwrites the plan with an empty name and an interval of 1, so these values
  // tell a running test from the user's own plan.
  const readPlan = () => [simulator.instrument.state, ...readSettings(simulator, 'PLAN', 'FN', 'MIAVG')]
  async function startTest() {
    await user.goTo('/testInstrument')
    await user.button('Start function test').click()
    await expect.poll(readPlan).toEqual(['measuring', '""', '1'])
  }
  await startTest()
  await disconnect()
  // Read once, without polling: the plan must be back by the time the application shows itself
  // unconnected.
  expect(readPlan()).toEqual(['command', '"DEP01"', '900'])

  await user.connect()
  await user.expectConnected(user.path)
  await startTest()
  // With the cable out, nothing can be undone. The instrument goes on measuring with the settings
  // of the test until the user connects again and agrees to stop it.
  await simulator.pull()
  await user.expectTold('The connection to the instrument was lost')
  await simulator.plug()
  await user.goTo('/connection')
  await user.connect()
  await user.page.getByRole('button', { name: 'Yes, stop the deployment' }).click()
  await user.expectTold('That is now done')
  await user.openPlan()
  await user.next(3)
  // A plan that took over the settings of the test would show 1 here.
  expect(await user.field('Measurement interval').inputValue()).toBe('900')
})

it('has the system’s close button ask during a calibration, and not after it', async () => {
  const { page } = user
  const simulator = await user.plan({ family: 'ondrel2', settings: 'USER HX=7 HY=-3' })
  await user.goTo('/calibration/compass')
  await user.expectTold('Instrument compass offset read')
  await user.button('Start').click()
  await user.button('Stop').waitFor()
  // The wait begins before the close, or the event could be missed.
  const asking = page.waitForEvent('dialog')
  await page.close({ runBeforeUnload: true })
  const question = await asking
  expect(question.type()).toBe('beforeunload')
  // Dismissing keeps the page open, which the rest of the test needs.
  await question.dismiss()

  await user.button('Cancel').click()
  await user.button('Start').waitFor()
  // Cancelling must bring back the offsets that the instrument had before the calibration.
  expect(readSettings(simulator, 'USER', 'HX', 'HY')).toEqual(['7', '-3'])
  // A question would keep it open.
  page.on('dialog', dialog => void dialog.dismiss())
  await Promise.all([page.waitForEvent('close'), page.close({ runBeforeUnload: true })])
})
