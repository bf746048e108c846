import { once } from 'node:events'
import { connect } from 'node:net'
import { Duplex } from 'node:stream'
import { createPinia, setActivePinia } from 'pinia'
import { onTestFinished, vi } from 'vitest'
import { nextTick } from 'vue'
import type { Channel } from '@/engine/link/connection'
import { createDevice } from '@/engine/link/device'
import { logger } from '@/instruments/logging/logger'
import { findOrvexInstrumentClass, type Instrument } from '@/instruments/objects/class-lookup'
import { useAppStore } from '@/instruments/stores/app-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { models } from '../../../simulator/models'
import { unwrapNmea } from '../../../simulator/peer/replies'
import { startSimulator } from '../../../simulator/simulator'
import { savedInstruments } from '../engine/test-plans'
import { usePlanningStore } from './planning-store'

/** For tests: the stores, and simulated instruments at the other end of a real link. */

/** Fresh stores. `notices` collects what the user is told. */
export function startPlanning() {
  setActivePinia(createPinia())
  const notices: string[] = []
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  vi.spyOn(logger, 'genericLog').mockImplementation(async (text, options) => {
    if (options?.notifyUser) notices.push(text)
  })
  vi.spyOn(logger, 'genericError').mockImplementation(async (failure, options) => {
    if (options?.notifyUser) notices.push(options.notifyOptions?.message ?? (failure as Error).message)
  })
  const store = usePlanningStore()
  return {
    store,
    appStore: useAppStore(),
    notices,
    /** What the planning page does when it opens with this instrument. */
    async open(instrument: Instrument) {
      useInstrumentStore().setInstrument(instrument)
      await nextTick()
      await store.initializeDeploymentBuilder(false)
      store.refresh()
    },
  }
}

/** The first model whose id holds `model`, with these settings changed. */
export async function simulate(model: string, settings?: string) {
  const { id, headId } = savedInstruments.find(saved => saved.id.includes(model))!
  const { family, name } = models.find(candidate => candidate.name === `${id} ${headId ?? ''}`.trim())!
  const simulator = await startSimulator({ family, model: name, link: 'network', settings })
  const device = createDevice()
  onTestFinished(async () => {
    await device.disconnect().catch(() => undefined)
    await simulator.stop()
  })
  let taken = 0

  async function plugIn() {
    const socket = connect(simulator.ports.command, '127.0.0.1').setNoDelay(true)
    await once(socket, 'connect')
    // Node.js declares the browser's streams anew.
    const streams = Duplex.toWeb(socket) as unknown as Pick<Channel, 'readable' | 'writable'>
    await device.setConnection({
      type: 'UART',
      commandConnection: { ...streams, setDisconnectListener: listener => void socket.once('close', listener) },
      disconnectAll: async () => void socket.destroy(),
    })
    device.start()
  }
  await plugIn()

  return {
    simulator,
    device,
    plugIn,
    /** A new instrument object, read as at a connect. */
    async connect() {
      const instrument = new (findOrvexInstrumentClass(id).InstrumentClass)(device, id, headId)
      await instrument.initialize(true)
      return instrument
    },
    /** The commands received since the last call, out of their sentences. */
    takeCommands: () =>
      simulator.received.slice(taken, (taken = simulator.received.length)).map(line => unwrapNmea(line) ?? line),
  }
}
