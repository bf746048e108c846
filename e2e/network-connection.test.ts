/*
 * Connects over the network to simulated instruments, and covers refusal, abort, a fast data
 * stream and discovery. One application serves all tests in turn: each plugs in an instrument of
 * its own and must leave the application unconnected for the next. What the page does not show is
 * read or called through the stores handle, whose callbacks run inside the page.
 */
import type { JSHandle } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { canMakeNetworks } from '../simulator/discovery'
import { startConnecting } from './helpers/connecting'
import { findStores, type Stores } from './helpers/stores'

let user: Awaited<ReturnType<typeof startConnecting>>
let stores: JSHandle<Stores>
beforeAll(async () => {
  user = await startConnecting('network')
  stores = await findStores(user.page)
})
// user is still undefined if the start itself failed; the optional call keeps that first error
// from being buried under a second one.
afterAll(() => user?.stop())

it('connects, disconnects and reconnects', async () => {
  await user.plugIn({ family: 'ondrel2' })
  await user.connect()
  await user.expectConnected(`Gen2 S1VP | ${user.address}`)
  await user.disconnect()
  await stores.evaluate(({ connection }) => connection.reconnectOverlay(0))
  await user.expectConnected(user.address)
  await user.disconnect()
})

it('is refused with a wrong password, and where nothing listens', async () => {
  const { pull } = await user.plugIn({ family: 'ondrel2', login: { user: 'tavrel', password: 'other' } })
  await user.connect()
  await user.expectTold('Id not specified. No answer after the login as tavrel. Set “network” in src/base/settings.ts')
  await user.expectUnconnected()
  // With the instrument unplugged, the same address must now give a refused connection instead of
  // a failed login.
  await pull()
  const field = user.page.getByRole('textbox', { name: 'Ip address or dns-hostname' })
  // A blank behind the address must not turn the refusal into a failed name lookup.
  await field.fill(`${user.address} `)
  await field.press('Enter')
  await user.expectTold(`Error when connecting to network device. ${user.address} refuses the connection on port 900`)
  await user.expectUnconnected()
})

it('does not connect after an abort, but with the next click', async () => {
  const { received, order } = await user.plugIn({ family: 'ondrel2' })
  // So slow that no connect is over before the click.
  order({ delayMs: 1000 })
  await user.connect()
  // Waits for the first command, so that the abort hits a connect that is under way.
  await expect.poll(() => received.length).toBeGreaterThan(0)
  await user.button('Abort connection').click()
  await user.expectUnconnected()
  const count = received.length
  // Twice the delay of an answer. One that was pending at the abort has come by then, and would
  // have drawn the next command if connecting went on.
  await user.page.waitForTimeout(2000)
  expect(received.length).toBe(count)

  await user.connect()
  await user.button('Abort connection').click()
  // Without arguments, order lifts the delay, so the connect that follows an aborted one can
  // finish.
  order()
  await user.connect()
  await user.expectConnected('S1VP')
  await user.disconnect()
})

it('loses no record of a fast stream, holds no more than the newest, and stays responsive', async () => {
  const simulator = await user.plugIn({
    family: 'ondrel2',
    speed: 1000,
    settings: 'PLAN BURST=1 SO=1\nBURST SR=4 NS=14400',
  })
  await user.connect()
  await user.expectConnected('S1VP')
  const debug = await user.page.context().newCDPSession(user.page)
  // Collects garbage first, so that only memory still in use counts. The contents of typed arrays
  // lie in the backing storage, outside the heap proper, and are added. The result is in
  // megabytes.
  const measureHeap = async () => {
    await debug.send('HeapProfiler.collectGarbage')
    const { usedSize, backingStorageSize = 0 } = (await debug.send('Runtime.getHeapUsage')) as {
      usedSize: number
      backingStorageSize?: number
    }
    return (usedSize + backingStorageSize) / 1e6
  }
  const countReceived = () =>
    stores.evaluate(({ instrument }) => {
      const current = instrument.instrument
      // Zero lets the polls go on while there is no real instrument in the store yet.
      if (!current || current.isVirtual) return 0
      return [...current.data.readRawCounts().values()].reduce((sum, { count }) => sum + count, 0)
    })

  // Installed before the stream starts, so that no long task is missed. The maximum is kept on
  // window, where a later evaluate can fetch it; it stays 0 if the browser reports no long task.
  await user.page.evaluate(() => {
    const seen = Object.assign(window, { longestMs: 0 })
    const note = (list: PerformanceObserverEntryList) =>
      list.getEntries().forEach(({ duration }) => (seen.longestMs = Math.max(seen.longestMs, duration)))
    new PerformanceObserver(note).observe({ type: 'longtask' })
  })
  await stores.evaluate(({ instrument }) => instrument.startTestDataStream())
  // By then all that is kept has been filled.
  await expect.poll(countReceived).toBeGreaterThan(10_000)
  const before = await measureHeap()
  await expect.poll(countReceived).toBeGreaterThan(40_000)
  // At least some 30,000 records lie between the two measurements. Keeping them all at 100 bytes
  // each would already use up the 3 MB.
  expect((await measureHeap()) - before).toBeLessThan(3)
  expect(await user.page.evaluate(() => (window as unknown as { longestMs: number }).longestMs)).toBeLessThan(1000)

  // Ends the stream, so that recordsSent stands still. Polling gives the last records time to
  // arrive, and then the two counts must be equal.
  simulator.instrument.enter('command')
  await expect.poll(countReceived).toBe(simulator.recordsSent)
  await user.disconnect()
})

it.runIf(canMakeNetworks())('connects with a double click in the list, and again to the same instrument', async () => {
  // The third number runs from 1 to 250, so that test runs side by side seldom share an address.
  // Process 1234 gets 169.254.235.7.
  const address = `169.254.${1 + (process.pid % 250)}.7`
  await user.plugIn({ family: 'pellix2', login: true, address, discoverable: true })
  const row = user.page.getByRole('row', { name: address })
  // A scan may find nothing, so it is repeated until the row appears. Only the test's own timeout
  // ends this loop otherwise.
  while (!(await row.isVisible())) {
    // Another application on this computer may be searching, too: only one at a time can.
    await user.page.getByRole('button', { name: /^(Scan for local devices|Rescan for instruments)$/ }).click()
    await user.page.waitForTimeout(1000)
  }
  await row.dblclick()
  await user.expectConnected(`Pellix Current Meter Gen2 | ${address}`)
  await user.disconnect()
  // Its ports are others than those of an instrument that nothing is known of.
  await user.button('Connect').click()
  await user.expectConnected(address)
})
