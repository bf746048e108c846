/*
 * Runs the network connector, the socket transport and the discovery against host bridges that are
 * faked on `window`, so no real network or waiting is involved. A test installs its fake first,
 * because the code under test looks the bridge up when it is called, then starts the work and
 * mostly lets `settle` run the fake clock until no timer is left. What the code did is read back
 * from the state that the fake returns: the sockets in the order of their creation, or the counts
 * of open and disposed discoveries. Timers, mocks and globals are undone after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Listener } from '@/host/protocol'
import { discoverBySerialNumber, reconnectWithDiscovery } from './discovery-reconnect'
import { createNetworkConnector } from './network-transport'
import { createSocketTransport } from './socket-transport'

/** The host's sockets: each remembers what was done to it, and connects unless its port is named as one that does not. */
function stubSockets({ refused = [] as number[], silent = [] as number[], closing = [] as number[] } = {}) {
  const sockets: FakeSocket[] = []
  class FakeSocket {
    port = 0
    isOpen = false
    written: Uint8Array[] = []
    listeners = new Map<string, Listener>()
    constructor(readonly kind: 'tcp' | 'udp') {
      sockets.push(this)
    }
    emit(event: string, ...args: unknown[]) {
      this.listeners.get(event)?.(...(args as never[]))
    }
    asHostSocket() {
      // Completes at once: `done` runs before `send` returns, so a write in these tests needs no
      // timer.
      const send = (bytes: Uint8Array, done?: () => void) => {
        this.written.push(bytes)
        done?.()
      }
      // Emits no 'close' event. When the host is to end a socket, the test emits that event
      // itself.
      const close = () => void (this.isOpen = false)
      const unused = () => undefined
      return {
        // The map holds one listener for each event, so a second `on` for the same event replaces
        // the first.
        on: (event: string, listener: Listener) => void this.listeners.set(event, listener),
        off: unused,
        once: unused,
        connect: (port: number, _host: string, connected?: () => void) => {
          this.port = port
          // Set before the connect has succeeded, so a refused or silent port counts as open until
          // the code destroys it. The checks for `[false, false, false]` rely on this.
          this.isOpen = true
          // The delays fix the order of events. A normal port connects after 10 ms and a refused
          // one fails at 20 ms, when the others are already open. A closing port connects at 1 ms
          // and closes at 5 ms, while the others are still opening.
          if (refused.includes(port))
            setTimeout(() => this.emit('error', new Error(`connect ECONNREFUSED ${port}`)), 20)
          else if (!silent.includes(port)) setTimeout(() => connected?.(), closing.includes(port) ? 1 : 10)
          if (closing.includes(port)) setTimeout(() => this.emit('close'), 5)
        },
        setKeepAlive: unused,
        setEncoding: unused,
        write: send,
        send,
        destroy: close,
        disconnect: close,
      }
    }
  }
  vi.stubGlobal('window', {
    socketBridge: {
      tcpSocket: { getSocket: () => new FakeSocket('tcp').asHostSocket() },
      udpSocket: { getSocket: () => new FakeSocket('udp').asHostSocket() },
    },
  })
  return sockets
}

/**
 * Both handlers are attached before the clock runs, so a rejection in the middle of the run is not
 * reported as unhandled.
 */
async function settle<T>(work: Promise<T>): Promise<{ value?: T; failure?: string }> {
  const outcome = work.then(
    value => ({ value }),
    (failure: Error) => ({ failure: failure.message }),
  )
  await vi.runAllTimersAsync()
  return outcome
}

