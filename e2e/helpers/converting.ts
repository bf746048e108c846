import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { writePointVelocity } from '../../simulator/records/point-velocity'
import { lookAtSea } from '../../simulator/records/sea'
import {
  writeAverageProfile,
  writeEcho,
  writeText,
  writeVelocity,
  type Measurement,
} from '../../simulator/records/writers'
import type { Application } from '../harness'

export const recordingStart = Date.UTC(2025, 2, 1)

/** What a profiler measures the so-manieth time, every nine minutes. */
export function measureAt(counter: number, intervalMs = 540_000): Measurement {
  const sea = lookAtSea(new Date(recordingStart + counter * intervalMs))
  return { family: 'ondrel2', serialNumber: 400123, counter, sea, beams: 3, cells: 20, cellSize: 1, blanking: 0.5 }
}

export const opening = writeText(
  'ondrel2',
  'ID,STR="Ondrel Profiler",SN=400123\r\nGETCLOCKSTR,TIME="2025-03-01 00:00:00"\r\nGETAVG,NC=20,CS=1.00\r\n',
)
export const makeProfiles = (count: number): Buffer[] =>
  Array.from({ length: count }, (_, i) => writeAverageProfile(measureAt(i)))
/** Profiles with a burst's velocity and an echo beside every tenth. */
export const makeThreeKinds = (count: number): Buffer[] =>
  Array.from({ length: count }, (_, i) => measureAt(i)).flatMap((measurement, i) => [
    writeAverageProfile(measurement),
    ...(i % 10 === 0 ? [writeVelocity(0x15, measurement), writeEcho(measurement, 500)] : []),
  ])
export const makePointVelocities = (count: number): Buffer[] =>
  Array.from({ length: count }, (_, i) =>
    writePointVelocity(
      { ...measureAt(i, 1000 / 64), family: 'pellix2' },
      { velocity: true, ahrs: true, echo: false, coordinates: 'XYZ' },
    ),
  )

/** The records again and again, up to at least that size. */
export async function writeLongRecording(path: string, records: Buffer[], bytes: number): Promise<void> {
  const block = Buffer.concat(records)
  const file = await open(path, 'w')
  for (let size = 0; size < bytes; size += block.length) await file.write(block)
  await file.close()
}

/** The conversion page, as a user works it. */
export function useConversionPage({ page, folder, answerDialog }: Application) {
  const startButton = page.getByRole('button', { name: 'Start Export' })
  const cancelButton = page.getByRole('button', { name: 'Cancel' })
  const status = page.getByRole('main').getByRole('status')
  const waitForStatus = (hasText: string | RegExp) => status.filter({ hasText }).waitFor({ timeout: 100_000 })
  const choose = (...names: string[]) =>
    page
      .locator('input[type=file]')
      .first()
      .setInputFiles(names.map(name => join(folder, name)))

  /** From its first write on, a worker hears nothing from the disk and can't finish. Gives the function that ends this. */
  async function stallDisk(): Promise<() => Promise<void>> {
    // The bridges are frozen; the answers are held on their way from the page to the worker.
    await page.evaluate(`{
      const { postMessage } = MessagePort.prototype
      let held = []
      let stalledPort
      MessagePort.prototype.postMessage = function (...given) {
        const post = () => postMessage.apply(this, given)
        if (given[0]?.buffer) stalledPort = this
        if (held && this === stalledPort) held.push(post)
        else post()
      }
      window.releaseDisk = () => {
        held.forEach(post => post())
        held = undefined
      }
      undefined
    }`)
    return () => page.evaluate('releaseDisk()')
  }

  async function start(output: string): Promise<void> {
    await answerDialog(output.startsWith('/') ? output : join(folder, output))
    await startButton.click()
  }

  /** For how many ms the status is that of the work, which must end in "Done". */
  async function timeWork(what: string, working: RegExp, begin: () => Promise<void>): Promise<number> {
    // Watched from within: short work is over before the test could look.
    const ending = await page.evaluateHandle<{
      result: Promise<{ ms: number; text: string }>
    }>(`({ result: new Promise(resolve => {
      let start
      const observer = new MutationObserver(() => {
        const text = document.querySelector('main footer [role=status]')?.textContent ?? ''
        if (${working}.test(text)) start ??= performance.now()
        else if (start && text) resolve({ ms: performance.now() - start, text }), observer.disconnect()
      })
      observer.observe(document.body, { subtree: true, childList: true, characterData: true })
    }) })`)
    await begin()
    const { ms, text } = await ending.evaluate(({ result }) => result)
    if (text !== 'Done') throw new Error(`${what} ended in "${text}"`)
    return ms
  }

  return {
    stallDisk,
    startButton,
    cancelButton,
    waitForStatus,
    choose,
    start,
    /** Anew, without files. */
    async open() {
      await page.goto(new URL('#/conversion', page.url()).href)
      await page.reload()
      await page.getByRole('heading', { name: 'File Conversion' }).waitFor()
    },
    async select(field: string, option: string) {
      await page.getByRole('combobox', { name: field }).click()
      await page.getByRole('option', { name: option }).click()
      await page.getByRole('listbox').waitFor({ state: 'hidden' })
    },
    /** Chooses the file, and gives the time of its scan. */
    scan: (name: string) => timeWork(`The scan of ${name}`, /Loading/, () => choose(name)),
    /** Gives the time from the start of the worker to the status that ends it. */
    convert: (output: string) => timeWork(`The conversion to ${output}`, /Converting|Saving/, () => start(output)),
  }
}
