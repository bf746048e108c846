/**
 * From a recording on disk to a converted file on disk, in the real application. CSV stands against a bare WebSocket
 * from a worker that writes about as much, zip and MAT against CSV, the scans against plain framing in the page.
 * Run with: npx tsx bench/conversion.ts [rounds] [megabytes, at most 350]
 */
import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import {
  makePointVelocities,
  makeProfiles,
  makeThreeKinds,
  useConversionPage,
  writeLongRecording,
} from '../e2e/helpers/converting'
import { startApplication } from '../e2e/harness'
import { measureBareWrite } from './support/bare-write'
import { measurePlainFraming } from './support/plain-framing'

const rounds = Number(process.argv[2] ?? 3)
const inputBytes = Number(process.argv[3] ?? 240) * 1e6

interface Export {
  ms: number
  bytes: number
}

const application = await startApplication({ isQuiet: true })
const { page, folder } = application
const converter = useConversionPage(application)
const unitsFile = page.getByRole('checkbox', { name: 'Units file' })

try {
  await writeLongRecording(join(folder, 'profiles.orvex'), makeProfiles(2000), inputBytes)
  await writeLongRecording(join(folder, 'three.orvex'), makeThreeKinds(1000), inputBytes)
  await writeLongRecording(join(folder, 'points.plx2'), makePointVelocities(4000), inputBytes)
  const results: Round[] = []
  while (results.length < rounds) results.push(await measureRound())
  print(results)
} finally {
  await application.stop()
}

/**
 * Taken from what measureRound returns, so a figure added there is known to print without a second
 * declaration.
 */
type Round = Awaited<ReturnType<typeof measureRound>>

/** Everything once, so that a busy minute of the machine hits both sides of a ratio. */
async function measureRound() {
  // Twice the input, as the CSV text is about that long. This call reloads the page, so it has to
  // come before the converter is opened.
  const bareSpeed = await measureBareWrite(page, join(folder, 'bare'), 2 * inputBytes)
  await rm(join(folder, 'bare'))
  const profiles = await measureRecording('profiles.orvex')
  // measureRecording leaves this box unchecked for the CSV export. The zip export wants it
  // checked, and works on the recording that is already scanned, as does the MAT export after it.
  await unitsFile.check()
  const zip = await measureExport('out.zip')
  await converter.select('Output Format', 'Matlab')
  const mat = await measureExport('out.mat')
  await converter.open()
  await converter.scan('three.orvex')
  const threeTables = await measureExport('out.zip')
  // The points come last: their measuring opens the converter again and so ends the work on the
  // three tables.
  return { bareSpeed, profiles, zip, mat, threeTables, points: await measureRecording('points.plx2') }
}

async function measureRecording(name: string) {
  await converter.open()
  // Framing and scan of one recording follow each other directly, so that their ratio compares
  // neighbouring moments.
  const framingMs = await measurePlainFraming(page, join(folder, name))
  const scanMs = await converter.scan(name)
  await unitsFile.uncheck()
  return { framingMs, scanMs, csv: await measureExport('out.csv') }
}

async function measureExport(output: string): Promise<Export> {
  const ms = await converter.convert(output)
  // The size has to be read before the file goes. Removing it lets the next export of that name
  // start without an old file and keeps the disk from filling over the rounds.
  const { size } = await stat(join(folder, output))
  await rm(join(folder, output))
  return { ms, bytes: size }
}

/** Of each figure the best round counts. */
function print(results: Round[]): void {
  const shortest = (msOf: (round: Round) => number) => Math.min(...results.map(msOf))
  // Sizes are taken from the first round, while times and speeds are the best of all rounds.
  const [{ profiles, zip, mat, threeTables }] = results
  const csvMs = shortest(round => round.profiles.csv.ms)
  const csvSpeed = profiles.csv.bytes / 1000 / csvMs
  // The fastest CSV export stands against the fastest bare write, even if they come from different
  // rounds: 480 MB in 2000 ms are 240 MB/s, and against 400 MB/s that is 60 %.
  const percent = ((100 * csvSpeed) / Math.max(...results.map(round => round.bareSpeed))).toFixed(0)
  // A zip export of 2300 ms against a CSV export of 2000 ms reads "2.30 s, 1.15 times the CSV
  // export".
  const against = (ms: number, plainMs: number, plain: string) =>
    `${seconds(ms)}, ${(ms / plainMs).toFixed(2)} times ${plain}`
  const againstCsv = (kind: 'zip' | 'mat' | 'threeTables') => {
    const ms = shortest(round => round[kind].ms)
    return against(ms, csvMs, 'the CSV export')
  }
  // msOf picks the time to compare, the scan or the CSV export. The framing time is its own
  // minimum and may belong to another round.
  const againstFraming = (kind: 'profiles' | 'points', msOf: (recording: Round['points']) => number) => {
    const ms = shortest(round => msOf(round[kind]))
    const framingMs = shortest(round => round[kind].framingMs)
    return against(ms, framingMs, `plain framing (${seconds(framingMs)})`)
  }

  console.log(`average velocity, ${megabytes(inputBytes)}
  scan: ${againstFraming('profiles', ({ scanMs }) => scanMs)}
  CSV:  ${seconds(csvMs)}, ${csvSpeed.toFixed(0)} MB/s of text, ${percent} % of a bare WebSocket (goal: 60 %)
  zip:  ${againstCsv('zip')} (goal: at most 1.15), ${megabytes(zip.bytes)}
  MAT:  ${againstCsv('mat')} (goal: at most 2), ${megabytes(mat.bytes)}
  zip of three tables: ${againstCsv('threeTables')} (goal: at most 1.4), ${megabytes(threeTables.bytes)}
velocimeter, ${megabytes(inputBytes)}
  scan: ${againstFraming('points', ({ scanMs }) => scanMs)}
  CSV:  ${againstFraming('points', ({ csv }) => csv.ms)}`)
}

function seconds(ms: number): string {
  return `${(ms / 1000).toFixed(2)} s`
}

function megabytes(bytes: number): string {
  return `${(bytes / 1e6).toFixed(1)} MB`
}
