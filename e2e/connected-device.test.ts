/*
 * Drives the application against a simulated serial instrument that is already measuring, and
 * checks the dialog that asks whether to stop it. Both tests share one simulator and one page and
 * depend on their order: the first stops the deployment and ends disconnected, so the second has
 * to put the instrument back to measuring before it connects.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startSimulator, type Simulator } from '../simulator/simulator'
import { startApplication, type Application } from './harness'

let simulator: Simulator
let application: Application
let page: Page

beforeAll(async () => {
  simulator = await startSimulator({ family: 'ondrel2', link: 'serial', state: 'measuring' })
  application = await startApplication({ env: { QUORVANE_SERIAL_PORTS: simulator.path } })
  page = application.page
  await page.evaluate(() => void (location.hash = '/connection/serial'))
})
afterAll(async () => {
  // The optional calls let the cleanup run even when beforeAll failed before one of the two was
  // assigned.
  await application?.stop()
  await simulator?.stop()
})

const button = (name: string) => page.getByRole('main').getByRole('button', { name, exact: true })
const dialog = () => page.getByRole('dialog').filter({ hasText: 'The instrument is deployed' })
const card = () => page.locator('.connected-device')

async function connect() {
  await page.getByRole('combobox', { name: 'Port' }).click()
  await page.getByRole('option', { name: simulator.path }).click()
  await button('Connect').click()
}

it('offers to stop an instrument that measures, and then shows what it is', async () => {
  await connect()
  await dialog().waitFor({ timeout: 30_000 })
  // While the question is open the card must not show details yet; they are expected only after
  // the stop.
  expect(await card().textContent()).not.toContain('Serial number')
  await dialog().getByRole('button', { name: 'Yes, stop the deployment' }).click()
  await dialog().waitFor({ state: 'detached', timeout: 30_000 })
  expect(simulator.instrument.state).toBe('command')
  await expect.poll(() => card().textContent()).toMatch(/Serial number: 100123.*DSP 10005\.9.*Analog C-3/)

  await button('Disconnect').click()
  await button('Connect').waitFor()
})

it('takes its question back when the cable is pulled', async () => {
  simulator.instrument.enter('measuring')
  await connect()
  await dialog().waitFor({ timeout: 30_000 })
  // Nobody answers the dialog here, so the pull alone must close it.
  await simulator.pull()
  await dialog().waitFor({ state: 'detached' })
  await button('Connect').waitFor()
})
