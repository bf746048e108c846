// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { watch } from 'vue'
import { chooseFileToSave } from '@/engine/files/save-file'
import { payDebts } from '@/instruments/running-work/pay-debts'
import type { Magnetometer } from '../../../../simulator/instrument/magnetometer'
import { error } from '../../../../simulator/peer/replies'
import { connectBench, passUntil, settle } from '../../test-bench'
import type { Offset } from '../fit/points'
import { notRestored } from '../hard-iron'
import { usePressureOffset } from '../pressure/use-pressure-offset'
import { simulateTurn } from '../test-turn'
import { openCompassProcedure, Step, stopCompassCalibration } from './compass-procedure'

vi.mock('@/engine/files/save-file')

const zeroing = 'SETUSER,HX=0,HY=0,HZ=35'
const restoring = 'SETUSER,HX=7,HY=-3,HZ=35'
const calibrating = 'SETUSER,HX=-120,HY=80,HZ=35'

/** An open tab. The bench's line carries no stream: `turn` hands the lines to whoever reads it. */
async function openTab(refused?: string) {
  const bench = await connectBench('serial', 'ondrel2')
  const instrument = bench.getInstrument()
  await settle(
    instrument.configure({ user: { pressureOffset: 10, hardIronX: 7, hardIronY: -3, hardIronZ: 35 } }, false),
  )
  await settle(instrument.saveUserCalibration())
  bench.host.received.length = 0
  const startDataParser = vi.spyOn(instrument.device, 'startDataParser').mockReturnValue(new Promise(() => {}))
  const hear = (item: { data: unknown } | { error: Error }) => startDataParser.mock.lastCall![1](item)
  function refuse(keyword?: string) {
    bench.host.conduct = command => (command.split(',')[0] === keyword ? { refusal: error() } : undefined)
  }
  refuse(refused)
  const procedure = openCompassProcedure(instrument)
  await passUntil(() => bench.told.length > 0)
  return {
    ...bench,
    procedure,
    state: procedure.state,
    breakStream: () => hear({ error: new Error('TIMEOUT') }),
    turn(orders?: Partial<Magnetometer>, seconds = 30, inForce?: Offset) {
      for (const sample of simulateTurn(seconds, orders, inForce)) {
        hear({ data: Object.fromEntries(Object.entries(sample).map(([name, value]) => [name.toUpperCase(), value])) })
      }
    },
    refuse,
  }
}
type Tab = Awaited<ReturnType<typeof openTab>>

it('saves the new offsets once, and stays in its step until they are saved', async () => {
  const { procedure, state, turn, refuse, listChanges, told } = await openTab()
  await settle(Promise.all([procedure.start(), procedure.start()]))
  turn()
  await settle(procedure.stop())
  refuse('SAVE')
  await settle(procedure.update())
  expect([state.step, told.at(-1)]).toEqual([Step.Update, 'Failed to set compass offset'])

  refuse()
  await settle(Promise.all([procedure.update(), procedure.update(), procedure.cancel()]))
  expect([state.step, told.at(-1)]).toEqual([Step.Done, 'Compass offset set to [-120.0000, 80.0000, 35.0000]'])
  procedure.close()
  await vi.advanceTimersByTimeAsync(5000)
  expect(listChanges()).toEqual([zeroing, restoring, calibrating, 'SAVE,USER', restoring, calibrating, 'SAVE,USER'])
})

