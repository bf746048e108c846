// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { settings } from '@/base/settings'
import { sleep } from '@/base/timing'
import { logger, type Notification } from '@/instruments/logging/logger'
import { takeDiscoveryTurn } from '@/instruments/transports/discovery-turn'
import { createOrvexInstrument } from '../../../simulator/instrument/orvex'
import { findModel } from '../../../simulator/models'
import { error } from '../../../simulator/peer/replies'
import { useAppStore } from './app-store'
import { useConnectionStore } from './connection-store'
import { installTestHost, type TestHost } from './connection/test-host'
import { useInstrumentStore } from './instrument-store'

const { breakString } = settings
const describeScan = (rate: number, status: string) => `${status} ${rate}`
const createInstrument = (family = 'ondrel2', changes: string[] = [], serialNumber?: number) => {
  const model = findModel(family)
  return createOrvexInstrument({
    ...model,
    serialNumber: serialNumber ?? model.serialNumber,
    changes: [...model.changes, ...changes],
  })
}

let host: TestHost
let store: ReturnType<typeof useConnectionStore>
/** Each instrument listens to the device's commands. */
let followers: { mock: { calls: [string, unknown][] } }[]
const told: string[] = []
const endings: string[] = []
const listen = ({ message }: Notification) => void told.push(message)
const takeTold = () => told.splice(0)

/** Lets time pass until the work is done. */
async function settle<T>(work: Promise<T>): Promise<T> {
  let isDone = false
  work.then(
    () => (isDone = true),
    () => (isDone = true),
  )
  while (!isDone) await vi.advanceTimersByTimeAsync(50)
  return work
}

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

async function until(condition: () => boolean) {
  while (!condition()) await pass(10)
}

async function choosePort() {
  await settle(store.getPortList())
  store.serialPortInfo = { ...store.portList[0] }
}

async function connectSerial() {
  if (!store.serialPortInfo.id) await choosePort()
  await settle(store.connect('serial', undefined, describeScan))
}

async function connectNetwork(address = '10.0.0.5') {
  store.networkHostName = address
  await settle(store.connect('network', 'ondrel2'))
}

const expectConnected = () => {
  expect(store).toMatchObject({ isConnecting: false, isConnectedDevice: true, isDisconnecting: false })
  expect(useInstrumentStore().isConnectedInstrument).toBe(true)
}

async function expectUnconnected() {
  // Whatever still runs could connect late.
  await pass(40_000)
  expect(store).toMatchObject({ isConnecting: false, isConnectedDevice: false, isDisconnecting: false })
  expect(store.device.isConnected).toBe(false)
  expect(useInstrumentStore().instrument).toBeUndefined()
  expect(host.isOpen).toBe(false)
  const [added, removed] = followers.map(({ mock }) => mock.calls.filter(([name]) => name === 'EXECUTED').length)
  expect(removed, 'instruments let go').toBe(added)
}

