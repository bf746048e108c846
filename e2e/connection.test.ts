/*
 * Connects the application to simulated instruments over a serial line and over the network, and
 * checks the search for a baud rate, failures, repeated and aborted connects and discovery. Most
 * tests skip the form: they call the running connection store inside the page and judge by the
 * status line and the notifications. The tests share one page, one store and one port path. Each
 * starts its own simulator, and the hook after each test disconnects before it stops that
 * simulator.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { JSHandle, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import type { useConnectionStore } from '../src/instruments/stores/connection-store'
import { startSimulator, type Simulator, type SimulatorOptions } from '../simulator/simulator'
import { startApplication, type Application } from './harness'

type ConnectionStore = ReturnType<typeof useConnectionStore>

/** An address of this computer alone, so that the instruments' fixed ports are free there. */
const address = `127.${1 + (process.pid % 250)}.7.1`

let folder: string
let port: string
let application: Application
let page: Page
let store: JSHandle<ConnectionStore>
let simulator: Simulator | undefined

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'connection-'))
  // Only the path is fixed here. The application learns it once at launch, and start() hands it to
  // one simulator after another, so different instruments can appear at the same port.
  port = join(folder, 'port')
  application = await startApplication({ env: { QUORVANE_SERIAL_PORTS: port } })
  page = application.page
  await page.evaluate(() => void (location.hash = '/connection'))
  // The handle refers to the live store in the page, so later calls act on the object that the
  // interface itself uses. A reload of the page would make it stale.
  store = await page.evaluateHandle(() => {
    // The framework leaves the running application at its element.
    const root = document.querySelector('#app') as unknown as {
      __vue_app__: { config: { globalProperties: { $pinia: { _s: Map<string, unknown> } } } }
    }
    // Pinia enters a store in this map under its id when the store is first used, which is why the
    // connection page is opened beforehand.
    return root.__vue_app__.config.globalProperties.$pinia._s.get('connection') as ConnectionStore
  })
})

afterAll(async () => {
  await application?.stop()
  await rm(folder, { recursive: true, force: true })
})

afterEach(async () => {
  await store.evaluate(connection => connection.disconnect())
  await simulator?.stop()
  simulator = undefined
})

async function start(options: SimulatorOptions) {
  // A test may start a second instrument, and the one before must first give up the path and the
  // ports they share.
  await simulator?.stop()
  const ports = { command: options.family === 'pellix2' ? 9001 : 9000, data: 9002, secondary: 9003 }
  // The options come last, so that a test can replace the defaults, as the discovery test does
  // with the address.
  simulator = await startSimulator({ path: port, address, ports, ...options })
  return simulator
}

const connectSerial = () =>
  store.evaluate(async (connection, path) => {
    // The entry is looked up by its path, so the list has to be fetched first. If no entry
    // matches, the spread of undefined gives an empty object and the lookup itself does not fail.
    await connection.getPortList()
    const entry = connection.portList.find(({ id }) => id === path)
    connection.serialPortInfo = { ...entry }
    await connection.connect('serial', undefined, (rate, status) => `${status} ${rate}`)
  }, port)

const connectNetwork = (type?: string) =>
  store.evaluate(
    async (connection, [host, instrumentType]) => {
      connection.networkHostName = host
      await connection.connect('network', instrumentType)
    },
    [address, type] as const,
  )

const disconnect = () => store.evaluate(connection => connection.disconnect())
const statusLine = () => page.locator('.main-footer__status').innerText()

/**
 * Several notices may match, and waitFor on a locator fails when it finds more than one, hence
 * first().
 */
const expectTold = (message: string) =>
  page.locator('.q-notification', { hasText: message }).first().waitFor({ timeout: 20_000 })

const expectUnconnected = () => expect.poll(statusLine, { timeout: 10_000 }).toMatch(/^No instrument connected/)

it('finds the baud rate of a serial instrument, loses it with its cable and finds it again', async () => {
  const instrument = await start({ family: 'ondrel2', link: 'serial', rate: 9600 })
  // Object.assign returns the store itself; ending in undefined keeps the page from sending it
  // back as the result. The store starts at 19200 while the instrument talks at 9600, so the rate
  // shown below must come from the search.
  await store.evaluate(connection => Object.assign(connection, { isAutoBaud: true, baudRate: 19_200 }) && undefined)
  await connectSerial()
  await expect.poll(statusLine).toContain(`Gen2 S1VP | ${port} 9600 baud`)
  await instrument.pull()
  await expectUnconnected()
  await instrument.plug()
  // With the search off, the second connect has to work with the rate that the store holds by now.
  await store.evaluate(connection => void (connection.isAutoBaud = false))
  await connectSerial()
  await expect.poll(statusLine).toContain('S1VP')
  // The store outlives the test, and the tests that follow start their serial instruments without
  // naming a rate.
  await store.evaluate(connection => void (connection.baudRate = 115_200))
})

