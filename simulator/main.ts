/*
 * Turns the command line into a running simulated instrument, or into a usage text or a list of
 * models. `run` chooses the link, starts the simulator or the CTD sensor, and only then prints how
 * to start the application and what to choose there, since the serial path is known from the
 * started instrument. Signals end it through the `stop` that the start gave back.
 */
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { chooseLink, writeStartLine } from './by-hand'
import { startCtdSensor } from './ctd/ctd-sensor'
import { writeImages } from './firmware/images'
import { models } from './models'
import type { Family } from './models/model'
import { startSimulator } from './simulator'

const { values } = parseArgs({
  options: {
    family: { type: 'string', default: 'ondrel2' },
    model: { type: 'string' },
    serial: { type: 'boolean' },
    network: { type: 'boolean' },
    measuring: { type: 'boolean' },
    discoverable: { type: 'boolean' },
    rate: { type: 'string' },
    speed: { type: 'string' },
    tumbling: { type: 'boolean' },
    roundness: { type: 'string', default: '1' },
    images: { type: 'string' },
    list: { type: 'boolean' },
    help: { type: 'boolean' },
  },
})

/**
 * These have no entry in `models`, so they are added by hand to the families and to the listing.
 */
const firstGeneration = ['ondrel', 'welm', 'pellix']
/** Families that the application leaves to developers. */
const needsDeveloper = [...firstGeneration, 'veyra', 'dvl']
/**
 * The simulator gets this port and the printed start line names it; the two must agree.
 */
const ftpPort = 9021
/**
 * Several models share a family, so the set keeps each name once.
 */
const families = [...new Set(models.map(({ family }) => family)), ...firstGeneration, 'ctd']

const usage = `npm run simulator -- [options]

  --family NAME   ${families.join(', ')}
  --model TEXT    part of a model's name
  --serial        over a serial port (usual on Linux, impossible elsewhere)
  --network       over the network of this computer, which the first generation lacks
  --measuring     already measuring when you connect
  --discoverable  found by the application's search; takes Linux and root's rights
  --rate NUMBER   baud rate of the serial port
  --speed NUMBER  how many times faster than a real instrument it measures
  --tumbling      in a compass calibration it is turned all over (3D), not level
  --roundness N   of its magnetic field: at 0.95 a calibration warns, at 0.88 it fails
  --images FOLDER writes firmware files there, to try an upgrade with
  --list          shows all models`

/**
 * 22 columns leave two spaces after the longest family name, horizontalProfiler2D with its 20
 * characters.
 */
const listing = [...models.map(({ family, name }) => `${family.padEnd(22)}${name}`), ...firstGeneration, 'ctd'].join(
  '\n',
)

// An unknown family shows the usage too, but with exit code 1; with --help the code is 0, whatever
// the family.
if (values.help || !families.includes(values.family)) {
  console.log(usage)
  process.exitCode = values.help ? 0 : 1
} else if (values.list) {
  console.log(listing)
} else {
  await run().catch((failure: Error) => {
    console.error(`The simulated instrument could not start: ${failure.message}`)
    process.exitCode = 1
  })
}

async function run() {
  // The CTD sensor counts as one without a network here, like the first generation, though it is
  // started by a function of its own.
  const hasNetwork = ![...firstGeneration, 'ctd'].includes(values.family)
  const link = chooseLink({ ...values, hasNetwork }, process.platform)
  if (values.family === 'ctd') return runCtdSensor()
  // The cast holds: the name was checked against `families`, and `ctd`, the one entry that isn't a
  // `Family`, has returned by now.
  const simulator = await startSimulator({
    family: values.family as Family,
    model: values.model,
    link,
    path: join(tmpdir(), `quorvane-${values.family}`),
    ports: {
      command: values.family === 'pellix2' ? 9001 : 9000,
      data: 9002,
      secondary: 9003,
      ftp: ftpPort,
      update: 8080,
    },
    discoverable: values.discoverable,
    state: values.measuring ? 'measuring' : undefined,
    rate: values.rate ? Number(values.rate) : undefined,
    speed: values.speed ? Number(values.speed) : undefined,
    magnetometer: { path: values.tumbling ? 'tumbling' : 'level', roundness: Number(values.roundness) },
    // Profiles every few seconds and a Pellix2's bursts without a pause, or there would be little to see.
    settings: 'PLAN MIAVG=2\nAVG AI=1\nBURST MI=60',
  })
  console.log(`A simulated ${values.family} is running. Ctrl+C ends it.`)
  if (link === 'serial') {
    tellStart(`QUORVANE_SERIAL_PORTS=${simulator.path}`)
    console.log(`There choose Serial, the port ${simulator.path}, and Connect.`)
  } else {
    tellStart(`QUORVANE_FTP_PORT=${ftpPort}`)
    if (values.discoverable) console.log('There choose Network, the instrument in the list, and Connect.')
    else if (values.family !== 'pellix2')
      console.log('There choose Network, enter 127.0.0.1 as host name, and Connect.')
    else console.log('The application knows a Pellix2 by name or from its list: start this one with --discoverable.')
  }
  // The spread puts the heading and what `writeImages` gives into one list, so that each entry
  // stands indented on its own line.
  if (values.images) console.log(['Firmware for it, under Maintenance:', ...writeImages(values.images)].join('\n  '))
  if (needsDeveloper.includes(values.family)) console.log('It connects in developer mode only: press Ctrl+Alt+D first.')
  // Each listener works once. A second Ctrl+C, while the simulator is still stopping, no longer
  // finds this one and ends the process at once unless something else listens for it.
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void simulator.stop())
}

function tellStart(setting: string) {
  console.log(`Start the application with this line:  ${writeStartLine(setting, process.platform)}`)
}

/**
 * Neither rate, speed nor model reaches the sensor: it is given just the path of its port.
 */
async function runCtdSensor() {
  const { path, stop } = await startCtdSensor(join(tmpdir(), 'quorvane-ctd'))
  console.log('A simulated CTD sensor is running. Ctrl+C ends it.')
  tellStart(`QUORVANE_SERIAL_PORTS=${path}`)
  console.log(`There choose External CTD, the port ${path}, the type 37-SM, and Connect.`)
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void stop())
}