beforeEach(() => {
  vi.useFakeTimers()
  for (const name of ['log', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => undefined)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

// The UDP choice changes the data port 9002 and leaves the other two on TCP. The Pellix type gets
// the single port 9001.
test.each([
  ['ondrel2', false, [9000, 9002, 9003], ['tcp', 'tcp', 'tcp']],
  ['ondrel2', true, [9000, 9002, 9003], ['tcp', 'udp', 'tcp']],
  ['Pellix2', false, [9001], ['tcp']],
])('%s with data over UDP %s opens its ports', async (instrumentType, useUdpData, ports, kinds) => {
  const sockets = stubSockets()
  const { value } = await settle(createNetworkConnector().connect({ host: '10.0.0.5', useUdpData, instrumentType }))
  expect(value?.connectOptions).toEqual({ host: '10.0.0.5', useUdpData, isDrussel: false })
  expect(sockets.map(({ port }) => port)).toEqual(ports)
  expect(sockets.map(({ kind }) => kind)).toEqual(kinds)
})

test('one port that refuses closes the others', async () => {
  // 9000 is open and 9002 still waits when 9003 refuses, so the cleanup has to cover a finished
  // and a pending connect alike.
  const sockets = stubSockets({ refused: [9003], silent: [9002] })
  const { failure } = await settle(createNetworkConnector().connect({ host: 'probe', useUdpData: false }))
  expect(failure).toBe('connect ECONNREFUSED 9003')
  expect(sockets.map(({ isOpen }) => isOpen)).toEqual([false, false, false])
})

test('one port that accepts and closes fails the connect', async () => {
  const sockets = stubSockets({ closing: [9002] })
  const { failure } = await settle(createNetworkConnector().connect({ host: 'probe', useUdpData: false }))
  expect(failure).toBe('probe:9002 closed the connection')
  expect(sockets.map(({ isOpen }) => isOpen)).toEqual([false, false, false])
})

test('of connects in quick succession only the last one opens a link; an abort ends that one too', async () => {
  // The silent 9002 keeps the first connect waiting beyond its pause of 1000 ms, so the second one
  // interrupts it while it opens ports. The third follows at once and ends the second within its
  // pause. It succeeds because its type needs 9001 alone.
  const sockets = stubSockets({ silent: [9002] })
  const connector = createNetworkConnector()
  const request = { host: '10.0.0.5', useUdpData: false }
  const first = settle(connector.connect(request))
  await vi.advanceTimersByTimeAsync(1500)
  const second = settle(connector.connect(request))
  const third = settle(connector.connect({ ...request, instrumentType: 'pellix2' }))
  expect((await first).failure).toBe('Connect is aborted by user')
  expect((await second).failure).toBe('Connect is aborted by user')
  expect((await third).value).toBeDefined()
  expect(sockets.filter(({ isOpen }) => isOpen).map(({ port }) => port)).toEqual([9001])

  // Not passed to `settle`, which would run the clock on by itself: the abort has to come at 1500
  // ms, after the pause and during the wait for 9002.
  const fourth = connector.connect(request).catch((failure: Error) => failure.message)
  await vi.advanceTimersByTimeAsync(1500)
  connector.abort()
  await vi.runAllTimersAsync()
  expect(await fourth).toBe('Connect is aborted by user')
})

test('a socket is a byte link that reports its end once', async () => {
  const [sockets, transport] = [stubSockets(), createSocketTransport('tcp')]
  const connection = (await settle(transport.connect('10.0.0.5', 9000))).value!
  // Disconnects from inside the callback, which must not lead to a second call.
  const listener = vi.fn(() => void connection.disconnect())
  connection.setDisconnectListener(listener)
  const reader = connection.readable.getReader()
  sockets[0].emit('data', Uint8Array.of(1, 2))
  // Text becomes one byte for each character: 'é' arrives as 0xe9, not as the two bytes of UTF-8.
  sockets[0].emit('data', 'é')
  // One byte more than 16 MiB (16 * 1024 * 1024 = 16,777,216). It must not reach the reader: after
  // the two reads below, the next one gives the end of the stream.
  sockets[0].emit('data', new Uint8Array(16_777_217))
  expect((await reader.read()).value).toEqual(Uint8Array.of(1, 2))
  expect((await reader.read()).value).toEqual(Uint8Array.of(0xe9))
  const writer = connection.writable.getWriter()
  await writer.write(Uint8Array.of(7))
  expect(sockets[0].written).toEqual([Uint8Array.of(7)])

  sockets[0].emit('close')
  expect(await reader.read()).toEqual({ done: true, value: undefined })
  await expect(writer.write(Uint8Array.of(8))).rejects.toThrow('TCP socket is not connected')
  expect(listener).toHaveBeenCalledTimes(1)

  // A reconnect opens a second socket. Closing the old connection afterwards must leave that one
  // open.
  const next = (await settle(connection.reconnect())).value!
  await settle(connection.disconnect())
  expect(sockets[1].isOpen).toBe(true)
  const nextListener = vi.fn()
  next.setDisconnectListener(nextListener)
  void next.readable.cancel()
  // Whoever cancels is not called back from inside.
  expect(nextListener).not.toHaveBeenCalled()
  await vi.runAllTimersAsync()
  expect(nextListener).toHaveBeenCalledTimes(1)
  expect(sockets[1].isOpen).toBe(false)
})

test('datagrams of a stranger are not delivered', async () => {
  const sockets = stubSockets()
  const connection = (await settle(createSocketTransport('udp').connect('10.0.0.5', 9002))).value!
  // Sent first, so that the single read below would return 1 if the sender's address were not
  // checked.
  sockets[0].emit('message', Uint8Array.of(1), { address: '10.0.0.66' })
  sockets[0].emit('message', Uint8Array.of(2), { address: '10.0.0.5' })
  expect((await connection.readable.getReader().read()).value).toEqual(Uint8Array.of(2))
})

/**
 * The address packs one byte for each part: a9.fe.21.07 is 169.254.33.7.
 */
const identity = (fields: object) => ({
  dataVersion: 2,
  instrumentType: 'Ondrel',
  serialNo: '0',
  ipAddress: 0xa9fe2107,
  ...fields,
})

function stubDiscovery(found: object[]) {
  // `open` counts discoveries that were begun and not yet disposed, and `mostOpen` keeps its peak,
  // which shows whether two ever overlapped.
  const state = { open: 0, mostOpen: 0, disposed: 0 }
  vi.stubGlobal('window', {
    udpConfiguratorBridge: {
      async init() {
        state.mostOpen = Math.max(state.mostOpen, ++state.open)
        return {
          async startDiscovery(report: (discovered: object) => void) {
            // The reports come 100 ms after the start has already resolved, so a search must go on
            // waiting after `startDiscovery` returns.
            found.forEach((instrument, index) => setTimeout(() => report({ ident: index, instrument }), 100))
            return true
          },
          stopDiscovery: async () => true,
          async dispose() {
            state.open--
            state.disposed++
            return true
          },
        }
      },
    },
  })
  return state
}

test('discovery finds the address of a serial number, or gives up', async () => {
  const { signal } = new AbortController()
  // The entry with 99 is passed over. The second one matches 1234 despite its leading zeros and
  // its blank `BBPSerialNo`.
  const state = stubDiscovery([
    identity({ serialNo: '99' }),
    identity({ dataVersion: 4, BBPSerialNo: ' ', serialNo: '001234' }),
  ])
  expect((await settle(discoverBySerialNumber('1234', signal))).value).toBe('169.254.33.7')
  // The fake clock drives `Date` too, so the limit can be checked to the millisecond.
  const start = Date.now()
  expect((await settle(discoverBySerialNumber('5', signal))).value).toBeUndefined()
  expect(Date.now() - start).toBe(25_000)
  const abort = new AbortController()
  const aborted = discoverBySerialNumber('5', abort.signal)
  // The port is just being bound.
  abort.abort()
  expect(await aborted).toBeUndefined()
  expect(state).toMatchObject({ open: 0, disposed: 3 })
})

test.each([
  ['at its old address', '169.254.10.20', ['169.254.10.20'], true, [undefined]],
  ['at a new address', '169.254.10.20', ['169.254.33.7'], true, [undefined, '169.254.33.7']],
  ['nowhere', '169.254.10.20', [], false, [undefined, '169.254.33.7']],
  ['at a new address behind a name', 'probe.local', ['169.254.33.7'], false, [undefined]],
])('after a reboot an instrument is looked for: %s', async (_where, host, present, result, tried) => {
  const state = stubDiscovery([identity({ serialNo: '1234' })])
  const connect = vi.fn(async (newHost?: string) => present.includes(newHost ?? host))
  const reconnect = reconnectWithDiscovery({ host, serialNumber: '1234', connect, discover: discoverBySerialNumber })
  expect((await settle(reconnect)).value).toBe(result)
  expect(connect.mock.calls.map(([newHost]) => newHost)).toEqual(tried)
  // Holds for the first row too, where the connect succeeds while the search is still starting:
  // the search is aborted and awaited before the result is given.
  expect(state.open).toBe(0)
  expect(state.mostOpen).toBeLessThanOrEqual(1)
})
