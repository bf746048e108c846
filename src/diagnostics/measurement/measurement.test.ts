// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { createDevice } from '@/engine/link/device'
import { connectPeer } from '@/engine/link/test-channel'
import { collectNotifications } from '@/instruments/logging/test-notifications'
import { findOrvexInstrumentClass } from '@/instruments/objects/class-lookup'
import { Ondrel2Instrument } from '@/instruments/objects/families/ondrel2'
import { splitInstrumentId } from '@/instruments/objects/identity-text'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import * as recordingFile from '@/live/recording/recording-file'
import { createOrvexInstrument } from '../../../simulator/instrument/orvex'
import { findModel, models } from '../../../simulator/models'
import { error } from '../../../simulator/peer/replies'
import { recordDiagnostics } from '../recording/record-diagnostics'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import { diagnosticsTabIds } from '../tabs/tabs'
import { measurements } from './measurements'
import { startMeasurement } from './start-measurement'
import { stopDiagnostics, stopMeasurement } from './stop-measurement'

const { spectrum, probeCheck } = measurements
const texts = { start: 'No start', script: 'No script', stop: 'No stop' }
const started = ['SETPLAN,FN=""', 'START']
const nameBack = 'SETPLAN,FN="DEP01"'
const profilerStop = ['stop', 'SETDEFAULT,CONFIG', 'SAVE,CONFIG', nameBack]

/** A connected instrument before the start view. */
async function connect(family: string, name?: string) {
  const model = findModel(family, name)
  const simulated = createOrvexInstrument({ ...model, changes: [...model.changes, 'PLAN FN="DEP01"'] })
  const refused = new Set<string>()
  const received: string[] = []
  const link = await connectPeer({
    answer(command, _, isNmea) {
      received.push(command)
      if (!refused.has(command)) return simulated.answer(command, isNmea)
      simulated.keepError?.(`Refused ${command.split(',')[0]}`)
      return error()
    },
  })
  const device = createDevice()
  await device.setConnection(link.connection)
  device.start()
  onTestFinished(async () => void (await device.disconnect().then(link.close)))
  const { modelId } = splitInstrumentId(model.name)
  const { InstrumentClass, generic } = findOrvexInstrumentClass(modelId)
  const instrument = new InstrumentClass(device, generic ? 'Generic' : modelId)
  await instrument.initialize()
  // The real ones take seconds.
  const initialize = vi.spyOn(instrument, 'initialize').mockResolvedValue(true)
  const stopStreaming = vi.spyOn(instrument, 'stopStreaming').mockImplementation(async () => {
    received.push('stop')
    simulated.enter('command')
    instrument.endDataParser()
    instrument.data.stop()
    instrument.isStreaming.value = false
    return true
  })
  useInstrumentStore().setInstrument(instrument)
  const store = useDiagnosticsStore()
  store.updateSpectrumScripts(instrument)

  const takeCommands = () => received.splice(0).filter(command => !/^(GET|READ|ID$)/.test(command))
  takeCommands()
  return { instrument, simulated, store, refused, takeCommands, initialize, stopStreaming }
}

function readFlags() {
  const { isStarting, isStopping, isStreamingDiagnostics } = useInstrumentStore()
  const { isPlayingSpectrum, isPlayingProbeCheck } = useDiagnosticsStore()
  const flags = { isStarting, isStopping, isStreamingDiagnostics, isPlayingSpectrum, isPlayingProbeCheck }
  return Object.entries(flags).flatMap(([name, isSet]) => (isSet ? name : []))
}

beforeEach(() => {
  setActivePinia(createPinia())
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => undefined)
})

test.each(models.filter(({ family }) => family in diagnosticsTabIds).map(({ name, family }) => [name, family]))(
  'a %s takes every line of its scripts',
  async (name, family) => {
    const { instrument, store } = await connect(family, name)
    expect(await instrument.runScript(`${store.startSpectrumScript}\n${store.stopSpectrumScript}`)).toBeUndefined()
  },
)

