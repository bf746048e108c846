import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect } from 'vitest'
import { startSimulator, type Simulator, type SimulatorOptions } from '../../simulator/simulator'
import { startApplication, type ApplicationOptions } from '../harness'
import { findStores } from './stores'

/** A user on the connection page, with a simulated instrument before him that `plugIn` exchanges for another. */
export async function startConnecting(kind: 'serial' | 'network', options: ApplicationOptions = {}) {
  // An address of this computer alone, so that the instruments' fixed ports are free there.
  const address = `127.${1 + (process.pid % 250)}.7.1`
  const folder = await mkdtemp(join(tmpdir(), 'connecting-'))
  const path = join(folder, 'port')
  const serialPorts = [path, ...(options.serialPorts ?? [])]
  const application = await startApplication({ isQuiet: true, ...options, serialPorts })
  const { page, goTo } = application
  await goTo('/connection')
  await page.getByRole('tab', { name: kind === 'serial' ? 'Serial' : 'Network' }).click()
  const button = (name: string) => page.getByRole('main').getByRole('button', { name, exact: true })
  const statusLine = () => page.locator('.main-footer__status').innerText()
  let simulator: Simulator | undefined

  async function choose(field: string, option: string) {
    await page.getByRole('combobox', { name: field, exact: true }).click()
    const chosen = page.getByRole('option', { name: option })
    await chosen.click()
    // The list fades away, and the next one may hold the same.
    await chosen.waitFor({ state: 'detached' })
  }

  /** On a busy machine the list may come too late, and is empty then. */
  async function choosePort(port: string) {
    const stores = await findStores(page)
    const isListed = async () => {
      await button('Refresh ports').click()
      return stores.evaluate(async ({ connection }, wanted) => {
        await connection.getPortList()
        return connection.portList.some(({ id }) => id === wanted)
      }, port)
    }
    while (!(await isListed()));
    await choose('Port', port)
  }

  return {
    application,
    address,
    path,
    page,
    goTo,
    button,
    choose,
    choosePort,
    async plugIn(options: Omit<SimulatorOptions, 'link'>): Promise<Simulator> {
      await simulator?.stop()
      const ports = { command: options.family === 'pellix2' ? 9001 : 9000, data: 9002, secondary: 9003 }
      simulator = await startSimulator({ link: kind, path, address, ports, ...options })
      return simulator
    },
    async connect() {
      if (kind === 'network') {
        await page.getByRole('textbox', { name: 'Ip address or dns-hostname' }).fill(address)
      } else {
        await choosePort(path)
      }
      await button('Connect').click()
    },
    async disconnect() {
      await button('Disconnect').click()
      await button('Connect').waitFor()
    },
    expectConnected: (status: string) => expect.poll(statusLine, { timeout: 30_000 }).toContain(status),
    async expectUnconnected() {
      await button('Connect').waitFor()
      expect(await statusLine()).toMatch(/^No instrument connected/)
    },
    expectTold: (message: string) =>
      page.locator('.q-notification', { hasText: message }).first().waitFor({ timeout: 30_000 }),
    async stop() {
      await application.stop()
      await simulator?.stop()
      await rm(folder, { recursive: true, force: true })
    },
  }
}
