// Makes the predefined virtual instruments anew: `npx tsx scripts/make-virtual-instruments.ts` (a few seconds).
// Each simulated model is connected, read and saved as the application does it with a real one. Run it after a change of
// the command dictionaries, of the file format or of the simulator's models. The files depend on nothing else.
import { once } from 'node:events'
import { mkdir, writeFile } from 'node:fs/promises'
import { connect } from 'node:net'
import { dirname } from 'node:path'
import { Duplex } from 'node:stream'
import { mock } from 'node:test'
import { fileURLToPath } from 'node:url'
import type { PickedFile } from '@/engine/files/file-access'
import type { Channel } from '@/engine/link/connection'
import { createDevice } from '@/engine/link/device'
import { createVirtualInstrument } from '@/instruments/objects/class-lookup'
import { identifyInstrument } from '@/instruments/objects/identification'
import { models } from '../simulator/models'
import type { Model } from '../simulator/models/model'
import { startSimulator } from '../simulator/simulator'

const folder = new URL('../public/virtual/', import.meta.url)

/** Files by the identity text of their model. */
const fileNames: Record<string, string> = {
  'Ondrel Current Meter 2 MHz S2VC': 'Ondrel2/Ondrel Current Meter 2 MHz S2VC',
  'Ondrel Deep Water 2 MHz D2VC': 'Ondrel2/Ondrel Deep Water 2 MHz D2VC',
  'Ondrel Profiler 400 kHz S4VP': 'Ondrel2/Ondrel Profiler 400 kHz S4VP',
  'Ondrel Profiler 600 kHz S6VP': 'Ondrel2/Ondrel Profiler 600 kHz S6VP',
  'Ondrel Profiler 1 MHz S1VP': 'Ondrel2/Ondrel Profiler 1 MHz S1VP',
  'Ondrel Profiler 2 MHz S2VP': 'Ondrel2/Ondrel Profiler 2 MHz S2VP',
  'Ondrel Profiler Z-Cell 400 kHz S4VZ': 'Ondrel2/Ondrel Profiler Z-Cell 400 kHz S4VZ',
  'Ondrel Profiler Z-Cell 600 kHz S6VZ': 'Ondrel2/Ondrel Profiler Z-Cell 600 kHz S6VZ',
  'Ondrel Profiler Z-Cell 1 MHz S1VZ': 'Ondrel2/Ondrel Profiler Z-Cell 1 MHz S1VZ',
  'Welm400 S4PW': 'Welm2/Welm400',
  'Welm600 S6PW': 'Welm2/Welm600',
  'Welm1000 S1PW': 'Welm2/Welm1000',
  'Pellix Current Meter': 'Pellix2/Pellix Current Meter',
  'Pellix Deep Water': 'Pellix2/Pellix Deep Water',
  '2D 400 S4SH': 'HorizontalProfiler2D/Horizontal 2D Profiler 400 kHz S4SH',
  '2D Horizontal Profiler 1 MHz S1SH': 'HorizontalProfiler2D/Horizontal 2D Profiler 1 MHz S1SH',
  'Veyra55 S0VC': 'Veyra/Veyra55',
  'Veyra100 S1VC': 'Veyra/Veyra100',
  'Veyra250 S3VC': 'Veyra/Veyra250',
  'Veyra500 S5VC': 'Veyra/Veyra500',
  'Veyra1000 S2VC': 'Veyra/Veyra1000',
}

// The instruments' clocks and the date of the files follow the computer's.
mock.timers.enable({ apis: ['Date'], now: Date.UTC(2026, 0, 1) })
// Refused queries don't stop the reading of an instrument, but a model for planning must have all of its settings.
const refusals: string[] = []
console.log = (message: string) => {
  if (/ failed with /.test(message)) refusals.push(message)
}

await Promise.all(
  Object.entries(fileNames).map(async ([name, fileName]) => {
    const model = models.find(candidate => candidate.name === name)
    if (!model) throw new Error(`There is no simulated ${name}`)
    const text = await saveModel(model)
    createVirtualInstrument(JSON.parse(text))
    const file = fileURLToPath(new URL(`${fileName}.tavrel`, folder))
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, text)
  }),
)
if (refusals.length > 0) throw new Error(`The simulated instruments refused:\n${refusals.join('\n')}`)

async function saveModel({ family, name }: Model): Promise<string> {
  const simulator = await startSimulator({ family, model: name, link: 'network' })
  const socket = connect(simulator.ports.command, '127.0.0.1')
  await once(socket, 'connect')
  // Node.js declares the browser's streams anew.
  const streams = Duplex.toWeb(socket) as unknown as Pick<Channel, 'readable' | 'writable'>
  const device = createDevice()
  try {
    // To be read as over a cable, without a login.
    await device.setConnection({
      type: 'UART',
      commandConnection: { ...streams, setDisconnectListener: listener => void socket.once('close', listener) },
      disconnectAll: async () => void socket.destroy(),
    })
    const { instrument } = await identifyInstrument(device, () => Promise.reject(new Error('There is no login')))
    if (!instrument) throw new Error(`${name} was not recognised`)
    await instrument.initialize()
    const file = createMemoryFile()
    await instrument.saveInstrument(file)
    return file.text
  } finally {
    await device.disconnect()
    await simulator.stop()
  }
}

function createMemoryFile(): PickedFile & { text: string } {
  const file = {
    text: '',
    queryPermission: async () => 'granted' as const,
    getFile: async () => new Blob([file.text]),
    createWritable: async () => ({
      write: async (text: string) => void (file.text += text),
      close: async () => undefined,
      abort: async () => undefined,
    }),
  }
  return file
}
