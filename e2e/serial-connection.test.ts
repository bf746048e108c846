/*
 * Checks connecting over a serial port, from the question about a running deployment to baud rates
 * and pulled cables. The tests share one application, started once, and plug in a simulated
 * instrument of their own. Those that connect for good disconnect before the next test, except the
 * last.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startConnecting } from './helpers/connecting'

let user: Awaited<ReturnType<typeof startConnecting>>
// The void keeps the hook from returning the user, since Vitest takes a returned function for a
// teardown.
beforeAll(async () => void (user = await startConnecting('serial')))
afterAll(() => user?.stop())

const dialog = () => user.page.getByRole('dialog').filter({ hasText: 'The instrument is deployed' })
const option = (name: string) => user.page.getByRole('checkbox', { name })

it('offers to stop an instrument that measures, and then shows what it is', async () => {
  const { instrument } = await user.plugIn({ family: 'ondrel2', state: 'measuring' })
  const card = user.page.locator('.connected-device')
  await user.connect()
  await dialog().waitFor()
  // Connecting alone moves the instrument from measuring to confirmation. It reaches command only
  // after the user has agreed, and until then the card shows no serial number.
  expect(instrument.state).toBe('confirmation')
  expect(await card.textContent()).not.toContain('Serial number')
  await dialog().getByRole('button', { name: 'Yes, stop the deployment' }).click()
  await dialog().waitFor({ state: 'detached' })
  expect(instrument.state).toBe('command')
  await expect.poll(() => card.textContent()).toMatch(/Serial number: 100123.*DSP 10005\.9.*Analog C-3/)
  await user.disconnect()
})

it('takes its question back when the cable is pulled, and says so', async () => {
  const { pull } = await user.plugIn({ family: 'ondrel2', state: 'measuring' })
  await user.connect()
  await dialog().waitFor()
  await pull()
  await dialog().waitFor({ state: 'detached' })
  await user.expectTold('The connection to the instrument was lost.')
  await user.expectUnconnected()
})

it('finds the baud rate, tells when the cable is pulled while it connects, and connects again', async () => {
  const simulator = await user.plugIn({ family: 'ondrel2', rate: 9600 })
  await option('Scan for the correct baud rate').check()
  await user.connect()
  await user.page.getByText('Checking baudrate 9600 (2 of 10)').waitFor()
  await user.expectConnected(`Gen2 S1VP | ${user.path} 9600 baud`)
  await user.disconnect()

  await option('Scan for the correct baud rate').uncheck()
  // Makes the simulator break off while the application is still connecting, so the failure has to
  // be told and leave no half-open connection.
  simulator.order({ dieAfter: 3, at: 'GETAVG' })
  await user.connect()
  await user.expectTold('Failed to connect to instrument: Error: Instrument disconnected by it self')
  await user.expectUnconnected()

  // An order without arguments takes the earlier one back. Without it the next attempt would meet
  // the same failure.
  simulator.order()
  await simulator.pull()
  await simulator.plug()
  await user.connect()
  await user.expectConnected('S1VP')
  await user.disconnect()
})

it('moves an instrument to another baud rate, where it is found again', async () => {
  const { instrument } = await user.plugIn({ family: 'welm2' })
  await option('Set the preferred baud rate').check()
  await user.choose('Current baud rate', '115200')
  await user.choose('New baud rate', '460800')
  await user.connect()
  await user.expectConnected(`${user.path} 460800 baud`)
  // Asks the instrument itself, as the text on the page shows only what the application believes.
  // Connecting once more then proves that the new rate is also used afterwards.
  expect(instrument.getRate()).toBe(460_800)
  await user.disconnect()
  await user.connect()
  await user.expectConnected(`${user.path} 460800 baud`)
})