it.each<[string, (tab: Tab) => unknown]>([
  ['Cancel', ({ procedure }) => procedure.cancel()],
  ['Cancel in the middle of Stop', ({ procedure }) => Promise.all([procedure.stop(), procedure.cancel()])],
  ['Stop without an Update', ({ procedure }) => procedure.stop()],
  ['a stream that breaks', ({ breakStream }) => breakStream()],
  ['a stream that breaks on another page', ({ procedure, breakStream }) => (procedure.close(), breakStream())],
  ['stopping on another page', ({ procedure }) => (procedure.close(), stopCompassCalibration())],
])('leaves the offsets as they were, and the samples in their file, after %s', async (_, giveUp) => {
  const tab = await openTab()
  const write = vi.fn()
  const writer = { write, close: vi.fn(), abort: vi.fn() }
  vi.mocked(chooseFileToSave).mockResolvedValue({ createWritable: async () => writer } as never)
  await tab.procedure.setSaveDataToFile(true)
  await settle(tab.procedure.start())
  tab.turn({}, 1)
  await settle(Promise.resolve(giveUp(tab)))
  await vi.advanceTimersByTimeAsync(10_000)
  expect([tab.listChanges(), tab.instruments.isStreamingCalibration]).toEqual([[zeroing, restoring], false])
  expect(tab.simulated.settings.get('USER')?.get('HX')?.value).toBe('7')
  expect(write.mock.calls).toEqual([[expect.stringMatching(/^\[\{"calHx":\d+,"calHy"/)]])
})

it('keeps other pages out from the click on Start until the offsets are back', async () => {
  const { procedure, instruments, listChanges } = await openTab()
  const changesAtFlag: unknown[] = []
  watch(
    () => instruments.isStreamingCalibration,
    () => changesAtFlag.push(listChanges()),
    { flush: 'sync' },
  )
  void procedure.start()
  procedure.close()
  expect(await settle(stopCompassCalibration().then(listChanges))).toEqual([zeroing, restoring])
  expect(changesAtFlag).toEqual([[], [zeroing, restoring]])
})

it('keeps them out when the offsets are refused, until their card has written them', async () => {
  const { procedure, instruments, refuse, told, listChanges } = await openTab()
  await settle(procedure.start())
  refuse('SETUSER')
  await settle(procedure.cancel())
  procedure.close()
  await vi.advanceTimersByTimeAsync(1000)
  expect([instruments.isStreamingCalibration, told]).toEqual([true, expect.arrayContaining([notRestored])])
  refuse()
  await settle(stopCompassCalibration())
  expect([instruments.isStreamingCalibration, listChanges()]).toEqual([false, [zeroing, restoring, restoring]])
})

it('stops an instrument at the second attempt', async () => {
  const { procedure, state, turn, getInstrument, listChanges } = await openTab()
  await settle(procedure.start())
  turn()
  vi.spyOn(getInstrument(), 'stopStreaming').mockRejectedValueOnce(new Error('TIMEOUT'))
  await settle(procedure.cancel())
  await settle(procedure.stop())
  expect([state.step, listChanges()]).toEqual([Step.Update, [zeroing, restoring]])
})

it('keeps the vertical offset in 2D, also when it could not be read at first', async () => {
  const { procedure, refuse, listChanges } = await openTab('GETUSER')
  await settle(procedure.setFactoryDefaults())
  await settle(procedure.loadFile(new File([JSON.stringify(simulateTurn(30))], 'turn.compass')))
  await settle(procedure.update())
  refuse()
  await settle(procedure.update())
  expect(listChanges()).toEqual([calibrating, 'SAVE,USER'])
})

it.each([
  ['still zero', false, [restoring]],
  ['back after a restart', true, []],
])('sees to offsets that are %s when a lost link is back, before anything is saved', async (_, restarts, first) => {
  const { procedure, host, simulated, connect, getInstrument, listChanges, told } = await openTab()
  await settle(procedure.start())
  host.pull()
  await passUntil(() => told.some(message => message.includes('still has the settings for it')))
  if (restarts) simulated.restart()
  else simulated.enter('command')
  await connect()
  await settle(payDebts(getInstrument()))
  await settle(usePressureOffset(getInstrument).setOffset())
  expect(listChanges()).toEqual([zeroing, ...first, 'SETUSER,POFF=10', 'SAVE,USER'])
})

it.each([
  ['GETUSER', 'refused', { refusal: error() }, []],
  ['SETUSER', 'refused', { refusal: error() }, [zeroing, restoring]],
  ['COMPASSCONT', 'refused', { refusal: error() }, [zeroing, restoring]],
  // It measures, and its late answer must not pass for that to the old offsets.
  ['COMPASSCONT', 'answered late', { delayMs: 5000 }, [zeroing, restoring]],
])('collects nothing for a calibration when %s is %s', async (keyword, _, conduct, changes) => {
  const { procedure, state, host, simulated, told, listChanges } = await openTab()
  host.conduct = command => (command.split(',')[0] === keyword ? conduct : undefined)
  await settle(procedure.start())
  expect([state.step, simulated.state, listChanges()]).toEqual([Step.Collect, 'command', changes])
  expect(simulated.settings.get('USER')?.get('HX')?.value).toBe('7')
  expect(told).toContain('Failed to start compass calibration.')
})

it.each([false, true])('leaves an instrument alone that turns out to be deployed (verification: %s)', async verify => {
  const { procedure, state, host, simulated } = await openTab()
  simulated.enter('measuring')
  // Asleep between its measurements, it hears nothing but a break.
  host.conduct = command => (/^(GETUSER|COMPASSCONT)/.test(command) ? { silent: true } : undefined)
  state.verify = verify
  await settle(procedure.start())
  expect(simulated.state).toBe('measuring')
})

it('offers no update after a poor turn, and changes nothing in a verification', async () => {
  const { procedure, state, turn, listChanges, told } = await openTab()
  await settle(procedure.start())
  turn({ roundness: 0.88 })
  await settle(Promise.all([procedure.stop(), procedure.update()]))
  expect([state.step, told.at(-1)]).toEqual([Step.Collect, 'Compass calibration failed'])

  await settle(procedure.cancel())
  state.verify = true
  await settle(procedure.start())
  await settle(procedure.stop())
  expect([state.step, procedure.turn.readings.verdict, told.at(-1)]).toEqual([Step.Done, 'negative', 'Empty data set'])
  expect(listChanges()).toEqual([zeroing, restoring])
})

it.each([
  ['80 degrees', 5.5, false, true],
  ['90 degrees', 6.25, false, true],
  ['a level turn in 3D', 30, true, true],
  ['a whole turn', 30, false, false],
])('knows whether the turn was incomplete after %s', async (_, seconds, mode3D, isIncomplete) => {
  const { procedure, state, turn } = await openTab()
  state.mode3D = mode3D
  await settle(procedure.start())
  turn({}, seconds)
  await settle(procedure.stop())
  expect(procedure.turn.readings).toMatchObject({ isJudged: true, isIncomplete })
})

it.each([
  [false, false],
  [true, false],
  [false, true],
])("finds whole offsets in a verification's file (tilt compensation: %s, 3D: %s)", async (tiltCompensation, mode3D) => {
  const { procedure, state, turn } = await openTab()
  const write = vi.fn<(text: string) => void>()
  const writer = { write, close: vi.fn(), abort: vi.fn() }
  vi.mocked(chooseFileToSave).mockResolvedValue({ createWritable: async () => writer } as never)
  await procedure.setSaveDataToFile(true)
  Object.assign(state, { verify: true, tiltCompensation, mode3D })
  await settle(procedure.start())
  turn({ path: mode3D ? 'tumbling' : 'level', sway: tiltCompensation ? 2 : 0 }, mode3D ? 60 : 30, [7, -3, 35])
  await settle(procedure.stop())
  await settle(procedure.restart())
  await settle(procedure.loadFile(new File([write.mock.lastCall![0]], 'turn.compass')))
  expect(procedure.turn.readings).toMatchObject({
    calculatedOffset: [-120, 80, mode3D ? -35 : 35],
    verdict: 'positive',
  })
})

it.each([false, true])('finds the same offsets with tilt compensation (looking down: %s)', async isLookingDown => {
  const { procedure, state, turn, listChanges } = await openTab()
  state.tiltCompensation = true
  await settle(procedure.start())
  turn({ sway: 2, isLookingDown })
  await settle(Promise.all([procedure.stop(), procedure.update()]))
  expect(listChanges().slice(-2)).toEqual([calibrating, 'SAVE,USER'])
})

it('takes 10,000 samples and no more', async () => {
  const { procedure, turn } = await openTab()
  await settle(procedure.start())
  turn({ path: 'tumbling' }, 700)
  expect([procedure.turn.getRawSamples().length, procedure.turn.readings.sampleCount]).toEqual([10_000, 10_000])
})

it.each([
  [false, ['SETUSER,HX=0,HY=0,HZ=35', 'SAVE,USER'], 35],
  [true, [], 0],
])('sets factory defaults (3D: %s), and knows the settings after them', async (mode3D, further, hardIronZ) => {
  const { procedure, state, listChanges, getInstrument } = await openTab()
  state.mode3D = mode3D
  await settle(procedure.setFactoryDefaults())
  expect(listChanges()).toEqual(['SETDEFAULT,USER', 'SAVE,USER', ...further])
  expect(getInstrument().config.value.user).toMatchObject({ pressureOffset: 9.5, hardIronX: 0, hardIronZ })
})
