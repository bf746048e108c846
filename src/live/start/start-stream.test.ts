// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createDevice } from '@/engine/link/device'
import { connectPeer } from '@/engine/link/test-channel'
import { collectNotifications } from '@/instruments/logging/test-notifications'
import { Ondrel2Instrument } from '@/instruments/objects/families/ondrel2'
import { Pellix2Instrument } from '@/instruments/objects/families/pellix2'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { usePlanningStore } from '@/planning/store/planning-store'
import { createOrvexInstrument } from '../../../simulator/instrument/orvex'
import { findModel } from '../../../simulator/models'
import { error, unwrapNmea } from '../../../simulator/peer/replies'
import { useTestInstrumentStore } from '../store/test-instrument-store'
import { isValidLiveDataConfig } from './live-config'
import { createRecordingChoices, recordingOptionsValid, type RecordingChoices } from './recording-choices'
import { startCurrentConfiguration, startFunctionTest } from './start-stream'
import { leaveLiveDataPage, stopDataStream, stopLiveData } from './stop-stream'

// The link's pause after each reply adds up when the whole instrument is read.
vi.mock('@/base/timing', async original => ({ ...(await original()), sleep: async () => undefined }))

const planned = 'PLAN FN="DEP01" MIAVG=600\nAVG AI=60 NPING=10\nSPECTRUM EN=1'
const testSetUp = ['SETDEFAULT,CONFIG', 'SETPLAN,FN=""', 'SETAVG,AI=1,NPING=1', 'SETPLAN,MIAVG=1']
const restoring = ['SETPLAN,MIAVG=600', 'SETAVG,AI=60,NPING=10', 'SETPLAN,SO=0', 'SETSPECTRUM,EN=1']

/** A connected instrument before the start card. */
async function connect(family: 'ondrel2' | 'pellix2', settings = planned, serialNumber = 1) {
  const model = findModel(family)
  const simulated = createOrvexInstrument({ ...model, serialNumber, changes: [...model.changes, settings] })
  const refused = new Set<string>()
  const link = await connectPeer({
    answer: (command, _, isNmea) => (refused.has(command) ? error() : simulated.answer(command, isNmea)),
  })
  const device = createDevice()
  await device.setConnection(link.connection)
  device.start()
  onTestFinished(async () => void (await device.disconnect().then(link.close)))
  const instrument = new (family === 'ondrel2' ? Ondrel2Instrument : Pellix2Instrument)(device, 'Generic')
  await instrument.initialize()
  // The real one waits for seconds.
  vi.spyOn(instrument, 'stopStreaming').mockImplementation(async () => {
    instrument.endDataParser()
    instrument.data.stop()
    instrument.isStreaming.value = false
    return true
  })
  useInstrumentStore().setInstrument(instrument)

  let taken = link.peer.received.length
  return {
    instrument,
    refused,
    request: { instrument, recording: createRecordingChoices(), t: (key: string) => key },
    takeCommands: () =>
      link.peer.received
        .slice(taken, (taken = link.peer.received.length))
        .map(command => unwrapNmea(command) ?? command)
        .filter(command => /^(SET(?!INST)|SAVE|START)/.test(command)),
  }
}

beforeEach(() => {
  setActivePinia(createPinia())
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => undefined)
})

test.each([
  [
    'ondrel2',
    [...testSetUp, 'SETPLAN,SO=1', 'SETSPECTRUM,EN=0', 'START'],
    [...restoring, 'SETPLAN,FN="DEP01"', 'SAVE,CONFIG'],
  ],
  ['pellix2', ['SETPLAN,FN=""', 'SETPLAN,SO=1', 'START'], ['SETPLAN,FN="DEP01"']],
] as const)('the function test of a %s and its undoing', async (family, starting, stopping) => {
  const { instrument, request, takeCommands } = await connect(family)
  await startFunctionTest(request)
  expect(takeCommands()).toEqual(starting)
  expect(useInstrumentStore().isStreamingTestData).toBe(true)
  await leaveLiveDataPage()
  expect(takeCommands()).toEqual([])
  await Promise.all([stopLiveData(instrument, 'Failed'), stopLiveData(instrument, 'Failed')])
  await leaveLiveDataPage()
  expect(takeCommands()).toEqual(stopping)
  expect(useTestInstrumentStore().isInstrumentConfigAltered).toBe(false)
})

test('the guard card undoes a function test too, and the whole plan is back and known afterwards', async () => {
  const { instrument, request, takeCommands } = await connect('ondrel2')
  await instrument.configure({ avg: { numCells: 7 } }, false)
  await startFunctionTest(request)
  takeCommands()
  await stopDataStream()
  expect(takeCommands()).toEqual([...restoring, 'SETAVG,NC=7', 'SETPLAN,FN="DEP01"', 'SAVE,CONFIG'])
  expect(instrument.config.value).toMatchObject({ plan: { filename: 'DEP01' }, avg: { numCells: 7 } })
})

test('a file name that can not be cleared ends the test, and all is given back', async () => {
  const { instrument, request, refused, takeCommands } = await connect('ondrel2')
  const told = collectNotifications()
  await instrument.configure({ avg: { numCells: 7 } }, false)
  takeCommands()
  refused.add('SETPLAN,FN=""')
  await startFunctionTest(request)
  await leaveLiveDataPage()
  const plan = ['SETAVG,NC=7', 'SETPLAN,FN="DEP01"', 'SAVE,CONFIG']
  expect(takeCommands()).toEqual([...testSetUp.slice(0, 2), ...restoring, ...plan])
  expect(instrument.config.value).toMatchObject({ avg: { numCells: 7 } })
  expect(told).toEqual([expect.stringMatching(/^Could not clear data filename: ./)])
})

