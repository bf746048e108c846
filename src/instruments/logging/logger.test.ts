/*
 * Drives a real logger against an in-memory IndexedDB, a bare event target as window and a mocked
 * telemetry client. Each test feeds it messages, errors or window and device events, then compares
 * three outlets: the notify event, the stored record and the telemetry call. The database and the
 * telemetry mock outlive a single logger, so the hooks empty the one before each test and reset
 * the other after it. The last test makes the database fail to open and expects notifications to
 * go on.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { CommandError } from '@/engine/command-error'
import { createEvents } from '@/engine/link/events'
import type { DeviceEvents } from '@/engine/link/device'
import type { CommandRequest } from '@/engine/protocol/types'
import { createLogger, LogMap, type Logger } from './logger'

/**
 * Hoisted, because vi.mock is moved above the imports and its factory would otherwise reach a
 * constant that is not yet initialised.
 */
const telemetry = vi.hoisted(() => ({ trackEvent: vi.fn(), trackException: vi.fn() }))
vi.mock('./telemetry', () => ({ createTelemetry: () => telemetry }))

const device = createEvents<DeviceEvents>()
/**
 * Reactive on purpose: IndexedDB can't clone a Vue proxy, so a record gets stored only if the
 * logger has unwrapped it, nested values included.
 */
const connectionOptions = reactive({ type: 'UART', options: { baudRate: 115_200 } })
const instrument = {
  id: 'Ondrel 500',
  serialNumber: 1234,
  family: 'ORVEX',
  type: 'ondrel2',
  fwVersion: { dsp: 20_166 },
  hardware: reactive({ boards: [{ revision: 'A' }] }),
}
let logger: Logger
const readLast = async () => (await logger.getAllLogs!()).at(-1)!

