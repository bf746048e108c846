import { createPinia, setActivePinia } from 'pinia'
import { onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { pass } from '@/engine/firmware/test-instrument'
import { collectNotifications } from '@/instruments/logging/test-notifications'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useAppStore } from '@/instruments/stores/app-store'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { installTestHost, type TestHost } from '@/instruments/stores/connection/test-host'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { createNetworkUpgrades } from '../../simulator/firmware/network-upgrades'
import { createOrvexInstrument } from '../../simulator/instrument/orvex'
import { createTesselInstrument } from '../../simulator/instrument/tessel'
import { findModel } from '../../simulator/models'
import { unwrapNmea } from '../../simulator/peer/replies'

export const address = '10.0.0.5'

/** Lets fake time pass until the work is done. */
export const settle = <T>(work: Promise<T>) => pass(work, 50)

export async function passUntil(condition: () => unknown): Promise<void> {
  for (let ms = 0; !condition(); ms += 50) {
    if (ms > 120_000) throw new Error(`Never came true: ${condition}`)
    await vi.advanceTimersByTimeAsync(50)
  }
}

export function simulate(family: string, changes = '', serialNumber?: number) {
  if (family === 'ondrel' || family === 'welm' || family === 'pellix') return createTesselInstrument(family, 115_200)
  const model = findModel(family)
  const own = { serialNumber: serialNumber ?? model.serialNumber, changes: [...model.changes, changes] }
  return createOrvexInstrument({ ...model, ...own })
}

/**
 * For tests: the real stores, connected to a simulated instrument, under fake time until the test ends. `prepare` is
 * called before it is connected.
 */
export async function connectBench(
  link: 'serial' | 'network',
  family: string,
  changes?: string,
  prepare?: (host: TestHost) => void,
) {
  vi.useFakeTimers()
  for (const name of ['debug', 'log', 'warn', 'error'] as const) vi.spyOn(console, name).mockReturnValue()
  const simulated = simulate(family, changes)
  const host = installTestHost(simulated)
  prepare?.(host)
  async function pull() {
    host.refusedHosts.add(address)
    host.pull()
  }
  const upgrades = createNetworkUpgrades(simulated, { pull, plug: async () => host.refusedHosts.clear() })
  host.attachBoard = upgrades.attachBoard

  setActivePinia(createPinia())
  const [app, connection, instruments] = [useAppStore(), useConnectionStore(), useInstrumentStore()]
  app.showDeveloper = true
  async function connect() {
    await settle(connection.getPortList())
    connection.serialPortInfo = { ...connection.portList[0] }
    connection.networkHostName = address
    await settle(connection.connect(link, family, () => ''))
  }
  await connect()
  host.received.length = 0

  const told = collectNotifications()
  const scope = effectScope()
  onTestFinished(async () => {
    scope.stop()
    await settle(connection.disconnect())
    vi.useRealTimers()
    vi.restoreAllMocks()
  })

  let last = instruments.instrument as OrvexInstrument
  return {
    simulated,
    host,
    upgrades: upgrades.orders,
    app,
    connection,
    instruments,
    /** The notifications so far. */
    told,
    connect,
    pull,
    /** As a component's property: the last one while there is none. */
    getInstrument: () => (last = (instruments.instrument as OrvexInstrument | undefined) ?? last),
    /** Runs what belongs into a component's set-up. */
    setUp: <T>(use: () => T) => scope.run(use) as T,
    /** The commands so far that change something, out of their sentences. */
    listChanges: () =>
      host.received
        .map(command => unwrapNmea(command) ?? command)
        .filter(command => /^(SET|SAVE|FORMAT|LOADDEF|CLEAR|DELETE|WRITE|INVALIDATE)/.test(command)),
  }
}
