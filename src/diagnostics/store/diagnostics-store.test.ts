// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import persistedState from 'pinia-plugin-persistedstate'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, shallowRef } from 'vue'
import type { Instrument } from '@/instruments/objects/class-lookup'
import { useDiagnosticsStore } from './diagnostics-store'

/**
 * The mocked store reads this at each call, so a test can change the link after the diagnostics
 * store was made. Replacing the object is what a shallow ref notices.
 */
const connection = shallowRef<object>()
vi.mock('@/instruments/stores/connection-store', () => ({
  useConnectionStore: () => ({ getConnection: () => connection.value }),
}))

const useSerialLink = (baudRate: number) => (connection.value = { type: 'UART', connectOptions: { baudRate } })
/**
 * By default a real instrument with a 600 head, whose id equals its type.
 */
const instrumentOf = (type: string, id = type, headFrequency = 600, isVirtual = false) =>
  ({ type, id, isVirtual, config: { value: { boardConfig: { headFrequency } } } }) as unknown as Instrument

// Storage is emptied before the store is made, since the store restores its page states from
// there.
beforeEach(() => {
  localStorage.clear()
  connection.value = { type: 'NETWORK' }
  const pinia = createPinia().use(persistedState)
  // Pinia holds plugins back until it is installed in an app. Without this one, nothing would be
  // persisted or restored.
  createApp({}).use(pinia)
  setActivePinia(pinia)
})

test.each([
  ['Ondrel Current Meter', 1],
  ['Ondrel Profiler 1 MHz', 20],
  ['Ondrel Z-Cell', 20],
])('an %s measures %i cells', (id, cells) => {
  const store = useDiagnosticsStore()
  store.updateSpectrumScripts(instrumentOf('ondrel2', id))
  // Compares whole lines, so NC=2 would not pass for NC=20.
  expect(store.startSpectrumScript.split('\n')).toContain(`SETAVG,PL=-100,DF=3,AI=1,NPING=1,NC=${cells}`)
})

test('each Welm2 model first gets the defaults of its link, and then keeps what the user chose', () => {
  const store = useDiagnosticsStore()
  const build = (id: string) => {
    store.updateSpectrumScripts(instrumentOf('welm2', id))
    return /SETSPECTRUM,EN=1,(.*),DEC/.exec(store.startSpectrumScript)?.[1]
  }
  // The link is a network here, without a baud rate, hence 2048.
  expect(build('A')).toBe('BW="BROAD",NFFT=2048')
  store.spectrumPageState.bandWidth = 'ULTRA'
  // The id is the same as before, so the user's choice stays.
  expect(build('A')).toBe('BW="ULTRA",NFFT=2048')
  useSerialLink(115_200)
  // A new id sets the bandwidth back, and on a serial line the number of bins becomes 512.
  expect(build('B')).toBe('BW="BROAD",NFFT=512')
})

// The first and last cases are virtual and on a slow line as well, and the message shows that
// being virtual is what gets reported.
test.each([
  [
    'updateSpectrumScripts',
    instrumentOf('welm2', 'A', 600, true),
    9600,
    'Virtual instrument does not support spectrum.',
  ],
  ['updateSpectrumScripts', instrumentOf('welm2'), 57_600, 'Baud rate too low to run spectrum analyzer.'],
  ['updateSpectrumScripts', instrumentOf('welm2', 'A', 500), 115_200, 'Spectrum script for welm2 not provided.'],
  ['updateSpectrumScripts', instrumentOf('dvl'), 115_200, 'Spectrum script for dvl not provided.'],
  ['updateProbeCheckScripts', instrumentOf('welm2'), 115_200, 'Spectrum script for welm2 not provided.'],
  ['updateProbeCheckScripts', instrumentOf('pellix2', 'A', 0, true), 9600, 'does not support ProbeCheck.'],
] as const)('%s refuses case %#', (update, instrument, baudRate, message) => {
  useSerialLink(baudRate)
  expect(() => useDiagnosticsStore()[update](instrument)).toThrow(message)
})

// Both models have the id 'Generic', so only the type tells them apart. The refused build for
// ondrel2 keeps its scripts, the one for pellix2 leaves both empty.
test('on a slow line the scripts stay for the same model, but never for another', () => {
  const store = useDiagnosticsStore()
  store.updateSpectrumScripts(instrumentOf('ondrel2', 'Generic'))
  useSerialLink(57_600)
  expect(store.isBandwidthOK).toBe(false)
  expect(() => store.updateSpectrumScripts(instrumentOf('ondrel2', 'Generic'))).toThrow()
  expect(store.startSpectrumScript).toContain('SAVE,ALL')
  expect(() => store.updateSpectrumScripts(instrumentOf('pellix2', 'Generic'))).toThrow()
  expect([store.startSpectrumScript, store.stopSpectrumScript]).toEqual(['', ''])
})

// Exactly -0.2 is taken for the old default and replaced. The near value -0.19 counts as the
// user's own.
test.each([
  [-0.2, -0.02],
  [-0.19, -0.19],
])('a stored range from %d comes back from %d, with defaults for what was not stored', (stored, minRange) => {
  // Has to be stored before the store is first used, which is when it restores its state.
  localStorage.setItem('diagnosticsStore', JSON.stringify({ probeCheckPageState: { minRange: stored } }))
  expect(useDiagnosticsStore().probeCheckPageState).toMatchObject({ minRange, maxRange: 0.28 })
})
