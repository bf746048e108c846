/*
 * Puts recordings with known faults through the conversion page: one that cannot be repaired, and
 * one whose repaired copy is exported and compared with the original bytes. record makes a
 * recording with a simulated instrument and writes it into the application's folder; choose,
 * saveWith and expectText then act as the user. Both tests share that folder, and the first lists
 * all of it, so it must run before others leave files there.
 */
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createOrvexInstrument } from '../simulator/instrument/orvex'
import { findModel } from '../simulator/models'
import { startApplication, type Application } from './harness'

let application: Application
beforeAll(async () => {
  application = await startApplication()
  await application.goTo('/conversion')
})
afterAll(() => application?.stop())

const pathOf = (name: string) => join(application.folder, name)
const choose = (name: string) => application.page.locator('input[type=file]').first().setInputFiles(pathOf(name))
const expectText = (text: string) => application.page.getByRole('main').getByText(text).waitFor()

/**
 * The answer is laid ready first, because the click opens the dialog.
 */
async function saveWith(button: string, name: string) {
  await application.answerDialog(pathOf(name))
  await application.page.getByRole('button', { name: button }).click()
}

/**
 * The hardware line goes behind the model's own changes, in a copy that leaves the shared model as
 * it is. The bytes are returned so that a test can compare them with what the application makes of
 * them.
 */
async function record(name: string, modelName: string, hardware: string): Promise<Buffer> {
  const model = findModel('ondrel2', modelName)
  const { recorder } = createOrvexInstrument({ ...model, changes: [...model.changes, `GETHW ${hardware}`] })
  const bytes = recorder.read(recorder.names[0])
  await writeFile(pathOf(name), bytes)
  return bytes
}

it('says why a recording cannot be repaired without its coefficients, and leaves no file', async () => {
  await record('drift.odl', 'S1VP', 'FW=9001 FWMINOR=6 SENSOR="J-1"')
  await choose('drift.odl')
  await saveWith('Repair And Save', 'drift_fixed.odl')
  await expectText('needs the compass temperature coefficients of instrument 100123')
  expect(await readdir(application.folder)).toEqual(['drift.odl'])
})

it('holds a faulty recording back and converts its repaired copy', async () => {
  const original = await record('z.odl', 'Z-Cell', 'FW=10002 FWMINOR=3')
  await choose('z.odl')
  await saveWith('Repair And Save', 'z_fixed.odl')
  await expectText('The repaired copy was saved as z_fixed.odl')
  // Repairing writes a copy; the user's recording must stay the same to the byte.
  expect((await readFile(pathOf('z.odl'))).equals(original)).toBe(true)

  await choose('z_fixed.odl')
  await saveWith('Start Export', 'z.zip')
  await expect.poll(() => readdir(application.folder)).toContain('z.zip')
  expect(await application.page.getByText('File Needs Repair').count()).toBe(0)
  const [table] = Object.values(unzipSync(await readFile(pathOf('z.zip')), { filter: ({ name }) => /DF7/.test(name) }))
  const [header, ...rows] = strFromU8(table)
    .trim()
    .split('\n')
    .map(line => line.split(/[;,]/))
  // Behind the configuration, the first profile's header and its fixed part.
  const velocities = 10 + original.readUInt16LE(4) + 10 + 160
  // Twenty cells of 2 bytes each lie between the axes. With a configuration of 500 bytes, the
  // first axis begins at 10 + 500 + 10 + 160 = 680 and the second at 720.
  const [east, north] = [velocities, velocities + 2 * 20].map(offset => original.readInt16LE(offset))
  // The first column that names the axis belongs to the first cell. If there is none, the result
  // is NaN and the comparison fails.
  const readFirstCell = (axis: string) => Number(rows[0][header.findIndex(name => name.includes(axis))])
  expect(rows).toHaveLength(144)
  // The repair turns the velocities by a quarter: stored values of 100 and 250 come out as 0.25
  // East and -0.1 North.
  expect(readFirstCell('East')).toBeCloseTo(north / 1000, 3)
  expect(readFirstCell('North')).toBeCloseTo(-east / 1000, 3)
})
