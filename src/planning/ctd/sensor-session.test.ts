// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { pass } from '@/engine/firmware/test-instrument'
import { logger, type Notification } from '@/instruments/logging/logger'
import { errorElement } from '../../../simulator/ctd/ctd-sensor'
import { toConfigurationNode } from './configuration-tree'
import { createSensorSession } from './sensor-session'
import { createSensorPort } from './test-port'
import { useSensorLink } from './use-sensor-link'

/**
 * vi.mock factories are lifted above the imports, so what they use must be hoisted too. The
 * factories read the members of this object only when a store is used, which lets openPage put in
 * fresh ones for each test.
 */
const stores = vi.hoisted(() => ({ app: {}, connection: {} }))
vi.mock('@/instruments/stores/app-store', () => ({ useAppStore: () => stores.app }))
vi.mock('@/instruments/stores/connection-store', () => ({ useConnectionStore: () => stores.connection }))

const settle = <T>(work: Promise<T>) => pass(work, 50)
/**
 * The async variant lets promise callbacks run between timers, so a chain of waits and replies
 * moves on as it would in real time.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const refusal = errorElement('FAILED', 'low battery')

/** The page, with a sensor behind a port that takes a second to open. */
function openPage(isDesktop = true) {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockReturnValue()
  const { port, sensor } = createSensorPort()
  const connection = { ...port, setDisconnectListener: vi.fn(), disconnect: vi.fn(async () => undefined) }
  stores.app = { isDesktop }
  stores.connection = {
    serialUtilityFunctions: {
      // Only the id 'there' finds a port; 'gone' gets undefined.
      getDesktopPort: async (id: string) => (id === 'there' ? {} : undefined),
      getAndSelectPort: async () => undefined,
      // The third argument of setTimeout is handed to resolve, so connect yields { connection }
      // after 1000 ms of faked time.
      connect: () => new Promise(resolve => setTimeout(resolve, 1000, { connection })),
    },
  }
  // Collects each notice in order, so a comparison with the whole array also proves that nothing
  // was told twice.
  const told: string[] = []
  const listen = ({ message }: Notification) => void told.push(message)
  logger.addEventListener('notify', listen)
  // Takes the place of the component's scope: stopping it is what leaving the page does to the
  // link.
  const scope = effectScope()
  const link = scope.run(useSensorLink)!
  onTestFinished(() => {
    scope.stop()
    logger.removeEventListener('notify', listen)
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  async function connect() {
    await settle(link.connect('there'))
    return createSensorSession(link, link.connection!)
  }
  return { sensor, connection, told, link, connect, leave: () => scope.stop() }
}

async function openSensor() {
  const page = openPage()
  const session = await page.connect()
  await settle(session.open())
  // play() starts the first sample without awaiting it, so open() settles before the sample is
  // there. These 200 ms cover the 100 ms of silence that precede the command, and the reply.
  await wait(200)
  return { ...page, session }
}

// On the desktop a port that is not found is an error worth a notice. In the browser an undefined
// port means that the user chose none, which needs no notice.
it.each([
  ['has gone', true, ['Error when connecting to CTD sensor']],
  ['was not chosen', false, []],
])('frees the form when the port %s', async (_, isDesktop, notices) => {
  const { link, told } = openPage(isDesktop)
  await settle(link.connect('gone'))
  expect([link.isConnecting, link.connection, told]).toEqual([false, undefined, notices])
})

it('closes a port that opens after the page was left', async () => {
  const { link, connection, told, leave } = openPage()
  void link.connect('there')
  // The port opens at 1000 ms, so the page is left halfway; the second wait reaches 1500 ms, by
  // when the late port must have been closed again.
  await wait(500)
  leave()
  await wait(1000)
  expect(connection.disconnect).toHaveBeenCalledOnce()
  expect([link.connection, told]).toEqual([undefined, []])
})

// The escapes take 500 ms and the break lasts until 5500 ms, so the first case falls within the
// break and the other two after it.
it.each([1000, 7000, 7900])(
  'a disconnect %i ms into the wake-up is silent, and spares the next connection',
  async ms => {
    const { link, sensor, connect, told } = openPage()
    void (await connect()).open()
    await wait(ms)
    await link.disconnect()
    const heard = sensor.received.length
    // The second connection is made but its session is not opened, so isConnecting stays true. Any
    // further command the sensor hears, or any timer left, could only stem from the first session.
    await connect()
    await wait(60_000)
    expect([sensor.received.length, told, link.isConnecting, vi.getTimerCount()]).toEqual([heard, [], true, 0])
  },
)

it('disconnects when the configuration cannot be read', async () => {
  const { link, sensor, connect, told } = openPage()
  // Without an answer the read ends after 5 s of silence with no XML in hand, so reading the
  // configuration throws and open() disconnects.
  sensor.order({ at: 'GetHD', silent: true })
  await settle((await connect()).open())
  expect([told, link.connection]).toEqual([['Error when reading configuration of sensor'], undefined])
})

it('samples at once and every five seconds, but not during another command, a pause or after the page', async () => {
  const { sensor, session, told, leave } = await openSensor()
  const countSamples = () => sensor.received.filter(command => command === 'TS').length
  expect(session.sample.value.valid).toBe(true)
  // Samples start at 0 and 5 s. The tick at 10 s comes while clearMemory still runs, with its 2 s
  // between the two InitLogging lines, and is dropped, so the count stays at 2. play() then adds
  // the third.
  await wait(9000)
  expect(countSamples()).toBe(2)
  await settle(session.clearMemory())
  expect([countSamples(), sensor.samples, sensor.events, session.tree.value.length]).toEqual([2, 0, 0, 5])
  session.pause()
  await wait(20_000)
  session.play()
  await wait(200)
  leave()
  await wait(20_000)
  expect([countSamples(), told]).toEqual([3, ['CTD memory cleared']])
})

it('tells once that the sensor sends more than is read, until that is mended', async () => {
  const { sensor, session, told } = await openSensor()
  // Salinity makes six comma-separated pieces where readSampleLine accepts exactly five, so the
  // line is rejected.
  const withSalinity = 'TS\r\n8.12, 3.51, 10.25, 35.01, 21 Dec 2026, 12:00:00\r\n<Executed/>\r\n'
  // Each round lasts about four samples, yet a failing round gives one notice. The good round
  // between them resets hasSampleFailed, hence two notices and not one. The loop's `refusal` hides
  // the constant of that name above.
  for (const refusal of [withSalinity, undefined, withSalinity]) {
    sensor.order({ at: 'TS', refusal })
    await wait(20_000)
    expect(session.sample.value.valid).toBe(refusal === undefined)
  }
  expect(told).toEqual(Array(2).fill(expect.stringContaining('"Set Tavrel parameters"')))
})

// These commands are spread over the whole start: the first two come from clearStorage, OutputSal
// from the defaults, and the last two from startSyncSampling. InitLogging is sent without awaiting
// a reply, so its refusal is only found by the 500 ms read after the second line.
it.each(['ResetEC', 'InitLogging', 'OutputSal', 'SyncMode', 'QS'])(
  'stays connected when the start is refused at %s',
  async at => {
    const { link, sensor, session, told } = await openSensor()
    sensor.order({ at, refusal })
    expect(await settle(session.start(async () => ({ isStorageCleared: true })))).toBe(false)
    expect([told, link.isConnected, session.isBusy.value]).toEqual([['Error when starting Tavrel CTD'], true, false])
  },
)

it.each([
  ['a line that clears it is lost', 'InitLogging', { silent: true }],
  ['its samples are not told', 'GetSD', { silent: true }],
  ['its status lacks their count', 'GetSD', { refusal: "<StatusData SerialNumber='1'/><Executed/>" }],
])('no memory passes for cleared, and no sensor is started, when %s', async (_, at, conduct) => {
  const { sensor, session, told } = await openSensor()
  sensor.order({ at, ...conduct })
  await settle(session.clearMemory())
  expect(await settle(session.start(async () => ({ isStorageCleared: true })))).toBe(false)
  // Both calls end in the same notice, since each goes through clearStorage. The mode 'awake'
  // shows that start() never reached startSyncSampling.
  expect([sensor.mode, told]).toEqual(['awake', Array(2).fill(expect.stringContaining('may still hold its samples'))])
})

it('clears and starts a sensor whose executed tag is off', async () => {
  const { sensor, session, told } = await openSensor()
  sensor.settings.set('outputexecutedtag', 'N')
  expect(await settle(session.start(async () => ({ isStorageCleared: true })))).toBe(true)
  // The memory was emptied, so the one sample is the trial that startSyncSampling takes at its
  // end.
  expect([sensor.events, sensor.samples, told]).toEqual([0, 1, ['CTD sensor started']])
})

it('keeps the memory when the start is told to, and stays paused when it is declined', async () => {
  const { link, sensor, session, told } = await openSensor()
  // start() pauses before it asks and does not resume when declined, hence isPlaying is false
  // while the link stays connected.
  expect(await session.start(async () => undefined)).toBe(false)
  expect([session.isPlaying.value, link.isConnected]).toEqual([false, true])
  expect(await settle(session.start(async () => ({ isStorageCleared: false })))).toBe(true)
  expect([sensor.samples, told, link.connection]).toEqual([4712, ['CTD sensor started'], undefined])
})

it('tells of a cable pulled during the start once, and of no success', async () => {
  const { connection, session, told } = await openSensor()
  const starting = session.start(async () => ({ isStorageCleared: true }))
  // The start is still under way here: clearing takes more than 2.5 s, and each of the many
  // settings after it first waits for 100 ms of silence.
  await wait(3500)
  connection.setDisconnectListener.mock.calls[0][0]()
  expect(await settle(starting)).toBe(false)
  expect(told).toEqual([expect.stringContaining('was lost')])
})

it.each(['write', 'break'])('tells of a pulled cable, and not of the %s that failed just before', async failing => {
  const { connection, connect, told } = openPage()
  const fail = () => {
    // The loss is reported 1 s after the failure, within the 2 s that the line holds a failure
    // back. The line then throws the reason of `closed` instead of the input/output error, and the
    // session keeps silent.
    setTimeout(connection.setDisconnectListener.mock.calls[0][0], 1000)
    return Promise.reject(new Error('Input/output error'))
  }
  if (failing === 'write') connection.writable = new WritableStream({ write: fail })
  else connection.rawDevice.setSignals = fail
  await settle((await connect()).open())
  expect(told).toEqual([expect.stringContaining('was lost')])
})

it('gives nodes of one label keys of their own', () => {
  // Both groups have the same label and content, so keys built from these alone would collide.
  const { children } = toConfigurationNode('Calibration', [{ Range: { low: '0' } }, { Range: { low: '0' } }])
  const [first, second] = children!.map(node => node.children![0])
  expect([first.label, second.label, first.children![0].label]).toEqual(['Range', 'Range', 'low: 0'])
  expect(first.key).not.toBe(second.key)
})
