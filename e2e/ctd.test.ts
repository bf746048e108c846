/*
 * Connects the application to a simulated CTD sensor on a serial port and reads it, sets it up,
 * clears it, starts it and loses it. One sensor and one application serve both tests in order. The
 * first ends with the port closed; the second stops the sensor for good, so a test placed after it
 * would find none. A host rate of 0 serves as the sign that the application has closed the port.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { errorElement, startCtdSensor } from '../simulator/ctd/ctd-sensor'
import { startConnecting } from './helpers/connecting'

let ctd: Awaited<ReturnType<typeof startCtdSensor>>
let user: Awaited<ReturnType<typeof startConnecting>>
beforeAll(async () => {
  ctd = await startCtdSensor()
  user = await startConnecting('serial', { serialPorts: [ctd.path] })
})
afterAll(async () => {
  await user?.stop()
  await ctd?.stop()
})

const shown = (text: string | RegExp) => user.page.getByRole('main').getByText(text, { exact: true })

async function connectSensor() {
  await user.goTo('/ctd')
  await shown('Select CTD sensor type:').waitFor()
  await user.choose('Port', ctd.path)
  // A port alone is not enough: Connect stays disabled until a type is chosen, too.
  expect(await user.button('Connect').isDisabled()).toBe(true)
  await user.choose('Type', '37-SM')
  await user.button('Connect').click()
  await expect.poll(ctd.getHostRate).toBe(9600)
}

async function start() {
  await user.button('Start').click()
  await user.page.getByRole('dialog', { name: 'Start CTD sensor' }).getByRole('button', { name: 'Ok' }).click()
}

it('takes the line from the instrument, then reads, sets up and starts the sensor', async () => {
  const { sensor } = ctd
  await user.plugIn({ family: 'ondrel2' })
  await user.connect()
  await user.expectConnected(user.path)
  // Replies to Get come late and in pieces, so the values expected below have to be put together
  // from several reads.
  sensor.order({ at: 'Get', cutEvery: 7, delayMs: 200 })
  await connectSensor()
  await shown(/^8\.\d+ °C$/).waitFor()
  await user.button('Pause sampling').click()
  await shown('Hardware').click()
  await shown('FirmwareVersion: 3.10').waitFor()
  await shown('SerialNumber: 03712345').waitFor()
  expect(await user.page.locator('.q-notification', { hasText: /lost|Error/ }).count()).toBe(0)

  // Bites only at the first start further down, and stays in force until the empty order replaces
  // it.
  sensor.order({ at: 'SyncMode', refusal: errorElement('FAILED', 'low battery') })
  await shown('Config').click()
  await shown('TxRealTime: no').waitFor()
  await user.button('Set Tavrel parameters').click()
  await shown('TxRealTime: yes').waitFor()
  await user.button('Clear CTD-memory').click()
  await user.page.getByRole('dialog', { name: 'Clear CTD-memory' }).getByRole('button', { name: 'Ok' }).click()
  await expect.poll(() => [sensor.samples, sensor.events]).toEqual([0, 0])

  await start()
  await user.expectTold('Error when starting Tavrel CTD')
  expect(sensor.mode).toBe('awake')

  sensor.order({})
  // The start must clear the memory: a sensor that merely counted on would show 100 and not 1.
  sensor.samples = 99
  await start()
  await user.expectTold('CTD sensor started')
  await user.page.waitForURL(/#\/connection/)
  expect([sensor.mode, sensor.samples]).toEqual(['sync', 1])
  await expect.poll(ctd.getHostRate).toBe(0)
})

it('closes the port when the page is left during the wake-up, and tells of a pulled cable', async () => {
  await connectSensor()
  // connectSensor returns as soon as the port is open at 9600, without waiting for a reading, so
  // the page is left during the wake-up.
  await user.goTo('/connection')
  await expect.poll(ctd.getHostRate).toBe(0)

  await connectSensor()
  await user.button('Disconnect').waitFor()
  await ctd.stop()
  await user.expectTold('The connection to the CTD sensor was lost')
  await user.button('Connect').waitFor()
  // The loss must be told once, and not a second time as a failed reading.
  expect(await user.page.locator('.q-notification', { hasText: 'Error when reading' }).count()).toBe(0)
})
