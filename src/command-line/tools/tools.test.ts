// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { createPersistedState } from 'pinia-plugin-persistedstate'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { logger, type Notification } from '@/instruments/logging/logger'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useAppStore } from '@/instruments/stores/app-store'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { installTestHost, type TestHost } from '@/instruments/stores/connection/test-host'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { createOrvexInstrument } from '../../../simulator/instrument/orvex'
import { findModel } from '../../../simulator/models'
import { useCommandLineToolStore } from '../command-line-tool-store'
import { wrapTypedLine } from './input-line'
import { readScript } from './script-file'
import { sendBreak } from './send-break'
import { executeLine, runScript } from './tool-actions'

/**
 * Made anew before each test, so a `conduct` that one test replaces does not reach the next.
 */
let host: TestHost
let store: ReturnType<typeof useCommandLineToolStore>
/**
 * Lives through all tests and is emptied only by `connect`, so a test that looks at it has to
 * connect first.
 */
const told: string[] = []
const listen = ({ message }: Notification) => void told.push(message)

/**
 * Called a second time within a test it plays a restart: the stores are new, but what was
 * persisted in `localStorage` is still there.
 */
function start() {
  const pinia = createPinia()
  // Pinia applies a plugin only once it is installed in an app; without this empty app nothing
  // would be persisted.
  createApp({}).use(pinia.use(createPersistedState()))
  setActivePinia(pinia)
  store = useCommandLineToolStore()
}

/** Lets time pass until the work is done. */
async function settle(work: Promise<unknown>) {
  // Fake time moves in steps of 50 ms, so a pause of 2000 ms takes 40 rounds and hardly any real
  // time. The result of the work is not handed on; a test checks the stores and the host instead.
  let isDone = false
  void work.finally(() => (isDone = true))
  while (!isDone) await vi.advanceTimersByTimeAsync(50)
}

async function connect() {
  useConnectionStore().networkHostName = '10.0.0.7'
  await settle(useConnectionStore().connect('network'))
  // Emptied after the link is up, so that a test sees only what its own steps sent and reported.
  host.received.length = 0
  told.length = 0
}

function type(line: string) {
  store.command = line
  return settle(executeLine())
}

beforeEach(() => {
  // Only timers and the date are faked; promises run on as usual, which `settle` relies on to
  // notice the end of the work.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  for (const method of ['log', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  // Has to come before `start`, whose store would otherwise restore the history of the previous
  // test.
  localStorage.clear()
  host = installTestHost(createOrvexInstrument(findModel('ondrel2')))
  logger.addEventListener('notify', listen)
  start()
})
afterEach(async () => {
  // Comes before the real timers return, because `settle` can move fake time only.
  await settle(useConnectionStore().disconnect())
  logger.removeEventListener('notify', listen)
  vi.useRealTimers()
})

// The checksum is the exclusive or of all characters between `$` and `*`: `PQVL,` alone gives 37,
// and `ID` after it makes 3A. A line that starts with `$PQVL` stays as typed, even with the
// checksum 00, but the lower-case prefix is not recognised and gets wrapped once more.
test.each([
  ['ID', '$PQVL,ID*3A'],
  ['/* who */ ID // is it', '$PQVL,ID*3A'],
  ['// only this', '// only this'],
  ['$PQVL,ID*00', '$PQVL,ID*00'],
  ['$pqvl,ID*3A', '$PQVL,$pqvl,ID*3A*71'],
  ['', '$PQVL,*37'],
])('%j is wrapped as %j', (typed, wrapped) => expect(wrapTypedLine(typed)).toBe(wrapped))

// One byte outside the permitted ones rejects the whole file, even within a comment: the degree
// sign is two bytes in UTF-8, both above 127.
test.each([
  ['ID\r\n\0', 'ID\r\n\0'],
  ['ID\t', undefined],
  ['// 20 °C', undefined],
])('the script file %j is read as %j', async (content, script) =>
  expect(await readScript(new Blob([content]))).toBe(script),
)

