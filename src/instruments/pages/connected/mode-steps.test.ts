import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chooseModeDialogs, useModeSteps } from './mode-steps'

const done: string[] = []
let failing: string | undefined

/** Notes when it is called, and fails on demand. */
const step = (name: string) => async (argument?: unknown) => {
  done.push([`${Date.now()} ${name}`, ...(argument ? [JSON.stringify(argument)] : [])].join(' '))
  if (failing === name) throw new Error(`No ${name}`)
}
const connectionStore = {
  device: { writeText: step('write') },
  disconnect: step('disconnect'),
  confirmModeDetected: true,
}
const profiler = { type: 'ondrel2', isVirtual: false, break: step('break'), setMode: step('mode') }
const instrumentStore = { instrument: profiler, refreshInstrument: step('refresh') }
const tell = vi.fn()

vi.mock('vue-router', () => ({ useRouter: () => ({ push: step('go') }) }))
vi.mock('@/instruments/stores/connection-store', () => ({ useConnectionStore: () => connectionStore }))
vi.mock('@/instruments/stores/instrument-store', () => ({ useInstrumentStore: () => instrumentStore }))
vi.mock('@/instruments/logging/logger', async load => ({
  LogMap: (await load<typeof import('@/instruments/logging/logger')>()).LogMap,
  logger: { genericError: async (...told: unknown[]) => tell(...told) },
}))

beforeEach(() => vi.useFakeTimers({ now: 0 }))
afterEach(() => {
  vi.useRealTimers()
  tell.mockReset()
  done.length = 0
  failing = undefined
  instrumentStore.instrument = profiler
  connectionStore.confirmModeDetected = true
})

const dialogRef: { value: unknown } = { value: 'open' }
const createSteps = () => useModeSteps({ dialogRef, onDialogOK: () => void step('close')() })

test.each([
  { detected: false, eState: 'Command', dialogs: [] },
  { detected: true, eState: 'Command', dialogs: ['ConfirmModeDialog'] },
  { detected: true, eState: 'Bootloader', dialogs: ['ConfirmModeDialog', 'BootLoaderModeDialog'] },
  { detected: false, eState: 'UNKNOWN', dialogs: ['CommandModeDialog'] },
  { detected: false, eState: 'VIRTUAL', dialogs: [] },
])('$eState with confirmation $detected asks $dialogs', ({ detected, eState, dialogs }) => {
  const facts = { isConnectedDevice: true, confirmModeDetected: detected, eState }
  expect(chooseModeDialogs(facts)).toEqual(dialogs)
  expect(chooseModeDialogs({ ...facts, isConnectedDevice: false })).toEqual([])
})

test('a deployment is stopped by a break and, a second later, the command mode', async () => {
  const steps = createSteps()
  const stopped = steps.stopDeployment()
  expect([steps.isBusy.value, steps.isSending.value, steps.isDisconnecting.value]).toEqual([true, true, false])
  await vi.runAllTimersAsync()
  await stopped
  expect(done).toEqual(['0 break', '1000 mode "Command"', '1000 refresh', '1000 close'])
  expect(steps.isBusy.value).toBe(false)
})

test('nothing is sent to an instrument that has no such mode', async () => {
  for (const odd of [{ type: 'drussel' }, { isVirtual: true }]) {
    instrumentStore.instrument = { ...profiler, ...odd }
    await createSteps().stopDeployment()
  }
  expect(done).toEqual([])
})

test('the command mode is asked for in plain text', async () => {
  const sent = createSteps().sendCommandMode()
  await vi.advanceTimersByTimeAsync(499)
  expect(connectionStore.confirmModeDetected).toBe(true)
  await vi.runAllTimersAsync()
  await sent
  expect(done).toEqual(['0 write "MC\\r\\n"', '500 close'])
  expect(connectionStore.confirmModeDetected).toBe(false)
})

test('a failure is told and leaves the dialog open', async () => {
  const steps = createSteps()
  const failures = [
    { at: 'mode', run: steps.stopDeployment, message: 'Failed to change to command mode' },
    { at: 'write', run: steps.sendCommandMode, message: 'Failed to change to command mode' },
    { at: 'disconnect', run: () => steps.disconnect(), message: 'Failed to disconnect' },
    { at: 'disconnect', run: () => steps.disconnect('Trennen fehlgeschlagen'), message: 'Trennen fehlgeschlagen' },
  ]
  for (const { at, run, message } of failures) {
    failing = at
    const ended = run()
    await vi.runAllTimersAsync()
    await ended
    const options = { code: 1051, notifyUser: true, notifyOptions: { message } }
    expect(tell).toHaveBeenLastCalledWith(new Error(`No ${at}`), options)
    expect(steps.isBusy.value).toBe(false)
  }
  expect(done.filter(name => /close|go|refresh/.test(name))).toEqual([])
})

test('after the end of the link the connect form is next, with or without the dialog', async () => {
  await createSteps().disconnect()
  expect(done).toEqual(['0 disconnect', '0 go {"name":"connection"}', '0 close'])
  dialogRef.value = null
  await createSteps().disconnect()
  expect(done.slice(3)).toEqual(['0 disconnect', '0 go {"name":"connection"}'])
})
