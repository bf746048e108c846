import { sleep, sleepUnlessAborted, withTimeout } from '@/base/timing'
import type { SerialOpenOptions, SerialPortEntry, SerialPortObject } from '@/host/protocol'
import { isBusy, scanBaudRate, type ReportScan } from './baud-rates'
import { createPortChooser, type PortChooser } from './port-chooser'
import type { StreamConnection } from './stream-connection'

export interface SerialConnectOptions extends Partial<SerialOpenOptions> {
  /** Search the rate at which an instrument answers; `baudRate` is tried first. */
  autoBaud?: boolean
  /** Hears how the search goes. */
  setStatusMessage?: ReportScan
  /** Searches without a break. */
  skipBreak?: boolean
}

export interface SerialStreamConnection extends StreamConnection {
  reconnect(): Promise<SerialStreamConnection>
  /** Closes the port and opens it with other options. */
  changeConnectOptions(options: SerialConnectOptions): Promise<SerialStreamConnection>
  readonly rawDevice: SerialPortObject
  readonly serialPort: SerialPortObject
}

interface SerialConnectResult {
  connection: SerialStreamConnection
  /** With the rate that was found. */
  connectOptions: SerialConnectOptions & SerialOpenOptions
}

/**
 * The computer's serial ports, of which one can be open at a time.
 *
 *     const port = await serial.getDesktopPort(portId)
 *     const { connection, connectOptions } = await serial.connect(port, { autoBaud: true })
 */
export interface SerialUtilityFunctions {
  /** In the desktop shell only. */
  getPortList(): Promise<SerialPortEntry[]>
  /** Nothing when the port has gone since it was listed. */
  getDesktopPort(portId: string): Promise<SerialPortObject | undefined>
  /** Lets the user choose in the system's own picker, outside the desktop shell. */
  getAndSelectPort(): Promise<SerialPortObject | undefined>
  /** Closes the open port first, and ends a connect that still runs. */
  connect(port: SerialPortObject, options?: SerialConnectOptions): Promise<SerialConnectResult>
  /**
   * The user's disconnect: closes the open port and ends a connect that still runs with "Failed to open port". The end
   * of one link is its connection's `disconnect`: it may come while the next link is already being opened.
   */
  disconnect(): Promise<void>
  reconnect(serialNumber: string, options?: SerialConnectOptions): Promise<void>
}

interface OpenPort {
  port: SerialPortObject
  onDisconnect?: () => void
  /** Ends the watch for a pulled adapter. */
  watch: AbortController
}

interface Attempt {
  abort: AbortController
  ended: Promise<unknown>
}

const attemptLimit = 15
const firstRetryMs = 100
const longestRetryMs = 2000

const pauseAfterCloseMs = 500
const releaseCheckMs = 50
const releaseLimitMs = 1500
const settleMs = 1000
/** A writer waits for bytes that a port blocked by its flow control never sends. */
const writerLimitMs = 1000

export function createSerialUtilityFunctions(isDesktop: boolean): SerialUtilityFunctions {
  const chooser = createPortChooser()
  let opened: OpenPort | undefined
  let closing: Promise<void> | undefined
  let latest: Attempt | undefined

  async function connect(port: SerialPortObject, options: SerialConnectOptions = {}): Promise<SerialConnectResult> {
    const previous = latest
    previous?.abort.abort()
    const abort = new AbortController()
    const result = (async () => {
      // Two attempts would fight over the port.
      await previous?.ended
      return open(port, options, abort.signal)
    })()
    const attempt: Attempt = { abort, ended: result.catch(() => undefined) }
    latest = attempt
    try {
      return await result
    } finally {
      if (latest === attempt) latest = undefined
    }
  }

  async function open(port: SerialPortObject, options: SerialConnectOptions, signal: AbortSignal) {
    if (opened || closing) {
      await closeOpenPort()
      await sleep(pauseAfterCloseMs)
    }
    const connectOptions = await openWithRetry(port, options, signal)
    if (signal.aborted && connectOptions) await closePort(port)
    if (signal.aborted || !connectOptions) throw new Error('Failed to open port')
    opened = { port, watch: new AbortController() }
    port.addEventListener('disconnect', () => void closeOpenPort(), { signal: opened.watch.signal })
    return { connection: createConnection(opened, connectOptions), connectOptions }
  }

  function createConnection(own: OpenPort, options: SerialConnectOptions): SerialStreamConnection {
    const { port } = own
    return {
      get readable() {
        const readable = opened === own && port.readable
        if (!readable) throw new Error('Readable is not accessible')
        return readable
      },
      get writable() {
        const writable = opened === own && port.writable
        if (!writable) throw new Error('Writable is not accessible')
        return writable
      },
      setDisconnectListener: listener => (own.onDisconnect = listener),
      removeDisconnectListener: () => (own.onDisconnect = undefined),
      async disconnect() {
        if (!opened || opened === own) await closeOpenPort()
      },
      reconnect: async () => (await connect(port, options)).connection,
      changeConnectOptions: async newOptions => (await connect(port, newOptions)).connection,
      rawDevice: port,
      serialPort: port,
    }
  }

  /** Everybody who asks while the port is being closed waits for the same end. */
  function closeOpenPort(): Promise<void> {
    if (closing || !opened) return closing ?? Promise.resolve()
    const { port, onDisconnect, watch } = opened
    watch.abort()
    // Closed from here on: the listener may come back to close the link as a whole.
    opened = undefined
    closing = shutDown(port, onDisconnect).finally(() => (closing = undefined))
    return closing
  }

  return {
    getPortList: async () => {
      if (!isDesktop) throw new Error('The port list is only available in the desktop shell')
      return chooser.getPortList()
    },
    getDesktopPort: chooser.getDesktopPort,
    async getAndSelectPort() {
      if (!navigator.serial) throw new Error('Serial ports are not available')
      try {
        return await navigator.serial.requestPort()
      } catch (failure) {
        if ((failure as Error).name === 'NotFoundError') return undefined
        throw failure
      }
    },
    connect,
    async disconnect() {
      latest?.abort.abort()
      await closeOpenPort()
    },
    async reconnect(serialNumber, options) {
      const port = isDesktop ? await findListedPort(chooser, serialNumber) : await findGrantedPort(serialNumber)
      if (!port) throw new Error('Port is not found')
      await connect(port, options)
    },
  }
}

