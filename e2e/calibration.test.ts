/*
 * These tests drive the calibration pages in a browser against a simulated instrument, over a
 * serial or a network link. openCalibration starts an application, plugs in a simulator, connects,
 * and returns the user's tools with helpers for a turn. Results are checked on both sides: the
 * page's verdict and texts, and the settings held by the simulator. As the tests run concurrently,
 * state stays within the objects that openCalibration returns.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { it, type TestContext } from 'vitest'
import type { SimulatorOptions } from '../simulator/simulator'
import { startConnecting } from './helpers/connecting'
import { findStores } from './helpers/stores'

/** A user on the calibration page. Each has an application of his own: the turns overlap. */
async function openCalibration({ onTestFinished, expect }: TestContext, options: SimulatorOptions) {
  const user = await startConnecting(options.link)
  // Registered before the simulator is plugged in, so that the application stops even if a later
  // step of the setup fails.
  onTestFinished(() => user.stop())
  const { page, button } = user
  const simulator = await user.plugIn(options)
  await user.connect()
  await user.expectConnected(options.link === 'serial' ? user.path : user.address)
  await user.goTo('/calibration/compass')
  // Only after this message has the page read the offsets that a turn starts from.
  await user.expectTold('Instrument compass offset read')
  const row = (name: string) => page.getByRole('row', { name }).getByRole('cell').innerText()
  // The comparison is strict, so collect(200) needs at least 201 points. A cell that is not yet a
  // number gives NaN, which is greater than nothing, and polling goes on.
  const collect = (count: number) => expect.poll(async () => Number(await row('Data points'))).toBeGreaterThan(count)

  return {
    ...user,
    simulator,
    row,
    collect,
    // The Stop button shows that the start has taken effect. Points are awaited before it is
    // clicked, so sampleCount is a lower bound and not an exact number.
    async turn(sampleCount: number) {
      await button('Start').click()
      await button('Stop').waitFor()
      await collect(sampleCount)
      await button('Stop').click()
    },
    // This is a plain click, so a second call on a checked box clears it.
    tick: (name: string) => page.getByRole('checkbox', { name }).click(),
    see: (text: string) => page.getByRole('main').getByText(text).waitFor(),
    readVerdict: () => page.locator('output').getAttribute('data-verdict'),
    // Reads the simulator and not the page, so it tells what really arrived there. A missing
    // setting gives NaN.
    readSettings: (names = ['HX', 'HY', 'HZ']) =>
      names.map(name => Number(simulator.instrument.settings.get('USER')?.get(name)?.value)),
  }
}

it.concurrent('finds a bias in 2D, saves and verifies it, and finds it again in the saved file', async context => {
  // Concurrent tests need the expect of their own context, so that Vitest assigns a failure to the
  // right test.
  const { expect } = context
  const magnetometer = { fault: { line: 1, kind: 'cut' as const } }
  const settings = 'USER HX=7 HY=-3 HZ=35'
  const user = await openCalibration(context, { link: 'serial', family: 'ondrel2', speed: 10, settings, magnetometer })
  const file = join(user.application.folder, 'turn.compass')
  // The answer is ready before the box is ticked, and the turn waits until the box is checked.
  await user.application.answerDialog(file)
  await user.tick('Save data to file')
  await user.page.getByRole('checkbox', { name: 'Save data to file', checked: true }).waitFor()
  await user.turn(200)
  await user.button('Update').click()
  // A turn in 2D replaces HX and HY only: HZ keeps the 35 from the settings above.
  await user.see('Compass offset set to [-120, 80, 35]')
  expect(await user.readVerdict()).toBe('positive')

  await user.button('Restart').click()
  await user.tick('Verify')
  await user.turn(250)
  await user.see('The verification was successful.')

  await user.button('Restart').click()
  await user.tick('Verify')
  await user.page.locator('input[type=file]').setInputFiles(file)
  await user.button('Update').waitFor()
  expect(await user.row('Calculated offset')).toBe('X: -120.0 | Y: 80.0 | Z: 35.0')
  // The file holds a JSON array, and each of its entries has to come back as one data point.
  expect(await user.row('Data points')).toBe(String(JSON.parse(await readFile(file, 'utf8')).length))
  // The restart comes before the reading, so that the offsets must have outlasted it.
  user.simulator.instrument.restart()
  expect(user.readSettings()).toEqual([-120, 80, 35])
})

