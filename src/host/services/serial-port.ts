import type { EventEmitter } from 'node:events'
import { stat } from 'node:fs/promises'
import { SerialPort } from 'serialport'
import type { SerialOpenOptions, SerialSignals } from '@/host/protocol'
import type { ServiceFactory } from '@/host/services/service'

const removalCheckMs = 1000

/** The pages try again when they read this text: the port may still be closing somewhere. */
const busyText = 'Failed to open serial port'
const busyReasons = /cannot lock port|resource (temporarily unavailable|busy)|access (is )?denied/i

/** One serial port. Events: "data", and "removed" when the adapter is gone; the port is closed then. */
export const createSerialService: ServiceFactory = context => {
  let port: SerialPort | undefined
  let opening: Promise<void> | undefined
  let removalCheck: NodeJS.Timeout | undefined
  let isPaused = false
  const signals = { dtr: true, rts: true, brk: false }

  function getPort(): SerialPort {
    if (!port?.isOpen) throw new Error('The port is not open')
    return port
  }

  async function open(path: string, options: SerialOpenOptions): Promise<void> {
    if (port) throw new Error('The port is already open')
    const { baudRate, dataBits = 8, stopBits = 1, parity = 'none', flowControl = 'none' } = options
    const newPort = new SerialPort({
      path,
      baudRate,
      dataBits,
      stopBits,
      parity,
      rtscts: flowControl === 'hardware',
      autoOpen: false,
    })
    newPort.on('error', error => console.error(`Serial port ${path}:`, error))
    newPort.on('close', (disconnectError: Error | null) => {
      clearInterval(removalCheck)
      port = undefined
      if (disconnectError) context.emit('removed')
    })
    port = newPort
    opening = promisify(done => newPort.open(done)).then(async () => {
      if (flowControl === 'hardware') return
      // Windows leaves them low, and some converters draw their power or direction from them.
      await setSignals({}).catch(error => console.warn(`Serial port ${path} keeps its signals:`, error))
    })
    try {
      await opening
    } catch (error) {
      port = undefined
      throw busyReasons.test((error as Error).message) ? new Error(busyText) : error
    }
    mendPoller(newPort)
    newPort.on('data', (bytes: Buffer) => context.emit('data', bytes))
    if (isPaused) newPort.pause()
    watchRemoval(newPort, path)
  }

  async function setSignals({ dataTerminalReady, requestToSend, break: isBreak }: SerialSignals): Promise<void> {
    // The system sets all signals at once, so those that weren't named keep their last value.
    signals.dtr = dataTerminalReady ?? signals.dtr
    signals.rts = requestToSend ?? signals.rts
    signals.brk = isBreak ?? signals.brk
    const target = getPort()
    await promisify(done => target.set(signals, done)).catch((error: Error) => {
      // A port without modem lines has taken the break signal by then, and has nothing else to set.
      if (!error.message.includes('Inappropriate ioctl')) throw error
    })
  }

  /**
   * An adapter that is pulled while bytes come in can look like an open port that has become silent. One that is back at
   * once has the same name, but is another device file.
   */
  function watchRemoval(watched: SerialPort, path: string): void {
    if (!path.startsWith('/')) return
    const identify = () =>
      stat(path).then(
        ({ ino }) => ino,
        () => undefined,
      )
    const opened = identify()
    removalCheck = setInterval(async () => {
      const present = await identify()
      if ((present !== undefined && present === (await opened)) || port !== watched) return
      await close().catch(error => console.error(`Serial port ${path}:`, error))
      context.emit('removed')
    }, removalCheckMs)
  }

  async function close(): Promise<void> {
    await opening?.catch(() => undefined)
    if (!port?.isOpen) return
    clearInterval(removalCheck)
    const closing = port
    // Without this the system would first wait for bytes that the other side may never take.
    await promisify(done => closing.flush(done)).catch(() => undefined)
    if (closing.isOpen) await promisify(done => closing.close(done))
  }

  context.onFlow({
    pause() {
      isPaused = true
      port?.pause()
    },
    resume() {
      isPaused = false
      port?.resume()
    },
  })

  return {
    operations: {
      open,
      close,
      /** Completes when the bytes have left the computer. */
      async write(bytes: Uint8Array) {
        const target = getPort()
        await promisify(done => target.write(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length), done))
        await promisify(done => target.drain(done))
      },
      setSignals,
    },
    dispose: close,
  }
}

/**
 * The library's poller (there is none on Windows) waits only for what was asked for last: a read that begins to wait
 * would cancel the wait of a write, which then stands still until a byte comes in.
 */
function mendPoller({ port }: SerialPort): void {
  const poller = (port as { poller?: EventEmitter & { poll(events?: number): void } } | undefined)?.poller
  if (!poller) return
  const [poll, emit] = [poller.poll.bind(poller), poller.emit.bind(poller)]
  const awaited = (name: string, flag: number) => (poller.listenerCount(name) > 0 ? flag : 0)
  poller.poll = (events = 0) => poll(events | awaited('readable', 1) | awaited('writable', 2))
  poller.emit = (...event) => {
    // From Node.js 26 on, the promises that it settles would else wait for the next event of another source.
    setImmediate(() => {})
    return emit(...event)
  }
}

function promisify(run: (done: (error?: Error | null) => void) => void): Promise<void> {
  return new Promise((resolve, reject) => run(error => (error ? reject(error) : resolve())))
}