it('moves a serial instrument to another rate', async () => {
  const { instrument } = await start({ family: 'welm2', link: 'serial' })
  await store.evaluate(
    connection => Object.assign(connection, { isChangingBaudRate: true, newBaudRate: 460_800 }) && undefined,
  )
  await connectSerial()
  await expect.poll(statusLine).toContain(`${port} 460800 baud`)
  expect(instrument.getRate()).toBe(460_800)
  await disconnect()
  await connectSerial()
  await expect.poll(statusLine).toContain(`${port} 460800 baud`)
  await store.evaluate(connection => void (connection.baudRate = 115_200))
})

it.each([
  ['no answer', { order: { silent: true } }, 'Unknown instrument type'],
  ['a cable pulled', { order: { dieAfter: 3, at: 'GETAVG' } }, 'Instrument disconnected by it self'],
  ['another family', { family: 'veyra' }, 'The software currently only supports Gen2 instruments'],
] as const)('tells of %s on a serial line, and the next connect works', async (_, options, message) => {
  // A row has either an order or a family, and the two undefined keys make both readable in every
  // row. The first row gives an order and falls back to ondrel2; the third gives veyra and no
  // order.
  const { order, family = 'ondrel2' } = { order: undefined, family: undefined, ...options }
  const instrument = await start({ family, link: 'serial' })
  if (order) instrument.order(order)
  // The promise is awaited only after the notice was seen, because the notice might be gone by the
  // time connect settles.
  const connecting = connectSerial()
  await expectTold(`Failed to connect to instrument: Error: ${message}`)
  await connecting
  await expectUnconnected()

  await start({ family: 'ondrel2', link: 'serial' })
  await connectSerial()
  await expect.poll(statusLine).toContain('S1VP')
})

it('connects a measuring instrument without ending its measurement', async () => {
  const { instrument } = await start({ family: 'ondrel2', link: 'serial', state: 'measuring' })
  await connectSerial()
  await expect.poll(statusLine).toContain('Gen2')
  expect(instrument.state).toBe('confirmation')
})

it.each([
  ['ondrel2', false],
  ['pellix2', true],
] as const)('connects a %s over the network, login: %s', async (family, login) => {
  await start({ family, link: 'network', login })
  // The second round shows that a disconnect leaves nothing behind that blocks the next connect.
  for (let times = 0; times < 2; times++) {
    await connectNetwork(family)
    await expect.poll(statusLine).toMatch(new RegExp(`Gen2.* \\| ${address}`))
    await disconnect()
    await expectUnconnected()
  }
  // No host or type is passed here, so the connection has to come from what the store still holds
  // after the disconnect.
  await store.evaluate(connection => connection.reconnectOverlay(0))
  await expect.poll(statusLine).toContain(address)
})

it('is refused with a wrong password, and where nothing listens', async () => {
  await start({ family: 'ondrel2', link: 'network', login: { user: 'tavrel', password: 'other' } })
  await connectNetwork()
  await expectTold('Failed to connect to instrument: Error: No answer after the login as tavrel')
  await expectUnconnected()
  await simulator?.pull()
  await connectNetwork()
  await expectTold('Error when connecting to network device')
  await expectUnconnected()
})

it('connects once when Connect comes twice, and not at all after an abort', async () => {
  const { received } = await start({ family: 'ondrel2', link: 'network' })
  // The two delays let the second Connect arrive at different moments of the first one.
  for (const afterMs of [500, 1800]) {
    const first = connectNetwork()
    await page.waitForTimeout(afterMs)
    await Promise.all([first, connectNetwork()])
    await expect.poll(statusLine).toContain('S1VP')
    await disconnect()
  }
  for (const afterMs of [900, 1800]) {
    const connecting = connectNetwork()
    await page.waitForTimeout(afterMs)
    await disconnect()
    await connecting
    // After an abort the application must fall silent: what the instrument has received may not
    // grow during the next two seconds.
    const count = received.length
    await page.waitForTimeout(2000)
    expect(received.length).toBe(count)
    await expectUnconnected()
  }
})

// Runs only under user id 0. Where process.getuid does not exist the comparison is false, and the
// test is skipped.
it.runIf(process.getuid?.() === 0)('finds an instrument on the network and connects with a double click', async () => {
  const found = `169.254.${1 + (process.pid % 250)}.7`
  await start({ family: 'ondrel2', link: 'network', address: found, discoverable: true })
  await page.getByRole('tab', { name: 'Network' }).click()
  const row = page.getByRole('row', { name: found })
  // Turns the timeout of waitFor into false, so that the loop can press the scan button again
  // after each 8 seconds without a row.
  const appears = () => row.waitFor({ timeout: 8000 }).then(() => true, () => false) // prettier-ignore
  // Another application on this computer may be searching, too: only one at a time can.
  while (!(await appears())) await page.getByRole('button', { name: /^(Scan|Rescan) for/ }).click()
  await row.dblclick()
  await expect.poll(statusLine, { timeout: 10_000 }).toContain(`S1VP | ${found}`)
})