it.concurrent('finds a bias in 3D over the network, also when the page is left meanwhile', async context => {
  const { expect } = context
  const magnetometer = { path: 'tumbling' as const }
  const settings = 'USER HX=7 HY=-3 HZ=35'
  const user = await openCalibration(context, { link: 'network', family: 'welm2', speed: 15, settings, magnetometer })
  await user.tick('3D')
  await user.page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await user.button('Start').click()
  await user.collect(100)
  // The turn is left running here. More than 1200 points after the return show that collecting
  // went on or resumed without a second Start.
  await user.goTo('/calibration/pressure')
  await user.see('The instrument is sending data.')
  await user.page.getByRole('tab', { name: 'Compass calibration' }).click()
  await user.collect(1200)
  await user.button('Stop').click()
  await user.button('Update').click()
  await user.see('The calibration was successful.')
  // In 3D the Z offset is found as well: 35 becomes -35, where 2D would leave it.
  expect([await user.readVerdict(), user.readSettings()]).toEqual(['positive', [-120, 80, -35]])

  const canvas = user.page.locator('#HorizontalFieldPlot3D')
  const readPicture = () => canvas.evaluate(element => (element as HTMLCanvasElement).toDataURL())
  await canvas.hover()
  // The picture is taken with the mouse already over the canvas, so that a later difference comes
  // from the drag and not from the hover.
  const before = await readPicture()
  await user.page.mouse.down()
  await canvas.hover({ position: { x: 100, y: 200 } })
  await expect.poll(async () => (await readPicture()) !== before).toBe(true)
})

it.concurrent('gives the offsets back before another page asks, and after the window was lost', async context => {
  const { expect } = context
  const settings = 'USER HX=7 HY=-3 HZ=35'
  const user = await openCalibration(context, { link: 'serial', family: 'ondrel2', speed: 5, settings })
  const { page, button, simulator } = user
  await button('Start').click()
  await user.collect(5)
  const before = simulator.received.length
  await user.goTo('/maintenance/clock')
  await button('Stop calibrating').click()
  // Reduces the traffic since the mark to the two commands of interest and drops other lines. The
  // exact list then proves the order, and that each was sent once.
  const listAsked = () => simulator.received.slice(before).flatMap(line => line.match(/SETUSER|GETCLOCK/) ?? [])
  await expect.poll(listAsked).toEqual(['SETUSER', 'GETCLOCK'])
  expect(user.readSettings()).toEqual([7, -3, 35])

  await user.goTo('/calibration/compass')
  await button('Start').click()
  await user.collect(5)
  await page.reload()
  await user.goTo('/connection')
  await user.connect()
  // During a turn in 2D, HX and HY are zero. After the reload they still are: connecting alone
  // restores nothing before the user has answered.
  expect(user.readSettings()).toEqual([0, 0, 35])
  await page.getByRole('button', { name: 'Yes, stop the deployment' }).click()
  await user.expectTold('it has the settings from before')
  expect(user.readSettings()).toEqual([7, -3, 35])
})

it.concurrent(
  'gives a Pellix2 its offsets back after a poor turn, and calibrates it after a good one',
  async context => {
    const { expect } = context
    const magnetometer = { roundness: 0.85 }
    const settings = 'USER HX=0.01 HY=0.02 HZ=0.03'
    const user = await openCalibration(context, { link: 'serial', family: 'pellix2', speed: 6, settings, magnetometer })
    await user.turn(90)
    await user.expectTold('Compass calibration failed')
    expect([await user.readVerdict(), user.readSettings()]).toEqual(['negative', [0.01, 0.02, 0.03]])
    await user.button('Cancel').click()

    // Changes the running simulator, so the second turn succeeds on the same connection and page.
    user.simulator.instrument.magnetometer!.roundness = 1
    await user.turn(90)
    await user.button('Update').click()
    await user.see('The calibration was successful.')

    await user.page.getByRole('tab', { name: 'Pressure offset' }).click()
    await user.tick('Set zero pressure')
    await user.button('Set offset').click()
    await user.expectTold('Pressure offset set to 10.13')
    user.simulator.instrument.restart()
    // closeTo with 2 digits allows a difference below 0.005. HZ must be exactly as before, since
    // this calibration leaves it alone.
    const offsets = [expect.closeTo(-0.08, 2), expect.closeTo(0.05, 2), 0.03]
    expect(user.readSettings(['POFF', 'HX', 'HY', 'HZ'])).toEqual([10.13, ...offsets])
    const stores = await findStores(user.page)
    expect(await stores.evaluate(({ instrument }) => instrument.isStreamingCalibration)).toBe(false)
  },
)
