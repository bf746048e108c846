/*
 * Plays a user who upgrades a simulated instrument's firmware, sets its clock and saves a virtual
 * copy of it. openMaintenance starts an application, connects it to a simulator and returns the
 * user's helpers together with shortcuts for this page. A test hands an image to the file input,
 * answers the dialogs, and then compares what the simulator has installed with the image. It also
 * counts the FORMAT commands received, because a format may come only with an upgrade that went
 * through. The tests run concurrently, so state belongs in what openMaintenance returns and not at
 * module level.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { it, type TestContext } from 'vitest'
import { makeImage, type SampleImage } from '../simulator/firmware/images'
import { unwrapNmea } from '../simulator/peer/replies'
import type { SimulatorOptions } from '../simulator/simulator'
import { startConnecting } from './helpers/connecting'
import { findStores } from './helpers/stores'

/**
 * Bounds the waits of see, whose texts may come only after a reboot. A text that is already there
 * ends the wait at once.
 */
const afterRebootMs = 120_000

/** A user with a connected instrument, on the firmware tab. Each has an application of his own: the reboots overlap. */
async function openMaintenance(
  { onTestFinished }: TestContext,
  link: SimulatorOptions['link'],
  options: Omit<SimulatorOptions, 'link'>,
) {
  const user = await startConnecting(link, { env: { TZ: 'Asia/Kathmandu' } })
  // Registered before anything else can fail, so that the application is also stopped when
  // plugging in or connecting throws. The hook comes from the test's own context, as concurrent
  // tests need.
  onTestFinished(() => user.stop())
  const { page, address } = user
  const simulator = await user.plugIn(options)
  const stores = await findStores(page)
  if (options.family === 'pellix2') {
    // As a click in the discovery list leaves it; a typed address does not tell the Pellix2's port.
    await stores.evaluate(({ connection }, host) => {
      // This callback runs in the page and cannot see the variables of the test, which is why the
      // address is passed in as host.
      Object.assign(connection, { networkHostName: host, hostName: host, hostNameAddress: host })
      return connection.connect('network', 'pellix2')
    }, address)
  } else {
    await user.connect()
  }
  // Both ways of connecting meet here. The button shows that the connection stands before the page
  // is changed.
  await page.getByRole('navigation').getByRole('button', { name: 'Disconnect' }).waitFor()
  await user.goTo('/maintenance/firmware')

  return {
    ...user,
    simulator,
    stores,
    tab: (name: string) => page.getByRole('tab', { name }),
    // With exact, a short name such as OK or Yes does not also match a longer label that contains
    // it.
    answer: (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).click(),
    see: (text: string) => page.getByRole('main').getByText(text).waitFor({ timeout: afterRebootMs }),
    chooseImage: ({ name, buffer }: SampleImage) =>
      page.locator('input[type=file]').setInputFiles({ name, buffer, mimeType: 'application/octet-stream' }),
    // Commands arrive either wrapped as NMEA or plain. Where unwrapNmea has no result, the line
    // itself is examined, so both forms count.
    countFormats: () => simulator.received.filter(line => (unwrapNmea(line) ?? line).startsWith('FORMAT')).length,
  }
}

