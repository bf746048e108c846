/*
 * Drives the application through the whole working life of one simulated instrument: bench checks,
 * planning, deployment, thirty days at sea, download and conversion. Each stage needs what earlier
 * ones left behind, such as the corrected clock, the pressure offset, the running deployment or
 * the downloaded files, so the steps cannot change places. At the end Python reads the converted
 * table and the MAT-file, and both are compared with what lookAtSea gives for the same hours.
 */
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { lookAtSea } from '../simulator/records/sea'
import { useConversionPage } from './helpers/converting'
import { expectMoving, readChart } from './helpers/data-panel'
import { startPlanning } from './helpers/planning-user'
import {
  readWithPython,
  requireForeignReaders,
  type MatArray,
  type MatContent,
  type Table,
} from './readers/foreign-readers'

const dayMs = 86_400_000
/**
 * The keys are field labels and the values are strings, because they are typed into those fields
 * and later compared with what inputValue returns.
 */
const plan = { 'Cell size': '2', 'Profile start': '1', 'Profile end': '17', 'Measurement interval': '3600' }
/**
 * Follows from the plan: (17 - 1) / 2 gives eight cells, with distances from 1 + 2 = 3 up to 17. A
 * changed plan needs a changed list, or the velocities at the end no longer match.
 */
const cellDistances = [3, 5, 7, 9, 11, 13, 15, 17]
/**
 * Months count from zero, so 2 is March. 04:00 UTC is the 05:00 that is entered below as local
 * time in Oslo.
 */
const start = Date.UTC(2099, 2, 1, 4)
/** Every hour of thirty days, and the one that ends them. */
const times = Array.from({ length: 721 }, (_, hour) => new Date(start + hour * 3_600_000))