beforeEach(async () => {
  vi.stubGlobal('window', new EventTarget())
  for (const name of ['log', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, name).mockImplementation(() => undefined)
  logger = createLogger()
  await logger.start({
    device,
    getConnectionOptions: () => connectionOptions,
    getInstrument: () => instrument,
  })
  // The database is shared by all loggers of the run; without this, the size checks would count
  // records of earlier tests.
  await logger.clearAllLogs!()
})
afterEach(() => {
  logger.dispose()
  // Resets the call counts of the shared telemetry mock, on which the exact counts in the tests
  // rest.
  vi.clearAllMocks()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a message is notified, stored with link and instrument, and reported', async () => {
  const notify = vi.fn()
  logger.addEventListener('notify', notify)
  const options = { code: 100, notifyUser: true, notifyOptions: { message: 'Instrument connected' } }
  // The third argument is for telemetry alone: `secret` must turn up there and be absent from the
  // record.
  await logger.genericLog('Connected', options, { secret: 'telemetry only' })
  expect(notify).toHaveBeenCalledExactlyOnceWith({ type: 'positive', message: 'Instrument connected' })
  const record = await readLast()
  expect(record).toMatchObject({
    type: 'LOG',
    level: 'INFO',
    code: 100,
    message: 'Connected',
    appName: 'quorvane',
    when: expect.any(Date),
    connectionOptions: { type: 'UART', options: { baudRate: 115_200 } },
    instrumentInfo: { id: 'Ondrel 500', serialNumber: 1234, hardware: { boards: [{ revision: 'A' }] } },
  })
  expect(record).not.toHaveProperty('secret')
  expect(telemetry.trackEvent).toHaveBeenCalledExactlyOnceWith('Connected', {
    code: 100,
    level: 'INFO',
    secret: 'telemetry only',
  })

  // Without `notifyOptions` the message itself is shown. `copyInsight: false` keeps it from
  // telemetry, so the count stays at the 1 of the first call, yet it is still stored.
  await logger.genericLog('Quiet', { level: 'DEBUG', copyInsight: false, notifyUser: true })
  expect(notify).toHaveBeenLastCalledWith({ type: 'info', message: 'Quiet' })
  expect(await readLast()).toMatchObject({ message: 'Quiet' })
  expect(telemetry.trackEvent).toHaveBeenCalledTimes(1)
})

/**
 * A cycle makes JSON.stringify throw, so the last row below expects the plain string form of the
 * object instead.
 */
const endless: { self?: object } = {}
endless.self = endless

test.each([
  [undefined, 'Timeout. Unknown'],
  [new Error('no answer'), 'Timeout. no answer'],
  [{ port: 3 }, 'Timeout. {"port":3}'],
  [endless, 'Timeout. [object Object]'],
])('an error is stored with its cause %s', async (cause, text) => {
  const error = new Error('Timeout', { cause })
  // The text for the user becomes the record's `message`; the error's own text moves to the front
  // of `cause`, as in "Timeout. no answer".
  await logger.genericError(error, { notifyOptions: { message: 'Failed to reconnect instrument' } })
  expect(await readLast()).toMatchObject({
    type: 'ERROR',
    code: 1000,
    message: 'Failed to reconnect instrument',
    cause: text,
  })
  expect(telemetry.trackException).toHaveBeenCalledExactlyOnceWith(error, {
    code: 1000,
    message: 'Failed to reconnect instrument',
  })
  // A bare string adds no record: the size stays at the 1 of the error above.
  await logger.genericError('a text')
  expect(await logger.getSize!()).toBe(1)
})

test('uncaught errors, rejections and failed commands are recorded by themselves', async () => {
  const fail = (lineno: number, error: Error | null = null) =>
    window.dispatchEvent(
      Object.assign(new Event('error'), { message: 'x is undefined', filename: 'a.js', lineno, colno: 1, error }),
    )
  fail(1)
  // Same text and same place as before, so it is dropped. The next one differs in its line number
  // and is kept.
  fail(1)
  fail(2, new Error('x is undefined', { cause: new Error('no more room') }))
  // A function can't be cloned into IndexedDB, so `retry` has to be gone before the record of the
  // first rejection is written.
  for (const reason of [{ status: 1, retry: () => undefined }, new Error('nobody waits')])
    window.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason }))
  const request = {
    apiName: 'getClock',
    commandName: 'GETCLOCK',
    commandString: 'GETCLOCK',
    // Named, because the record keeps the parser's name, "voidOK", in place of the function.
    parser: function voidOK() {},
  }
  const command = { ...request, arguments: reactive({ list: [1] }) } as unknown as CommandRequest
  await device.emit('COMMANDERROR', new CommandError('refused', command))
  // Storing goes on after the events have returned, hence the polling. Five is two errors, two
  // rejections and one failed command.
  await vi.waitFor(async () => expect(await logger.getSize!()).toBe(5))
  const records = await logger.getAllLogs!()
  expect(records.filter(({ code }) => code === LogMap.GENERIC_ERROR).map(({ lineno }) => lineno)).toEqual([1, 2])
  expect(JSON.stringify(records)).toContain('no more room')
  const rejections = records.filter(({ code }) => code === LogMap.GENERIC_UNHANDLED_ERROR)
  expect(rejections[0]).toMatchObject({ message: { status: 1 } })
  expect(JSON.stringify(rejections[1])).toContain('nobody waits')
  expect(records.find(({ type }) => type === 'COMMANDERROR')).toMatchObject({
    code: 1051,
    message: 'refused',
    apiName: 'getClock',
    commandName: 'GETCLOCK',
    parser: 'voidOK',
    arguments: { list: [1] },
    commandString: 'GETCLOCK',
  })
  // One report for each record: the repeated error is not reported either.
  expect(telemetry.trackException).toHaveBeenCalledTimes(5)
})

test('without a database the user is still notified', async () => {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new Error('blocked')
  })
  // A second logger, since the one from the hook opened its database before `open` was made to
  // throw. The hook disposes only its own, so this one is disposed at the end.
  const blocked = createLogger()
  const notify = vi.fn()
  blocked.addEventListener('notify', notify)
  await blocked.start({ device, getConnectionOptions: () => undefined, getInstrument: () => undefined })
  await blocked.genericError(new Error('lost'), { notifyUser: true })
  expect(notify).toHaveBeenCalledExactlyOnceWith({ type: 'negative', message: 'lost' })
  expect(blocked).toMatchObject({ logUUID: '-1' })
  // Without a store the method is missing altogether, not a stub, so callers have to check for it.
  expect(blocked).not.toHaveProperty('getFrom')
  blocked.dispose()
})