async function findListedPort(chooser: PortChooser, serialNumber: string) {
  const entry = (await chooser.getPortList()).find(listed => listed.serialNumber === serialNumber)
  return entry && chooser.getDesktopPort(entry.portId)
}

async function findGrantedPort(serialNumber: string) {
  const ports = (await navigator.serial?.getPorts()) ?? []
  return ports.find(port => (port as SerialPortObject & { serialNumber?: string }).serialNumber === serialNumber)
}

/** Tries again while the port is busy: the system may still be closing it. Gives nothing when it was aborted. */
async function openWithRetry(port: SerialPortObject, options: SerialConnectOptions, signal: AbortSignal) {
  const startedAt = Date.now()
  for (let attempt = 1; !signal.aborted; attempt++) {
    try {
      const used = await openPort(port, options, signal)
      if (attempt > 1) console.log(`Port opened after ${attempt - 1} retries in ${Date.now() - startedAt} ms`)
      return used
    } catch (failure) {
      if (signal.aborted) return undefined
      if (attempt === attemptLimit || !isBusy(failure)) throw failure
      const waitMs = Math.min(firstRetryMs * 2 ** (attempt - 1), longestRetryMs)
      console.log(`Port is busy (attempt ${attempt}), trying again in ${waitMs} ms`)
      await sleepUnlessAborted(waitMs, signal)
    }
  }
  return undefined
}

async function openPort(port: SerialPortObject, options: SerialConnectOptions, signal: AbortSignal) {
  const used = { bufferSize: 8_388_608, baudRate: 115_200, ...options }
  if (port.readable && port.writable) {
    await port.close().catch(failure => console.error('Could not close the port that was already open:', failure))
    console.log('Port was already open, closed it')
  }
  if (options.autoBaud) {
    const { skipBreak, setStatusMessage: report } = options
    const found = await scanBaudRate(port, toOpenOptions(used), { skipBreak, report, signal })
    if (!found) return undefined
    used.baudRate = found
  }
  await port.open(toOpenOptions(used))
  if (port.readable && port.writable) return used
  await closePort(port)
  throw new Error('Open did not provide correct streams')
}

function toOpenOptions(options: SerialConnectOptions & SerialOpenOptions): SerialOpenOptions {
  const { baudRate, bufferSize, dataBits, stopBits, parity, flowControl } = options
  return { baudRate, bufferSize, dataBits, stopBits, parity, flowControl }
}

async function shutDown(port: SerialPortObject, onDisconnect?: () => void): Promise<void> {
  try {
    // While the port still exists, so that whoever reads from it can stop.
    onDisconnect?.()
  } catch (failure) {
    console.error('A disconnect listener failed:', failure)
  }
  // Readers that were just cancelled let go of the stream only after their pending read has ended.
  await sleep(0)
  await releaseReader(port)
  await releaseWriter(port)
  await closePort(port)
  for (let waitedMs = 0; isOpen(port) && waitedMs < releaseLimitMs; waitedMs += releaseCheckMs) {
    await sleep(releaseCheckMs)
  }
  await sleep(settleMs)
}

const isOpen = (port: SerialPortObject) => Boolean(port.readable || port.writable)

async function closePort(port: SerialPortObject): Promise<void> {
  // A port whose adapter was pulled is closed already.
  if (!isOpen(port)) return
  await port.close().catch(failure => console.error('Could not close the port:', failure))
}

async function releaseReader(port: SerialPortObject): Promise<void> {
  try {
    const reader = port.readable?.getReader()
    await reader?.cancel('disconnect').catch(failure => console.error('Reader cancel failed:', failure))
    try {
      reader?.releaseLock()
    } catch (failure) {
      console.error('Reader release failed:', failure)
    }
  } catch (failure) {
    console.error('Could not acquire reader for cleanup:', failure)
  }
}

async function releaseWriter(port: SerialPortObject): Promise<void> {
  try {
    const writer = port.writable?.getWriter()
    if (!writer) return
    try {
      await withTimeout(writerLimitMs, writer.close())
    } catch (failure) {
      console.error('Writer close failed, trying abort:', failure)
      await withTimeout(writerLimitMs, writer.abort()).catch(reason =>
        console.error('Writer abort also failed:', reason),
      )
    }
    try {
      writer.releaseLock()
    } catch (failure) {
      console.error('Writer releaseLock failed:', failure)
    }
  } catch (failure) {
    console.error('Could not acquire writer for cleanup:', failure)
  }
}