test('a spectrum runs its scripts, empties the plan name meanwhile, and ignores second clicks', async () => {
  const { instrument, store, takeCommands, initialize } = await connect('horizontalProfiler2D')
  await Promise.all([1, 2].map(() => startMeasurement(instrument, spectrum, texts)))
  expect(takeCommands()).toEqual([
    'SETDEFAULT,ALL',
    'SETSPECTRUM,EN=1,BW="NARROW",NFFT=512,DEC=0,NB=2,CH=12',
    'SETAVG,PL=-100,DF=3,AI=1,NPING=1,NC=20',
    'SETPLAN,SO=1,MIAVG=1',
    'SAVE,ALL',
    ...started,
  ])
  expect(readFlags()).toEqual(['isStreamingDiagnostics', 'isPlayingSpectrum'])

  await Promise.all([1, 2].map(() => stopMeasurement(instrument, 'No stop')))
  expect(takeCommands()).toEqual(profilerStop)
  expect([readFlags(), store.dataStreamStatus, initialize.mock.calls.length]).toEqual([[], 'stop', 1])
})

test('the guard of another page ends a probe check with its own script', async () => {
  const { instrument, store, takeCommands } = await connect('pellix2')
  store.updateProbeCheckScripts(instrument)
  await startMeasurement(instrument, probeCheck, texts)
  expect(takeCommands()).toEqual(['SETPLAN,SO=1', expect.stringContaining('PROBE=1,SPECTRUM=0'), ...started])
  await stopDiagnostics()
  expect(takeCommands()).toEqual(['stop', 'LOADDEFAULT,CONFIG', 'SETBURST,VEL=1,PROBE=0', 'SAVE,CONFIG', nameBack])
  expect([store.isPlayingProbeCheck, store.dataStreamStatus]).toEqual([false, 'stop'])
})

test('an instrument that was set up by hand keeps its settings, also after a redraw', async () => {
  const { instrument, store, takeCommands } = await connect('ondrel2')
  store.spectrumPageState.runScripts = false
  await startMeasurement(instrument, spectrum, texts)
  store.resetSpectrumPageState()
  await stopMeasurement(instrument, 'No stop')
  expect(takeCommands()).toEqual([...started, 'stop', nameBack])
})

test('a refused line is told, and ends its script but neither the start nor the stop', async () => {
  const { instrument, store, refused, takeCommands } = await connect('ondrel2')
  const told = collectNotifications()
  const lines = store.startSpectrumScript.split('\n')
  refused.add(lines[2]).add('SETDEFAULT,CONFIG')
  await startMeasurement(instrument, spectrum, texts)
  expect(takeCommands()).toEqual([...lines.slice(0, 3), ...started])
  expect(await stopMeasurement(instrument, 'No stop')).toBe(false)
  expect([takeCommands(), readFlags()]).toEqual([['stop', 'SETDEFAULT,CONFIG', nameBack], []])
  await vi.waitFor(() => expect(told).toEqual(['No script: Refused SETAVG', 'No stop: Refused SETDEFAULT']))
})

test('a stop that the instrument does not hear can be tried again', async () => {
  const { instrument, store, takeCommands, stopStreaming } = await connect('ondrel2')
  await startMeasurement(instrument, spectrum, texts)
  takeCommands()
  stopStreaming.mockRejectedValueOnce(new Error('No reply'))
  await stopMeasurement(instrument, 'No stop')
  expect([readFlags(), store.isLookingForData]).toEqual([['isStreamingDiagnostics', 'isPlayingSpectrum'], false])
  await stopMeasurement(instrument, 'No stop')
  expect([takeCommands(), readFlags()]).toEqual([profilerStop, []])
})

test('a failed start is told and undone, even when the error query and the stop fail too', async () => {
  const { instrument, refused, takeCommands, stopStreaming } = await connect('ondrel2')
  const told = collectNotifications()
  refused.add('START').add('GETERROR')
  stopStreaming.mockRejectedValueOnce(new Error('No break'))
  await startMeasurement(instrument, spectrum, texts)
  expect(takeCommands().slice(-5)).toEqual([...started, ...profilerStop.slice(1)])
  const leftWith = expect.stringContaining('may be left measuring')
  await vi.waitFor(() => expect(told).toEqual([expect.stringMatching(/^No start: ./), 'No stop: No break', leftWith]))
  expect(readFlags()).toEqual([])
})