beforeEach(() => {
  vi.useFakeTimers()
  for (const name of ['log', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => undefined)
  host = installTestHost(createInstrument())
  setActivePinia(createPinia())
  store = useConnectionStore()
  followers = [vi.spyOn(store.device, 'addEventListener'), vi.spyOn(store.device, 'removeEventListener')]
  store.device.addEventListener('DISCONNECT', message => void endings.push(message))
  logger.addEventListener('notify', listen)
  takeTold()
  endings.length = 0
})
afterEach(async () => {
  await settle(store.disconnect())
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  ['serial', connectSerial, 'UART'],
  ['network', connectNetwork, 'NETWORK'],
] as const)('connects over the %s line, disconnects and connects again', async (_, connect, type) => {
  for (let times = 0; times < 2; times++) {
    await connect()
    expect(takeTold()).toEqual(['Instrument connected'])
    expectConnected()
    expect(store).toMatchObject({ connectionType: type, isConnectedWithoutInstrument: false })
    expect(useInstrumentStore()).toMatchObject({ type: 'ondrel2', headId: 'S1VP' })
    store.skipBreak = true
    await settle(store.disconnect())
    await expectUnconnected()
    expect(store.skipBreak).toBe(false)
  }
  expect(endings).toEqual(Array(2).fill('Instrument disconnected by user'))
  expect(takeTold()).toEqual([])
})

test.each([
  ['serial', connectSerial],
  ['network', connectNetwork],
])('a %s cable pulled at any step is told, and the next connect works', async (_, connect) => {
  await connect()
  const count = host.received.length
  await settle(store.disconnect())
  takeTold()
  endings.length = 0
  for (const step of [1, 3, 4, 6, 30, count]) {
    const end = host.received.length + step
    host.conduct = () => {
      if (host.received.length === end) host.pull()
      return undefined
    }
    await connect()
    host.conduct = () => undefined
    expect(takeTold(), `step ${step}`).toEqual([
      'Failed to connect to instrument: Error: Instrument disconnected by it self. The connection to the instrument was lost. Check its cable and power, then connect again.',
    ])
    await expectUnconnected()
    expect(endings.splice(0)).toEqual(['Instrument disconnected by it self'])
  }
  await connect()
  expectConnected()
  takeTold()
  host.pull()
  await expectUnconnected()
  expect(endings).toEqual(['Instrument disconnected by it self'])
})

test.each([
  ['serial', connectSerial, [0, 5, 300, 600]],
  ['network', connectNetwork, [0, 5, 1005, 1500, 2100]],
])('an abort of a %s connect at any moment ends it without a word', async (_, connect, moments) => {
  await choosePort()
  for (const afterMs of moments) {
    const connecting = connect()
    await pass(afterMs)
    expect(store.isConnecting).toBe(true)
    const aborting = store.disconnect()
    expect(store.isConnecting).toBe(false)
    await settle(Promise.all([connecting, aborting]))
    await expectUnconnected()
    expect(takeTold(), `after ${afterMs} ms`).toEqual([])
  }
  await connect()
  expectConnected()
})

test('a second connect in the middle of the first takes over', async () => {
  for (const afterMs of [500, 1500, 2200]) {
    const first = connectNetwork('10.0.0.5')
    await pass(afterMs)
    store.networkHostName = '10.0.0.6'
    const second = store.connect('network', 'ondrel2')
    await settle(first)
    expect(store.isConnecting).toBe(true)
    await settle(second)
    expectConnected()
    expect(store.desktopNetworkOptions?.host).toBe('10.0.0.6')
    expect(takeTold()).toEqual(['Instrument connected'])
    await settle(store.disconnect())
  }
  // A connect right behind a disconnect is not torn down by it.
  await connectSerial()
  const disconnecting = store.disconnect()
  await connectSerial()
  await settle(disconnecting)
  expectConnected()
})

test('an instrument that can not be served is let go', async () => {
  const cases = [
    { instrument: createInstrument('veyra'), message: 'The software currently only supports Gen2 instruments' },
    {
      conduct: { silent: true },
      message: 'Unknown instrument type. Nothing answers: check power, cable and baud rate.',
    },
    { conduct: { refusal: error() }, message: 'Id not specified. The instrument does not tell its type.' },
    { conduct: { refusal: error() }, at: 'INQ', message: 'ERROR. The instrument refuses commands.' },
    { conduct: { silent: true }, at: 'INQ', message: 'The instrument does not answer.' },
    { skipBreak: true, conduct: { silent: true }, message: 'The instrument does not answer.' },
  ]
  for (const { instrument, conduct, at, message, skipBreak = false } of cases) {
    store.skipBreak = skipBreak
    host.instrument = instrument ?? createInstrument()
    host.conduct = command => (!at || at === command ? conduct : undefined)
    await connectSerial()
    const told = takeTold()
    expect(told).toEqual([expect.stringMatching(/^Failed to connect to instrument: Error: /)])
    expect(told[0]).toContain(message)
    await expectUnconnected()
  }
  host.conduct = () => undefined
  host.instrument = createInstrument('veyra')
  useAppStore().showDeveloper = true
  await connectSerial()
  expectConnected()
})

test('a measuring instrument is connected without a further query', async () => {
  host.instrument.enter('measuring')
  await connectSerial()
  expect(useInstrumentStore().eState).toBe('Confirmation')
  expect(host.received.slice(-2)).toEqual(['ID', 'INQ'])
})

test('what could not be opened is told, unless nothing was chosen', async () => {
  await settle(store.connect('serial', undefined, describeScan))
  expect(takeTold()).toEqual([])
  host.refusedHosts.add('10.0.0.5')
  await connectNetwork()
  expect(takeTold()).toEqual([expect.stringContaining('Error when connecting to network device. 10.0.0.5 refuses')])
  await expectUnconnected()
  host.instrument = createInstrument('ondrel2', ['INST BR=14400'])
  store.isAutoBaud = true
  await connectSerial()
  expect(takeTold()).toEqual(['Did not find any response for any baud rate'])
  await expectUnconnected()
})

test.each([
  { lateCount: 2, portCount: 1, expected: [] },
  { lateCount: Infinity, portCount: 0, expected: ['Scanning for serially connected device failed'] },
])(
  'ports that are listed too late $lateCount times are asked for again',
  async ({ lateCount, portCount, expected }) => {
    const serial = navigator.serial!
    const { requestPort } = serial
    let count = 0
    serial.requestPort = () => sleep(count++ < lateCount ? 1500 : 0).then(() => requestPort())
    await settle(store.getPortList())
    expect([store.portList.length, takeTold()]).toEqual([portCount, expected])
  },
)

test('the rate search finds the instrument', async () => {
  host.instrument = createInstrument('ondrel2', ['INST BR=19200'])
  store.isAutoBaud = true
  await choosePort()
  const connecting = connectSerial()
  await until(() => store.autoScanStatus === 'SUCCESS')
  expect(store.autoScanMessage).toBe('SUCCESS 19200')
  await settle(connecting)
  expectConnected()
  expect(store.baudRate).toBe(19_200)
})

test('an aborted rate search leaves nothing to see in the next connect', async () => {
  store.isAutoBaud = true
  const searching = connectSerial()
  await until(() => store.autoScanStatus === 'SCANNING')
  void store.disconnect()
  const connecting = connectNetwork()
  await settle(searching)
  expect(store).toMatchObject({ isConnecting: true, autoScanMessage: '', autoScanStatus: undefined })
  await settle(connecting)
})

test('a change of the rate is made and saved at the new rate', async () => {
  host.instrument = createInstrument('ondrel2', ['INST BR=115200(9600;115200;921600)'])
  Object.assign(store, { isChangingBaudRate: true, newBaudRate: 921_600 })
  await connectSerial()
  expectConnected()
  expect(host.openings).toEqual([115_200, 921_600])
  const received = host.received.slice(0, host.received.indexOf('INQ'))
  expect(received.slice(received.indexOf('SETINST,BR=921600'))).toEqual([
    'SETINST,BR=921600',
    'SAVE,INST',
    'ID',
    'ID',
    'SAVE,INST',
  ])
  expect(useInstrumentStore().headId).toBe('S1VP')
  expect(store).toMatchObject({ baudRate: 921_600, isChangingBaudRate: false, isBaudRateChanged: false })

  await settle(store.disconnect())
  takeTold()
  Object.assign(store, { isChangingBaudRate: true, newBaudRate: 9600 })
  host.conduct = command => (command.startsWith('SETINST') ? { refusal: error() } : undefined)
  await connectSerial()
  expect(takeTold()).toEqual([expect.stringContaining('refused the baud rate 9600'), 'Instrument connected'])
  expect(store).toMatchObject({ baudRate: 921_600, isChangingBaudRate: false })
  expectConnected()

  await settle(store.disconnect())
  takeTold()
  store.isChangingBaudRate = true
  host.conduct = () => ({ silent: true })
  await connectSerial()
  expect(takeTold()).toEqual(['Unknown instrument type'])
  expect(store.baudRate).toBe(921_600)
  await expectUnconnected()
})

test('after a change of the serial interface the settings are saved, even if the instrument slept', async () => {
  for (const isAsleep of [false, true]) {
    store.isChangingSerialProtocol = true
    let isSilent = isAsleep
    host.conduct = command => {
      if (command === breakString) isSilent = false
      return isSilent ? { silent: true } : undefined
    }
    host.received.length = 0
    await connectSerial()
    expectConnected()
    expect(host.received.includes(breakString)).toBe(isAsleep)
    expect(host.received.some(command => command.includes('SAVE,INST'))).toBe(true)
    expect(store).toMatchObject({ isChangingSerialProtocol: false, serialPortType: 422 })
    await settle(store.disconnect())
  }
})

test('a link for the command line ends like any other', async () => {
  store.commandLineOnly = true
  for (const end of [() => store.disconnect(), async () => host.pull()]) {
    await connectSerial()
    expect(store).toMatchObject({ isConnectedDevice: true, isConnectedWithoutInstrument: true })
    expect(useInstrumentStore().instrument).toBeUndefined()
    await settle(end())
    await expectUnconnected()
    expect(store.isConnectedWithoutInstrument).toBe(false)
  }
})

test('an instrument that reboots with new firmware is connected again, another one is not', async () => {
  const instruments = useInstrumentStore()
  for (const connect of [connectSerial, connectNetwork]) {
    await connect()
    const before = instruments.instrument
    useAppStore().isUpdatingFw = true
    takeTold()
    host.pull()
    await until(() => store.isReconnecting)
    expect(instruments.instrument).toBe(before)
    await until(() => !store.isReconnecting)
    expectConnected()
    expect(instruments.instrument).not.toBe(before)
    expect(store.firmwareReconnectFailed).toBe(false)
    expect(takeTold()).toEqual(['Instrument connected'])
  }

  const known = host.instrument
  host.instrument = createInstrument('ondrel2', [], 77)
  host.pull()
  await until(() => store.isReconnecting)
  await until(() => !store.isReconnecting)
  expect(takeTold()).toEqual([
    'Failed to connect to instrument: Error: Connected to a different instrument after firmware upgrade',
    'Failed to reconnect instrument',
  ])
  expect(store).toMatchObject({ firmwareReconnectFailed: true, isConnectedDevice: false })
  expect(useAppStore().isUpdatingFw).toBe(true)

  // The user knows the address.
  expect(await settle(store.reconnectFirmwareAt('10.0.0.6'))).toBe(false)
  host.instrument = known
  expect(await settle(store.reconnectFirmwareAt('10.0.0.7'))).toBe(true)
  expect(store).toMatchObject({ firmwareReconnectFailed: false, networkHostName: '10.0.0.7' })

  useAppStore().isUpdatingFw = false
  await settle(store.disconnect())
  host.instrument = createInstrument('ondrel2', [], 77)
  await connectSerial()
  expectConnected()
})

test('an instrument that comes back at another link-local address is found there', async () => {
  const identity = { serialNo: '0100123', ipAddress: 0xa9fe2107, dataVersion: 1, instrumentType: 'ondrel2' }
  const configurator = {
    startDiscovery: async (found: (answer: object) => void) => found({ ident: 1, instrument: identity }),
    stopDiscovery: async () => true,
    dispose: async () => true,
  }
  let isScanning = true
  const init = vi.fn(async () => {
    expect(isScanning).toBe(false)
    return configurator
  })
  vi.stubGlobal('udpConfiguratorBridge', { init })
  await connectNetwork('169.254.10.20')
  takeTold()
  useAppStore().isUpdatingFw = true
  host.refusedHosts.add('169.254.10.20')
  host.pull()
  await until(() => store.isReconnecting)
  // The user looks for instruments meanwhile.
  void takeDiscoveryTurn(() => sleep(22_000)).then(() => (isScanning = false))
  await until(() => !store.isReconnecting)
  expectConnected()
  expect(store).toMatchObject({ networkHostName: '169.254.33.7', firmwareReconnectFailed: false })
  expect(takeTold()).toEqual(['Instrument connected'])
  expect(init).toHaveBeenCalledOnce()
  vi.unstubAllGlobals()
})

test('a disconnect while the instrument reboots is the end of it', async () => {
  for (let times = 0; times < 2; times++) {
    await connectNetwork()
    useAppStore().isUpdatingFw = true
    host.pull()
    await until(() => store.isReconnecting)
    // Nothing is left of the first reboot that could end the wait for the second.
    await pass(times * 19_000)
    expect(store.isReconnecting).toBe(true)
    await settle(store.disconnect())
    expect(useAppStore().isUpdatingFw).toBe(false)
  }
  await expectUnconnected()
})

test('a reconnect needs an earlier connection', async () => {
  await expect(store.reconnect()).rejects.toThrow('No previous connection found')
})
