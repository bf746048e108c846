/*
 * Exercises the serial transport with ports, an instrument and a host that exist in memory. A
 * `FakePort` records when and at which rate it is opened and answers like an instrument at one
 * rate, while `stubHost` plays the dialogue in which the host lists its ports and hands out the
 * chosen one. The tests set the behaviour of a port, start a connect and then move the fake clock,
 * either to its end with `settle` or by a set time when a disconnect has to arrive midway. They
 * judge the result by the recorded openings and by `readable`, which is null while a port is
 * closed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { settings } from '@/base/settings'
import type { SerialOpenOptions, SerialPortEntry, SerialPortObject } from '@/host/protocol'
import { createSerialUtilityFunctions } from './serial-transport'

/** A port with an instrument behind it that answers at one rate. */
class FakePort extends EventTarget implements SerialPortObject {
  readable: ReadableStream<Uint8Array> | null = null
  writable: WritableStream<Uint8Array> | null = null
  readonly openings: number[] = []
  readonly openedAt: number[] = []
  /**
   * How many openings still fail as busy.
   */
  busyTimes = 0
  /**
   * Set to 0 it equals no rate that is tried, so the instrument stays silent.
   */
  instrumentRate = 115_200
  breaks = 0
  name = ''

  async open({ baudRate }: SerialOpenOptions) {
    // Recorded before the checks, so refused attempts count as openings as well.
    this.openings.push(baudRate)
    this.openedAt.push(Date.now())
    // Both messages in this method are ones that `isBusy` recognises, so the wording decides
    // whether the transport tries again.
    if (this.readable) throw new DOMException('The port is already open', 'InvalidStateError')
    if (this.busyTimes-- > 0) throw new DOMException('Failed to open serial port', 'NetworkError')
    // Kept so that a write can answer through the readable side. Cancelling clears it, since
    // adding a chunk to a cancelled stream would throw.
    let output: ReadableStreamDefaultController<Uint8Array> | undefined
    this.readable = new ReadableStream({
      start: controller => void (output = controller),
      cancel: () => void (output = undefined),
    })
    this.writable = new WritableStream({
      write: bytes => {
        const text = new TextDecoder().decode(bytes)
        if (text === settings.breakString) this.breaks++
        // Compares the whole chunk, so a command has to arrive in a single write to be answered.
        const isAnswered = text === settings.breakString || text === 'GETSTATE\r\n'
        if (isAnswered && baudRate === this.instrumentRate) output?.enqueue(new TextEncoder().encode('OK\r\n'))
      },
    })
  }
  async close() {
    if (!this.readable) throw new DOMException('The port is already closed', 'InvalidStateError')
    this.readable = null
    this.writable = null
  }
  /**
   * The streams are gone before the event fires, as with an adapter that is pulled out: whoever
   * hears the event finds the port closed already.
   */
  pullAdapter() {
    this.readable = null
    this.writable = null
    this.dispatchEvent(new Event('disconnect'))
  }
  setSignals = async () => undefined
}

/** Lets a connect end, however long it takes. */
async function settle<T>(work: Promise<T>): Promise<{ value?: T; failure?: Error }> {
  // Handles a rejection before the clock runs, and keeps the error itself so that tests can look
  // at its message.
  const outcome = work.then(
    value => ({ value }),
    (failure: Error) => ({ failure }),
  )
  await vi.runAllTimersAsync()
  return outcome
}

/**
 * A new transport for each call, so no test inherits a connect from another. The argument true
 * allows port lists; the last test shows the refusal with false.
 */
const serial = () => createSerialUtilityFunctions(true)