test('a refused save is told', async () => {
  const { instrument, request, refused } = await connect('ondrel2')
  const told = collectNotifications()
  await startFunctionTest(request)
  refused.add('SAVE,CONFIG')
  await stopLiveData(instrument, 'Failed')
  expect(told).toEqual([expect.stringMatching(/^Could not save settings: ./)])
})

test.each(['SETPLAN,FN="DEP01"', 'SETSPECTRUM,EN=1'])(
  'after a refused %s half a plan is not saved, and leaving the page tries again',
  async command => {
    const { instrument, request, refused, takeCommands } = await connect('ondrel2')
    await instrument.configure({ plan: { salinity: 12 } }, false)
    await startFunctionTest(request)
    refused.add(command)
    await stopLiveData(instrument, 'Failed')
    const commands = takeCommands()
    expect(commands).toContain('SETPLAN,SA=12')
    expect(commands).not.toContain('SAVE,CONFIG')
    refused.clear()
    await leaveLiveDataPage()
    expect(takeCommands().at(-1)).toBe('SAVE,CONFIG')
  },
)

test('a refused start closes its recording, is told, and is undone on leaving', async () => {
  const { request, refused, takeCommands } = await connect('ondrel2')
  const told = collectNotifications()
  const close = vi.fn(async () => undefined)
  request.recording.file = { name: 'x.odl', createWritable: async () => ({ write: async () => undefined, close }) }
  refused.add('START')
  await startFunctionTest(request)
  expect(close).toHaveBeenCalledOnce()
  expect(told.at(-1)).toMatch(/^StartData.errorMessage.couldNotStart: ./)
  expect(useInstrumentStore()).toMatchObject({ isStarting: false, isStreamingTestData: false })
  await leaveLiveDataPage()
  expect(takeCommands().at(-1)).toBe('SAVE,CONFIG')
})

test('the light is set as planned', async () => {
  const { instrument, request } = await connect('ondrel2')
  usePlanningStore().deployment.led.value = 'On for 24 hours'
  await startCurrentConfiguration(request)
  expect(instrument.config.value).toMatchObject({ instrument: { led: 'ON24H' } })
})

test('a recording that can not be opened starts no stream', async () => {
  const { request, takeCommands } = await connect('ondrel2')
  const told = collectNotifications()
  request.recording.file = { name: 'x.odl', createWritable: () => Promise.reject(new Error('No permission')) }
  await startCurrentConfiguration(request)
  expect(takeCommands()).not.toContain('START')
  expect(told).toEqual(['Logger.failedToStartRecording'])
})

test.each([
  ['another instrument gets nothing', 2, []],
  ['the same one gets its settings back', 1, [...restoring, 'SETPLAN,FN="DEP01"', 'SAVE,CONFIG']],
])('after a cable is pulled in a function test, %s', async (_, serialNumber, commands) => {
  const first = await connect('ondrel2')
  await startFunctionTest(first.request)
  const next = await connect('ondrel2', '', serialNumber)
  await leaveLiveDataPage()
  expect(next.takeCommands()).toEqual(commands)
})

test.each([
  ['is undone at the next visit', false, 'SAVE,CONFIG'],
  ['never overwrites a plan that was saved since', true, undefined],
])('a function test that ended without a stop %s', async (_, isSaved, lastCommand) => {
  const { instrument, request, takeCommands } = await connect('ondrel2')
  await startFunctionTest(request)
  await instrument.stopStreaming()
  useInstrumentStore().isStreamingTestData = false
  if (isSaved) await instrument.saveSettings()
  takeCommands()
  await leaveLiveDataPage()
  expect(takeCommands().at(-1)).toBe(lastCommand)
})

test('a failed stop is told, and other pages stay covered while it measures', async () => {
  const { instrument, request } = await connect('ondrel2')
  const told = collectNotifications()
  await startCurrentConfiguration(request)
  vi.mocked(instrument.stopStreaming).mockRejectedValue(new Error('Timed out'))
  await stopLiveData(instrument, 'Failed')
  expect(told).toEqual(['Failed'])
  expect(useInstrumentStore()).toMatchObject({ isStopping: false, isStreamingTestData: true })
})

test.each([
  ['BURST VEL=0 AHRS=0 ECHO=1', true],
  ['BURST VEL=0 AHRS=0', false],
  ['BURST PROBE=1', false],
  ['BURST SPECTRUM=1', false],
])('a Pellix2 with %s can stream: %s', async (settings, isValid) => {
  expect(isValidLiveDataConfig((await connect('pellix2', settings)).instrument)).toBe(isValid)
})

test.each<[Partial<RecordingChoices>, boolean]>([
  [{ numberOfSamples: 1 }, true],
  [{ numberOfSamples: 0 }, false],
  [{ numberOfSamples: 2.5 }, false],
  [{ numberOfSamples: undefined }, false],
  [{ numberOfSamples: 0, file: undefined }, true],
  [{ limitMode: 'duration', maximumTime: '99:59:59' }, true],
  [{ limitMode: 'duration', maximumTime: '00:00:00' }, false],
  [{ limitMode: 'duration', maximumTime: '1:00:00' }, false],
  [{ limitMode: 'duration', maximumTime: '00:60:00' }, false],
])('the limit %j is valid: %s', (choices, isValid) => {
  const file = { name: 'x', createWritable: vi.fn() }
  expect(recordingOptionsValid({ ...createRecordingChoices(), file, isLimited: true, ...choices })).toBe(isValid)
})