it.concurrent('upgrades through the bootloader, sets the clock and saves a virtual instrument', async context => {
  const { expect } = context
  const user = await openMaintenance(context, 'serial', { family: 'ondrel2' })
  const { instrument } = user.simulator
  const image = makeImage('ldr', '10005_10')
  await user.chooseImage(image)
  await user.button('Start').click()
  await user.answer('No, continue')
  await user.see('Current firmware version: 10005_10')
  await user.answer('OK')
  await user.see('Your instrument was successfully upgraded!')
  // For this kind of image the installed bytes are compared with its program, in the two other
  // tests with the whole file.
  expect(instrument.firmware?.installed?.equals(image.program)).toBe(true)
  // One format, and a recorder left without files.
  expect([user.countFormats(), instrument.recorder.names]).toEqual([1, []])

  // Kathmandu is 5:45 ahead of UTC, so 20:00 becomes 01:45 on the next day. The seconds stay out
  // of the comparisons because the clock may run on meanwhile.
  instrument.clock.set(new Date('2026-01-15T20:00:00Z'))
  await user.tab('Clock').click()
  await user.see('UTC 2026-01-15 20:00:')
  const field = user.page.getByRole('textbox', { name: 'Local time' })
  expect(await field.inputValue()).toMatch(/^2026-01-16 01:45:/)
  // The way back: 12:00 local time less 5:45 is 06:15 UTC.
  await field.fill('2026-07-01 12:00:00')
  await user.button('Save to instrument').click()
  await user.expectTold('Instrument clock set to 2026-07-01 06:15:00 (UTC)')
  expect(instrument.clock.text()).toMatch(/^2026-07-01 06:15:/)

  await user.page.keyboard.press('Control+Alt+D')
  await user.tab('Virtual').click()
  // The answer has to be ready before the click that opens the dialog. It has no extension, and
  // the file is read back as twin.tavrel.
  await user.application.answerDialog(join(user.application.folder, 'twin'))
  await user.button('Save to file').click()
  await user.expectTold('Instrument is saved')
  const saved = JSON.parse(await readFile(join(user.application.folder, 'twin.tavrel'), 'utf8'))
  expect(saved).toMatchObject({ serialNumber: instrument.serialNumber, hardware: { fwDspMinorVersion: 10 } })
})

it.concurrent(
  'upgrades through the network board after a refused block, and holds the page meanwhile',
  async context => {
    const { expect } = context
    const user = await openMaintenance(context, 'network', { family: 'welm2' })
    const { instrument, upgrades } = user.simulator
    const image = makeImage('orx', '10005_10')
    async function start() {
      await user.chooseImage(image)
      await user.button('Start').click()
      await user.answer('No, continue')
    }
    // Refuses block 2 alone; undefined lets a block pass. The payload is the text that the page
    // shows after "SEC Error: ".
    upgrades.block = block => (block === 2 ? { status: 0x1515, payload: Buffer.from('Flash error') } : undefined)
    await start()
    await user.see('SEC Error: Flash error')
    await user.button('Retry').click()

    // The retry begins again with choosing the file, and now no block is refused.
    upgrades.block = () => undefined
    await start()
    // Leaving is tried only once the reboot has begun, so that it falls in the middle of the
    // upgrade.
    await user.see('The instrument is rebooting.')
    await user.goTo('/connection')
    await user.expectTold('Cannot leave this page')
    // No format has been sent at this point. The count of 1 further down holds once the new
    // version has been seen.
    expect([await user.tab('Reset').getAttribute('aria-disabled'), user.countFormats()]).toEqual(['true', 0])
    await user.see('Current firmware version: 10005_10')
    expect(instrument.firmware?.installed?.equals(image.buffer)).toBe(true)
    expect(user.countFormats()).toBe(1)
  },
)

it.concurrent('upgrades by update image after one that could not be installed', async context => {
  const { expect } = context
  const user = await openMaintenance(context, 'network', { family: 'pellix2', ports: { command: 9001, update: 8080 } })
  const image = makeImage('swu', '1.3.0', 2_000_000)
  async function update(file: SampleImage) {
    await user.chooseImage(file)
    await user.button('Update').click()
    await user.answer('Yes')
  }
  // Without its first 100 bytes the image cannot be installed. subarray makes a view and leaves
  // image.buffer whole for the second attempt.
  await update({ ...image, name: 'damaged.swu', buffer: image.buffer.subarray(100) })
  await user.see('Update failed.')
  // A failed update must not cost the user his recordings.
  expect(user.countFormats()).toBe(0)

  await update(image)
  await user.see('Rebooting. Please wait...')
  await user.see('Update successful!')
  expect(user.simulator.instrument.firmware?.installed?.equals(image.buffer)).toBe(true)
  expect(user.countFormats()).toBe(1)
  // The application itself must have taken in the new version, not just the instrument.
  expect(await user.stores.evaluate(({ instrument }) => instrument.fwVersion)).toEqual({ str: '1.3.0' })
})