beforeEach(() => {
  vi.useFakeTimers()
  for (const name of ['log', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => undefined)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('a busy port is tried again after growing pauses, another failure is not', async () => {
  const port = new FakePort()
  port.busyTimes = 5
  const { value } = await settle(serial().connect(port, { baudRate: 9600 }))
  expect(value?.connectOptions).toMatchObject({ baudRate: 9600, bufferSize: 8_388_608 })
  // `slice(1)` shifts the list by one, so `index` points to the opening before `time`, and each
  // difference is one pause.
  expect(port.openedAt.slice(1).map((time, index) => time - port.openedAt[index])).toEqual([100, 200, 400, 800, 1600])

  const alwaysBusy = new FakePort()
  alwaysBusy.busyTimes = 100
  expect((await settle(serial().connect(alwaysBusy))).failure?.message).toBe('Failed to open serial port')
  expect(alwaysBusy.openings).toHaveLength(15)
  // Fifteen openings have fourteen pauses between them. The first five add up to 3100 ms and the
  // other nine to 18,000 ms, which fits doubling up to a ceiling of 2000 ms.
  expect(alwaysBusy.openedAt[14] - alwaysBusy.openedAt[0]).toBe(21_100)

  const missing = new FakePort()
  missing.open = async () => Promise.reject(new Error('No such file'))
  expect((await settle(serial().connect(missing))).failure?.message).toBe('No such file')
  // The search goes on to the other rates after such a failure, but in the end it reports the
  // first one and not that no rate answered.
  expect((await settle(serial().connect(missing, { autoBaud: true }))).failure?.message).toBe('No such file')
})

test('the rate search begins with the preferred rate and opens the port at the rate that answers', async () => {
  const port = new FakePort()
  port.instrumentRate = 38_400
  const report = vi.fn()
  const { value } = await settle(serial().connect(port, { baudRate: 57_600, autoBaud: true, setStatusMessage: report }))
  // 57,600 comes first and is then left out of the ascending list. 38,400 appears twice: once when
  // the search finds it and closes the port, and once for the actual connect.
  expect(port.openings).toEqual([57_600, 9600, 19_200, 38_400, 38_400])
  expect(value?.connectOptions).toMatchObject({ baudRate: 38_400, autoBaud: true })
  expect(report.mock.calls.slice(0, 3)).toEqual([
    [57_600, 'SCANNING', { current: 1, of: 10 }],
    [57_600, 'FAILED', { current: 1, of: 10 }],
    [9600, 'SCANNING', { current: 2, of: 10 }],
  ])
  expect(report.mock.lastCall).toEqual([38_400, 'SUCCESS', { current: 0, of: 0 }])
})

test('a search without an answer tries every listed rate once', async () => {
  const port = new FakePort()
  port.instrumentRate = 0
  // 14,400 is not in the list of rates, so it is not tried, and the order is simply that of the
  // list.
  const { failure } = await settle(serial().connect(port, { baudRate: 14_400, autoBaud: true }))
  expect(failure?.message).toBe('Did not find any response for any baud rate')
  expect(port.openings).toEqual([9600, 19_200, 38_400, 57_600, 115_200, 230_400, 460_800, 625_000, 921_600, 1_250_000])
  expect(port.readable).toBeNull()
})

test('a search that has to skip the break finds the rate without one', async () => {
  const port = new FakePort()
  const options = { baudRate: 9600, autoBaud: true, skipBreak: true }
  expect((await settle(serial().connect(port, options))).value?.connectOptions.baudRate).toBe(115_200)
  // Breaks are counted at every rate, so 0 also covers the rates that gave no answer.
  expect(port.breaks).toBe(0)
})

test('a search on a port that is still busy waits for it', async () => {
  const port = new FakePort()
  // Three busy failures must not be taken for three wrong rates, or the search could pass over the
  // one that answers.
  port.busyTimes = 3
  expect((await settle(serial().connect(port, { autoBaud: true }))).value?.connectOptions.baudRate).toBe(115_200)
})

// With pauses of 100, 200 and 400 ms the openings fall at 0, 100, 300 and 700 ms, so 350 ms lies
// within a pause. 3000 ms lies within a search in which no rate answers.
test.each([
  ['while the port is busy', { busyTimes: 100 }, {}, 350],
  ['during a rate search', { instrumentRate: 0 }, { autoBaud: true }, 3000],
])('a disconnect %s ends the connect and leaves no port open', async (_when, behaviour, options, afterMs) => {
  const port = Object.assign(new FakePort(), behaviour)
  const transport = serial()
  const connecting = transport.connect(port, options).catch((failure: Error) => failure)
  await vi.advanceTimersByTimeAsync(afterMs)
  const openings = port.openings.length
  // Not awaited here, because it may depend on timers that run only when the clock is moved below.
  void transport.disconnect()
  await vi.advanceTimersByTimeAsync(2500)
  expect(await connecting).toMatchObject({ message: 'Failed to open port' })
  expect(port.openings).toHaveLength(openings)
  expect(port.readable).toBeNull()
})

test.each([false, true])(
  'a disconnect during an open that succeeds closes the port; in a search: %s',
  async autoBaud => {
    const port = new FakePort()
    // Bound before `open` is replaced; the slower version below would otherwise call itself.
    const open = port.open.bind(port)
    port.open = async options => {
      await new Promise(resolve => setTimeout(resolve, 200))
      await open(options)
    }
    const transport = serial()
    const connecting = transport.connect(port, { autoBaud }).catch((failure: Error) => failure)
    await vi.advanceTimersByTimeAsync(100)
    // Comes at 100 ms, while the opening needs 200 ms. The port therefore opens after the
    // disconnect and has to be closed again by the connect itself.
    void transport.disconnect()
    // Too short to look for an instrument.
    await vi.advanceTimersByTimeAsync(800)
    expect(port.readable).toBeNull()
    expect(await connecting).toMatchObject({ message: 'Failed to open port' })
    expect(port.openings).toHaveLength(1)
  },
)

test('a second connect ends the first one before it opens its port', async () => {
  const port = new FakePort()
  port.instrumentRate = 0
  const transport = serial()
  const first = transport.connect(port, { autoBaud: true }).catch((failure: Error) => failure.message)
  await vi.advanceTimersByTimeAsync(2000)
  // The port refuses to open while it is open, so this connect depends on the first one having
  // closed it.
  const { value } = await settle(transport.connect(port, { baudRate: 9600 }))
  expect(await first).toBe('Failed to open port')
  expect(value?.connection.readable).toBe(port.readable)
})

test('the listener hears once of the end of its own port, whatever ends it', async () => {
  const transport = serial()
  const [port, other] = [new FakePort(), new FakePort()]
  const { connection } = (await settle(transport.connect(port))).value!
  // As the device does it: the end of the link closes the link.
  const listener = vi.fn(() => void connection.disconnect())
  connection.setDisconnectListener(listener)
  other.pullAdapter()
  await vi.runAllTimersAsync()
  expect(listener).not.toHaveBeenCalled()
  port.pullAdapter()
  await vi.runAllTimersAsync()
  expect(listener).toHaveBeenCalledTimes(1)
  // The getter itself throws, so the access has to sit inside a function for `expect` to catch it.
  expect(() => connection.readable).toThrow('Readable is not accessible')

  const next = (await settle(connection.reconnect())).value!
  // The old connection has ended, and its disconnect must not touch the port that `next` now uses.
  await settle(connection.disconnect())
  expect(next.readable).toBe(port.readable)
  await settle(next.changeConnectOptions({ baudRate: 921_600 }))
  // The first two openings use the default rate, as no options were given; the change of options
  // opens the port a third time.
  expect(port.openings).toEqual([115_200, 115_200, 921_600])
  expect(listener).toHaveBeenCalledTimes(1)
})

test('a writer that is blocked by the flow control does not hold up the disconnect', async () => {
  const port = new FakePort()
  const transport = serial()
  const { connection } = (await settle(transport.connect(port))).value!
  // A write to this stream does not finish, like one held back by flow control. It is put in place
  // before the writer is taken.
  port.writable = new WritableStream({ write: () => new Promise(() => undefined) })
  const writer = connection.writable.getWriter()
  void writer.write(new Uint8Array(1)).catch(() => undefined)
  // The disconnect has to call the listener for the lock to be released, and must not wait for the
  // pending write first.
  connection.setDisconnectListener(() => writer.releaseLock())
  expect(await settle(transport.disconnect())).toEqual({ value: undefined })
  expect(port.readable).toBeNull()
})

/** The host's side of port requests: one list for each, the answer by id, and a newer request cancels the older one. */
function stubHost(ids: string[]) {
  const ports = Object.fromEntries(ids.map(id => [id, Object.assign(new FakePort(), { name: id })]))
  const host = { isSilent: false, requests: 0 }
  // Replaced when the page subscribes; until then a list goes nowhere.
  let deliver: (event: unknown, payload: SerialPortEntry[]) => void = () => undefined
  let pending: ((portId?: string) => void) | undefined
  vi.stubGlobal('window', {
    eventsBridge: {
      on: (_channel: string, listener: typeof deliver) => (deliver = listener),
      send: (_channel: string, portId: string) => pending?.(portId),
    },
  })
  vi.stubGlobal('navigator', {
    serial: {
      async requestPort() {
        host.requests++
        await new Promise(resolve => setTimeout(resolve, 50))
        // The list goes out before the older request is cancelled. Code that waits for the list
        // resumes only after this function has set the new `pending`, so an id sent in reply
        // reaches this request.
        if (!host.isSilent)
          deliver(
            {},
            ids.map(portId => ({ portId, portName: portId, serialNumber: `SN-${portId}` })),
          )
        pending?.()
        const chosen = await new Promise<string | undefined>(resolve => (pending = resolve))
        // A cancelled request has no id and an unknown id has no port, so both end as if the user
        // had chosen nothing.
        if (chosen && ports[chosen]) return ports[chosen]
        throw new DOMException('No port selected by the user.', 'NotFoundError')
      },
    },
  })
  return { host, ports }
}

test('the port of the id asked for is given, also when the last request is already answered', async () => {
  const { host, ports } = stubHost(['A', 'B'])
  const transport = serial()
  const lists = await settle(Promise.all([transport.getPortList(), transport.getPortList()]))
  expect(lists.value?.[1].map(({ portId }) => portId)).toEqual(['A', 'B'])
  expect((await settle(transport.getDesktopPort('A'))).value).toBe(ports.A)
  // Still two: the second list request was waiting for an id, so asking for A could answer it
  // without a new one.
  expect(host.requests).toBe(2)
  // One host request yields one port. Both calls start together, so each must still end up with
  // its own port and not with the other's.
  const both = await settle(Promise.all([transport.getDesktopPort('B'), transport.getDesktopPort('A')]))
  expect(both.value).toEqual([ports.B, ports.A])
  expect((await settle(transport.getDesktopPort('gone'))).value).toBeUndefined()

  // Finds the port by its serial number in the list, where SN-B belongs to id B. The openings then
  // show that fetching a port earlier did not open it.
  await settle(transport.reconnect('SN-B', { baudRate: 9600 }))
  expect(ports.B.openings).toEqual([9600])
  expect((await settle(transport.reconnect('SN-C'))).failure?.message).toBe('Port is not found')
})

test('a host that sends no list fails the request after a second', async () => {
  const { host } = stubHost(['A'])
  host.isSilent = true
  const outcome = serial()
    .getPortList()
    .catch((failure: Error) => failure.message)
  // Moves the clock to the limit of 1000 ms and no further, so a longer wait would leave the
  // outcome pending.
  await vi.advanceTimersByTimeAsync(1000)
  expect(await outcome).toContain('Timed out in 1000 ms.')
  await expect(createSerialUtilityFunctions(false).getPortList()).rejects.toThrow('desktop shell')
})
