/*
 * Sets up a user who connects the real application to a simulated instrument, over a serial path
 * or the network. The simulator listens at the same path and address that `connect` enters into
 * the form, so `plugIn` has to come before `connect`. The returned functions share one page, one
 * list of notifications and the current simulator.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect } from 'vitest'
import { startSimulator, type Simulator, type SimulatorOptions } from '../../simulator/simulator'
import { startApplication, type ApplicationOptions } from '../harness'
import { watchNotifications } from './notifications'

let userCount = 0

/** A user on the connection page, with a simulated instrument before him that `plugIn` exchanges for another. */
export async function startConnecting(kind: 'serial' | 'network', options: ApplicationOptions = {}) {
  const address = takeAddress()
  const folder = await mkdtemp(join(tmpdir(), 'connecting-'))
  const path = join(folder, 'port')
  const serialPorts = [path, ...(options.serialPorts ?? [])]
  const application = await startApplication({ isQuiet: true, ...options, serialPorts })
  const { page } = application
  const notifications = await watchNotifications(page)
  // Notifications are forgotten before the route changes, so that `expectTold` isn't satisfied by
  // one from an earlier page.
  const goTo = (route: string) => notifications.forget().then(() => application.goTo(route))
  await goTo('/connection')
  await page.getByRole('tab', { name: kind === 'serial' ? 'Serial' : 'Network' }).click()
  // Without `exact`, "Connect" would also match "Disconnect".
  const button = (name: string) => page.getByRole('main').getByRole('button', { name, exact: true })
  const statusLine = page.locator('.main-footer__status')
  let simulator: Simulator | undefined

  async function choose(field: string, option: string) {
    await page.getByRole('combobox', { name: field, exact: true }).click()
    const chosen = page.getByRole('option', { name: option })
    await chosen.click()
    // The list fades away, and the next one may hold the same.
    await chosen.waitFor({ state: 'detached' })
  }

  return {
    application,
    address,
    path,
    page,
    goTo,
    button,
    choose,
    async plugIn(options: Omit<SimulatorOptions, 'link'>): Promise<Simulator> {
      // The old instrument goes first because the new one takes over its path, address and ports.
      await simulator?.stop()
      await notifications.forget()
      const ports = { command: options.family === 'pellix2' ? 9001 : 9000, data: 9002, secondary: 9003 }
      simulator = await startSimulator({ link: kind, path, address, ports, ...options })
      return simulator
    },
    // Returns after the click; callers wait for the outcome themselves.
    async connect() {
      if (kind === 'network') {
        await page.getByRole('textbox', { name: 'Ip address or dns-hostname' }).fill(address)
      } else {
        await choose('Port', path)
      }
      await button('Connect').click()
    },
    async disconnect() {
      await button('Disconnect').click()
      await button('Connect').waitFor()
    },
    expectConnected: (status: string) => statusLine.filter({ hasText: status }).waitFor(),
    async expectUnconnected() {
      await button('Connect').waitFor()
      expect(await statusLine.innerText()).toMatch(/^No instrument connected/)
    },
    expectTold: notifications.expectTold,
    async stop() {
      await application.stop()
      await simulator?.stop()
      await rm(folder, { recursive: true, force: true })
    },
  }
}

/** A loopback address that no other user has, in this process or another: the instruments' fixed ports are free there. */
function takeAddress(): string {
  // Process ids have 22 bits at most.
  const id = ((userCount++ % 4) << 22) | process.pid
  // The lower 22 bits are the process id, the upper two the user's number modulo four. The second
  // user of process 1234 gets 64, 4 and 210 after the 127. A fifth user gets the first one's
  // address again, so that one must have stopped by then.
  return `127.${id >> 16}.${(id >> 8) & 255}.${id & 255}`
}
