/*
 * Checks the instrument store against real instrument classes on a device that is linked to a test
 * peer. One device serves the whole module, while the Pinia store and the link are made anew for
 * each test. The store copies identity and versions in a Vue watcher, so tests that read those
 * values await `nextTick` after `setInstrument`. Checks of the instrument itself, of streaming and
 * of disconnecting need no such wait.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, watch } from 'vue'
import { dvlFamily, ondrel2Family } from '@/commands/families'
import type { FamilyDefinition } from '@/commands/types'
import { createDevice } from '@/engine/link/device'
import { connectPeer } from '@/engine/link/test-channel'
import { liveOrvex, virtualOrvex } from '@/instruments/objects/family-classes'
import type { InstrumentFamily } from '@/instruments/objects/instrument-family'
import { createRecordParser } from '@/records/framing'
import { useInstrumentStore } from './instrument-store'

const device = createDevice()
let close: () => Promise<void>

/** A family without records: the store reads none. */
const describeFamily = (commands: FamilyDefinition): InstrumentFamily => ({
  commands,
  fwFileType: 'ldr',
  knownIds: [],
  idRegexp: [],
  metaList: {},
  stream: {
    dataTypes: {},
    recordParser: createRecordParser({ validHeaderLength: 10, dataTypes: {} }),
    stores: {},
    refreshPeriodMs: 500,
  },
})

function createLive(commands = ondrel2Family) {
  const InstrumentClass = liveOrvex(describeFamily(commands))
  return new InstrumentClass(device, 'Generic')
}

function createVirtual() {
  const InstrumentClass = virtualOrvex(describeFamily(ondrel2Family))
  const creationTime = '2026-01-02T00:00:00Z'
  const saved = { version: 1, checksum: 0, creationTime, id: 'Generic', serialNumber: 1 } as const
  return new InstrumentClass({ ...saved, family: 'ORVEX', type: 'ondrel2' })
}

beforeEach(async () => {
  setActivePinia(createPinia())
  const link = await connectPeer({ answer: () => undefined })
  close = link.close
  await device.setConnection(link.connection)
})
// The device lets go of its link before the peer's end is closed; the stubbed
// `requestAnimationFrame` is restored for the next test.
afterEach(async () => {
  await device.disconnect()
  await close()
  vi.unstubAllGlobals()
})

test('the store tells who the instrument is', async () => {
  const store = useInstrumentStore()
  const live = createLive()
  // An empty interface revision must read 'Not supported', while the analog and sensor keys,
  // absent here, must read 'unknown'.
  live.hardware = { boardAnalog2Revision: '', boardDigitalRevision: 'D-4' }
  live.config.value = { id: { instrumentName: 'My profiler' } }
  store.setInstrument(live)
  await nextTick()
  expect(store).toMatchObject({
    id: 'My profiler',
    headId: '',
    type: 'ondrel2',
    isVirtual: false,
    connectedTo: 'instrument',
    onNetworkConnection: true,
    onUartConnection: false,
    eState: 'UNKNOWN',
    fwVersion: { dsp: -1, dspMinor: -1, fpga: -1, bootLoader: -1 },
    hwVersion: { boardInterface: 'Not supported', boardAnalog: 'unknown', boardDigital: 'D-4', boardSensor: 'unknown' },
  })
  expect(live.logger).toBeDefined()

  const virtual = createVirtual()
  store.setInstrument(virtual)
  await nextTick()
  expect(store).toMatchObject({ isVirtual: true, connectedTo: 'virtual', eState: 'VIRTUAL', fwVersion: { dsp: -1 } })
  // The virtual instrument has the wanted type, but `false` asks for a live one; without the
  // second argument either kind matches.
  expect(store.getSpecificInstrument('ondrel2', false).value).toBeUndefined()
  expect(store.getSpecificInstrument('ondrel2').value).toBe(virtual)
})

test('an instrument that is let go follows no more commands; one that is refreshed still does', async () => {
  // Keeps the callback instead of running it, so the test decides when the next frame comes.
  let drawFrame = () => {}
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => void (drawFrame = callback))
  const store = useInstrumentStore()
  const live = createLive()
  const dispose = vi.spyOn(live, 'dispose')
  const seen: unknown[] = []
  // A synchronous watcher sees each step of a refresh; the default one would merge the steps that
  // fall in one tick.
  watch(
    () => store.instrument,
    instrument => seen.push(instrument),
    { flush: 'sync' },
  )
  store.setInstrument(live)
  store.refreshInstrument()
  drawFrame()
  // The forced trigger adds no entry, because this getter still returns the same instrument: first
  // the set, then the gap, then the return.
  expect(seen).toEqual([live, undefined, live])
  expect(dispose).not.toHaveBeenCalled()

  // The instrument is let go between the refresh and its frame. The late callback must not bring
  // it back, nor may it be disposed twice.
  store.refreshInstrument()
  store.setInstrument(undefined)
  drawFrame()
  expect(store.instrument).toBeUndefined()
  expect(dispose).toHaveBeenCalledTimes(1)
})

test('streams start and stop only where they can', async () => {
  const store = useInstrumentStore()
  await expect(store.startTestDataStream()).rejects.toThrow('The instrument is not connected')
  await expect(store.stop()).rejects.toThrow('Instrument is null')
  store.setInstrument(createVirtual())
  await expect(store.start()).rejects.toThrow('The instrument is virtual')
  await expect(store.stop()).rejects.toThrow('Instrument is virtual')
  // The device is linked, so the check that fails is the one of the family.
  store.setInstrument(createLive(dvlFamily))
  await expect(store.startTestDataStream()).rejects.toThrow('This instrument family is not yet supported: dvl')
  const live = createLive()
  store.setInstrument(live)
  await expect(store.stop()).rejects.toThrow('The instrument is not streaming')
  // Set by hand, to reach the check in `start` without running a stream.
  live.isStreaming.value = true
  await expect(store.start()).rejects.toThrow('The instrument is already streaming')
})

test('a disconnect closes the link and lets the instrument go', async () => {
  const store = useInstrumentStore()
  store.setInstrument(createLive())
  await store.disconnect()
  expect(device.isConnected).toBe(false)
  expect(store.instrument).toBeUndefined()
})