test('a name that could not be given back is told, and given back by the next stop', async () => {
  const { instrument, refused, takeCommands, initialize } = await connect('ondrel2')
  const told = collectNotifications()
  await startMeasurement(instrument, spectrum, texts)
  // A later refusal is not the reason.
  refused.add(nameBack).add('GETUSER')
  initialize.mockRestore()
  await stopMeasurement(instrument, 'No stop')
  await vi.waitFor(() => expect(told).toEqual([expect.stringMatching(/^No stop: Refused SETPLAN/)]))
  expect(readFlags()).toEqual([])

  refused.clear()
  await startMeasurement(instrument, spectrum, texts)
  takeCommands()
  await stopMeasurement(instrument, 'No stop')
  expect(takeCommands().slice(0, profilerStop.length)).toEqual(profilerStop)
})

test.each(['known', 'found out'])('a start does not end a deployment that is %s', async how => {
  const { instrument, simulated, takeCommands } = await connect('ondrel2')
  const told = collectNotifications()
  simulated.enter('confirmation')
  if (how === 'known') await instrument.inquireState()
  takeCommands()
  await startMeasurement(instrument, spectrum, texts)
  await vi.waitFor(() => expect(told).toEqual([expect.stringMatching(/^No start: ./)]))
  expect([takeCommands(), readFlags()]).toEqual([[], []])
  expect(simulated.state).toBe('confirmation')
})

test('after a failed start the settings are known as the scripts have left them', async () => {
  const { instrument, refused, initialize } = await connect('ondrel2')
  initialize.mockRestore()
  refused.add('START')
  await startMeasurement(instrument, spectrum, texts)
  expect(instrument.config.value.plan).toMatchObject({ profileInterval: 600, filename: 'DEP01' })
  expect(instrument.config.value.spectrumSettings).toMatchObject({ enable: false })
})

test.each([
  ['stopStreaming', 'rejected', []],
  ['initialize', 'fulfilled', profilerStop],
] as const)(
  'when %s fails, the stop is %s, and the old plan no longer counts as known',
  async (step, status, commands) => {
    const { instrument, takeCommands, ...steps } = await connect('ondrel2')
    await startMeasurement(instrument, spectrum, texts)
    takeCommands()
    steps[step].mockRejectedValueOnce(new Error('No reply'))
    const [stop] = await Promise.allSettled([stopDiagnostics()])
    expect(stop.status).toBe(status)
    expect(takeCommands()).toEqual(commands)
    expect([instrument.config.value.plan, useInstrumentStore().settingsRevision]).toEqual([undefined, 1])
  },
)

test('the rest of a stop does not go to an instrument that has taken over the device', async () => {
  const { instrument, takeCommands } = await connect('ondrel2')
  await startMeasurement(instrument, spectrum, texts)
  takeCommands()
  const stopped = stopMeasurement(instrument, 'No stop')
  useInstrumentStore().setInstrument(new Ondrel2Instrument(instrument.device, instrument.id))
  await stopped
  expect(takeCommands()).toEqual(['stop'])
})

test('no recording begins when the measurement was stopped while its file was chosen', async () => {
  const { instrument } = await connect('ondrel2')
  await startMeasurement(instrument, spectrum, texts)
  const createWritable = vi.fn(async () => ({ write: async () => {}, close: async () => {} }))
  vi.spyOn(recordingFile, 'chooseRecordingFile').mockImplementation(async () => {
    await stopMeasurement(instrument, 'No stop')
    return { name: 'noise.odl', createWritable }
  })
  await expect(recordDiagnostics(instrument)).rejects.toThrow('The measurement has ended')
  expect(createWritable).not.toHaveBeenCalled()
})

test('a recording that fails to end is told, and the stop goes on', async () => {
  const { instrument, takeCommands } = await connect('ondrel2')
  const told = collectNotifications()
  await startMeasurement(instrument, spectrum, texts)
  takeCommands()
  instrument.device.setRecorder({ write: async () => {}, close: () => Promise.reject(new Error('Disk full')) }, false)
  await stopMeasurement(instrument, 'No stop')
  expect(takeCommands()).toEqual(profilerStop)
  await vi.waitFor(() => expect(told).toEqual([expect.stringContaining('Disk full')]))
})

test('a lost instrument leaves no flag', async () => {
  const { instrument, store, takeCommands } = await connect('ondrel2')
  await startMeasurement(instrument, spectrum, texts)
  takeCommands()
  useInstrumentStore().setInstrument(undefined)
  await nextTick()
  expect([readFlags(), store.dataStreamStatus]).toEqual([[], 'stop'])
  await stopDiagnostics()
  expect(takeCommands()).toEqual([])
})