test('the last hundred lines are recalled after a restart, but for those with a password', async () => {
  // No link is needed, for `executeLine` adds to the history before it asks whether the tool is
  // enabled.
  for (let line = 0; line <= 100; line++) await type(`TAG,STR="${line}"`)
  await type('SETETH,password="secret"')
  store.useNMEA = false
  store.getPreviousCommand()
  expect(store.command).toContain('secret')
  // The store is persisted by a watcher that runs after the current tick; a restart before that
  // would miss the last changes.
  await nextTick()

  start()
  expect(store.useNMEA).toBe(false)
  // Of the 102 lines typed, the last hundred are the tags 2 to 100 and the password line. That one
  // is not persisted, which leaves 99 beginning with tag 2.
  expect([store.commandHistory.length, store.commandHistory[0]]).toEqual([99, 'TAG,STR="2"'])
  const { getPreviousCommand: up, getNextCommand: down } = store
  // Leaves only the digits of the recalled line, so an empty string stands for the empty line
  // below the newest entry.
  const recalled = [up, up, down, down, down, up].map(key => (key(), store.command.replace(/\D/g, '')))
  expect(recalled).toEqual(['100', '99', '100', '', '', '100'])
})

test('each line replaces the flags, and a refusal or silence clears it without a word', async () => {
  await connect()
  const flags = () => [store.instrumentNeedsUpdating, store.instrumentNeedsReconnect]
  // Matches `set` in any case but not `wbsn`, hence true and false; the next line turns both
  // round.
  await type('setNonsense')
  expect([...flags(), store.command]).toEqual([true, false, ''])
  host.conduct = () => ({ silent: true })
  await type('wbsn')
  // The silent line is cleared as well, since `runScript` of the instrument does not throw for a
  // missing reply and the line counts as sent.
  expect([...flags(), store.command, store.working]).toEqual([false, true, '', false])
  expect(told).toEqual([])
})

test('nothing is sent to an instrument that gets new firmware', async () => {
  await connect()
  useAppStore().isUpdatingFw = true
  await type('ID')
  expect(host.received).toEqual([])
})

test('what is typed while a reply is awaited stays', async () => {
  await connect()
  store.command = 'ID'
  // Not awaited: `executeLine` has read `ID` by the time it returns its promise, so the next
  // assignment plays the user typing on.
  const executed = executeLine()
  store.command = 'GETP'
  await settle(executed)
  expect(store.command).toBe('GETP')
})

test('outside command mode the user is told, and keeps the line', async () => {
  await connect()
  await type('START')
  await settle((useInstrumentStore().instrument as OrvexInstrument).inquireState())
  await settle(runScript('SETPLAN'))
  // The script throws before it reaches the flags, so the false that `START` left behind stays.
  expect(store.instrumentNeedsUpdating).toBe(false)
  await type('ID')
  expect(store.command).toBe('ID')
  expect(told).toEqual(['Running script failed', 'Executing orvex command failed. Try GETERROR to find out why.'])
})

test('a break during a stream ends its parser and closes its recording', async () => {
  await connect()
  const { device } = useConnectionStore()
  await settle(useInstrumentStore().start())
  const close = vi.fn()
  device.setRecorder({ write: vi.fn(), close })
  expect(store.isEnabled).toBe(false)
  await settle(sendBreak(false))
  expect(close).toHaveBeenCalledOnce()
  expect([useInstrumentStore().instrument, store.isEnabled]).toEqual([undefined, true])
  const refused = vi.fn()
  // Not awaited, as an accepted parser runs on with its stream; only a refusal, which an
  // unfinished earlier parser would cause, matters here.
  device.startDataParser(new TransformStream(), () => undefined).catch(refused)
  await vi.advanceTimersByTimeAsync(0)
  expect(refused).not.toHaveBeenCalled()
})

test('an unanswered break sends no MC and still ends at the command line; without a link it claims none', async () => {
  await settle(sendBreak(true))
  expect(useConnectionStore().isConnectedWithoutInstrument).toBe(false)
  // Also empties `told`, so what the break without a link reported does not count below.
  await connect()
  host.conduct = () => ({ silent: true })
  await settle(sendBreak(true))
  // The unanswered break throws inside `sendBreak` ahead of the pause and the `MC`, while the
  // steps after its `catch` still run.
  expect(host.received).not.toContain('MC')
  expect([useConnectionStore().isConnectedWithoutInstrument, told]).toEqual([true, []])
})
