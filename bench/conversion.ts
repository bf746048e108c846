/**
 * From a recording on disk to a converted file on disk, in the real application, against a bare WebSocket from a worker
 * that writes about as much.
 * Run with: npx tsx bench/conversion.ts
 */
import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { makePointVelocities, makeProfiles, useConversionPage, writeLongRecording } from '../e2e/helpers/converting'
import { startApplication } from '../e2e/harness'
import { measureBareWrite } from './support/bare-write'

const inputBytes = 120e6
const rounds = 3

const application = await startApplication({ isQuiet: true })
const { page, folder } = application
const converter = useConversionPage(application)
const unitsFile = page.getByRole('checkbox', { name: 'Units file' })

async function load(name: string): Promise<void> {
  await converter.open()
  await converter.choose(name)
  await unitsFile.uncheck()
}

/** In MB/s. */
async function measure(output: string): Promise<{ input: number; output: number }> {
  const ms = await converter.convert(output)
  const { size } = await stat(join(folder, output))
  await rm(join(folder, output))
  return { input: inputBytes / 1000 / ms, output: size / 1000 / ms }
}

async function print(title: string, output: string): Promise<void> {
  const speed = await measure(output)
  console.log(`${title}: ${speed.input.toFixed(0)} MB/s read, ${speed.output.toFixed(0)} MB/s written`)
}

try {
  await writeLongRecording(join(folder, 'profiles.orvex'), makeProfiles(2000), inputBytes)
  await writeLongRecording(join(folder, 'points.plx2'), makePointVelocities(4000), inputBytes)

  let [bareSpeed, csvSpeed] = [0, 0]
  for (let round = 0; round < rounds; round++) {
    bareSpeed = Math.max(bareSpeed, await measureBareWrite(page, join(folder, 'bare'), 2 * inputBytes))
    await rm(join(folder, 'bare'))
    await load('profiles.orvex')
    csvSpeed = Math.max(csvSpeed, (await measure('profiles.csv')).output)
  }
  const percent = ((100 * csvSpeed) / bareSpeed).toFixed(0)
  console.log(
    `average velocity to CSV: ${csvSpeed.toFixed(0)} MB/s of text, ${percent} % of a bare WebSocket (goal: 60 %)`,
  )

  await unitsFile.check()
  await print('average velocity to zip', 'profiles.zip')
  await converter.select('Output Format', 'Matlab')
  await print('average velocity to MAT', 'profiles.mat')
  await load('points.plx2')
  await print('velocimeter to CSV', 'points.csv')
} finally {
  await application.stop()
}