it('takes a profiler from the bench through a month in the sea to tables of what it measured', async context => {
  requireForeignReaders(context)
  // An hour ahead of UTC in March.
  const user = await startPlanning({ env: { TZ: 'Europe/Oslo' } })
  context.onTestFinished(() => user.stop())
  const { page, button, application } = user
  const pageErrors: Error[] = []
  // Errors are only collected here and checked after the last conversion, so one that breaks no
  // step still fails the test.
  page.on('pageerror', error => pageErrors.push(error))
  // With disabled: false a disabled link does not match, so the click waits until the application
  // lets the user in.
  const open = (name: string) => page.getByRole('navigation').getByRole('link', { name, disabled: false }).click()
  const tab = (name: string) => page.getByRole('tab', { name })
  const readPlan = async () => {
    const names = Object.keys(plan)
    return Object.fromEntries(await Promise.all(names.map(async name => [name, await user.field(name).inputValue()])))
  }

  // On the bench: the instrument comes with a wrong clock and no pressure offset.
  const simulator = await user.plugIn({ family: 'ondrel2', settings: 'USER POFF=0' })
  const { instrument } = simulator
  instrument.clock.set(new Date('2001-01-01T00:00:00Z'))
  await user.connect()
  await user.expectConnected(user.path)

  await open('Maintenance')
  await tab('Clock').click()
  await page.getByText('UTC 2001-01-01').waitFor()
  await page.getByRole('checkbox', { name: 'Use computer time' }).check()
  await button('Save to instrument').click()
  await user.expectTold('Instrument clock set to')
  expect(Math.abs(instrument.clock.now().getTime() - Date.now())).toBeLessThan(30_000)

  await open('Calibrate')
  await user.tick('Set zero pressure')
  await button('Set offset').click()
  await user.expectTold('Pressure offset set to 10.13')

  await open('Test instrument')
  await button('Start function test').click()
  await page.getByRole('tab', { name: 'DF7 Velocity data', selected: true }).waitFor()
  await expectMoving(() => readChart(page))
  await button('Stop the instrument and return to command mode').click()
  // A trial click makes the usual checks that the button can be clicked but does not click, so
  // this proves the test has ended without starting another.
  await button('Start function test').click({ trial: true })

  // Plan and deploy.
  await open('Plan & Deploy')
  await page.locator('.planning-card:not([inert])').waitFor()
  await user.next(3)
  for (const [name, value] of Object.entries(plan)) await user.type(name, value)
  await user.next(2)
  await user.write('Name', 'Fjord')
  await page.getByRole('checkbox', { name: 'Start now' }).uncheck()
  await page.getByRole('checkbox', { name: 'Use UTC time' }).check()
  await user.field('Deployment time (local)').fill('2099-03-01 05:00:00')
  await button('Start deployment').click()
  await user.passChecks()
  await user.answer('Deployment summary', 'Confirm')
  await user.answer('Successful deployment!', 'Ok')
  await user.expectUnconnected()

  // In the sea, until half an hour after the month's last profile.
  await simulator.pull()
  // The argument is a duration, counted from the instrument's present time. Measuring hourly from
  // start, the last of the 721 profiles falls exactly thirty days later and the next would come an
  // hour after it, so stopping half an hour in between leaves the count certain.
  simulator.letTimePass(start + 30 * dayMs + 1_800_000 - instrument.clock.now().getTime())
  await simulator.plug()

  // Back on deck, with an application that remembers nothing of the plan.
  await page.reload()
  await button('Connect').waitFor()
  await user.connect()
  await user.answer('stop the deployment', 'Yes, stop the deployment')
  await page.locator('.connected-device').getByText('Serial number').waitFor()
  expect(instrument.state).toBe('command')
  await open('Download data')
  // The answer has to be in place before the click that opens the dialog.
  await application.answerDialog(application.folder)
  await button('Download').click()
  await page.getByRole('main').getByText('Downloaded all 6 files.').waitFor()

  const stem = 'A100123001_Fjord'
  await open('Plan & Deploy')
  await page.locator('.planning-card:not([inert])').waitFor()
  await button('Set to default').click()
  await page.locator('.planning-card:not([inert])').waitFor()
  await user.next(3)
  // Proves that the defaults differ from the plan. Otherwise the match after loading the file
  // could come from values that were still in the fields.
  await expect.poll(readPlan).not.toEqual(plan)
  await page.locator('input[type=file]').setInputFiles(join(application.folder, `${stem}.deploy`))
  await expect.poll(readPlan).toEqual(plan)

  await open('File Conversion')
  const converter = useConversionPage(application)
  await page.getByRole('heading', { name: 'File Conversion' }).waitFor()
  await converter.choose(`${stem}.odl`)
  await page.getByRole('checkbox', { name: 'String Data' }).uncheck()
  await page.getByRole('checkbox', { name: 'Units file' }).uncheck()
  await converter.convert('fjord.csv')
  await converter.select('Output Format', 'Matlab')
  await converter.convert('fjord.mat')
  expect(pageErrors).toEqual([])

  const [[header, ...lines], mat] = await readWithPython<[Table, MatContent]>(
    ...['fjord.csv', 'fjord.mat'].map(name => join(application.folder, name)),
  )
  const data = mat.dataAverageVelocityDF7 as Record<string, MatArray>
  // A quantity can have several columns, whose headers share the part before the '#'. For velEast
  // each line yields eight numbers, one per cell, in the order of cellDistances.
  const columns = (name: string) =>
    lines.map(line => line.filter((_, index) => header[index].split('#')[0] === name).map(Number))
  expect(mat.config).toMatchObject({ getuserPoff: { records: [[expect.closeTo(10.13)]] } })
  // The table gives times without a zone, so the Z is added to compare them as UTC. In the
  // MAT-file the first time is 766,705 days and 4 / 24, or about 766705.166667.
  expect(lines.map(line => `${line[header.indexOf('dateTime')]}Z`)).toEqual(times.map(time => time.toISOString()))
  // Days, of which 719,529 had passed when 1970 began.
  expect(data.dateTime.records).toEqual(times.map(time => [expect.closeTo(719_529 + time.getTime() / dayMs, 6)]))

  const seas = times.map(lookAtSea)
  // Gives one row per hour and in it one value per cell, the same shape as the records read from
  // the files. The axes are 0 for east, 1 for north and 2 for up.
  const currents = (axis: number) => seas.map(sea => cellDistances.map(distance => sea.current(distance)[axis]))
  // The simulator adds a centimetre per second of noise to velocities.
  for (const [name, measured, tolerance] of [
    ['velEast', currents(0), 0.011],
    ['velNorth', currents(1), 0.011],
    ['velUp', currents(2), 0.011],
    ['pressure', seas.map(sea => [sea.pressure]), 0.006],
    ['temperature', seas.map(sea => [sea.temperature]), 0.006],
  ] as const) {
    // closeTo counts in digits.
    const expected = measured.map(values => values.map(value => expect.closeTo(value, -Math.log10(2 * tolerance))))
    // closeTo accepts a difference below half of 10 to the minus digits. For a tolerance of 0.011
    // the digits are -log10(0.022), about 1.66, and half of 0.022 is 0.011 again.
    expect(columns(name), `${name} in the table`).toEqual(expected)
    expect(data[name].records, `${name} in the MAT-file`).toEqual(expected)
  }
}, 300_000)
