import { createRemote, writeInPieces, type Remote } from '@/host/bridge/channel'
import { requestPort } from '@/host/bridge/events-bridge'
import { createReceiveQueue, type ReceiveQueue } from '@/host/bridge/receive-queue'
import type { SerialAccess, SerialOpenOptions, SerialPortEntry, SerialPortObject, SerialSignals } from '@/host/protocol'

const defaultBufferSize = 255

/**
 * Gives the pages the host's serial ports in place of the browser's own, whose chooser can't be answered by a page.
 *
 *     const port = await navigator.serial.requestPort()
 *     await port.open({ baudRate: 115200 })
 *     const reader = port.readable.getReader()
 */
export function installSerial(): void {
  Object.defineProperty(navigator, 'serial', { value: new HostSerialAccess(), configurable: true })
}

class HostSerialAccess extends EventTarget implements SerialAccess {
  /** A port keeps its object, so that a second open of the same port is noticed. */
  readonly #ports = new Map<string, HostSerialPort>()

  async requestPort(): Promise<SerialPortObject> {
    const chosen = (await requestPort()) as SerialPortEntry | undefined
    if (!chosen) throw new DOMException('No port selected by the user.', 'NotFoundError')
    const known = this.#ports.get(chosen.portId)
    if (known) return known
    const port = new HostSerialPort(chosen.portId)
    port.addEventListener('disconnect', () => this.dispatchEvent(new Event('disconnect')))
    this.#ports.set(chosen.portId, port)
    return port
  }

  async getPorts(): Promise<SerialPortObject[]> {
    return [...this.#ports.values()]
  }
}

class HostSerialPort extends EventTarget implements SerialPortObject {
  readonly #portId: string
  #state: 'closed' | 'opening' | 'open' | 'closing' = 'closed'
  #remote: Remote | undefined
  #queue: ReceiveQueue | undefined
  #readable: ReadableStream<Uint8Array> | undefined
  #writable: WritableStream<Uint8Array> | undefined

  constructor(portId: string) {
    super()
    this.#portId = portId
  }

  get readable(): ReadableStream<Uint8Array> | null {
    if (this.#state !== 'open' || !this.#queue) return null
    if (this.#readable) return this.#readable
    // A stream of an earlier opening may still hand out its rest when the next one is in use.
    const stream = this.#queue.createStream(() => {
      if (this.#readable === stream) this.#readable = undefined
    })
    this.#readable = stream
    return stream
  }

  get writable(): WritableStream<Uint8Array> | null {
    if (this.#state !== 'open') return null
    return (this.#writable ??= this.#createWritable())
  }

  async open(options: SerialOpenOptions): Promise<void> {
    if (this.#state !== 'closed') throw new DOMException('The port is already open', 'InvalidStateError')
    const { bufferSize = defaultBufferSize, ...lineOptions } = options
    const queue = createReceiveQueue(bufferSize)
    const remote = createRemote('serial')
    remote.on('data', bytes => queue.push(bytes as Uint8Array))
    remote.on('removed', () => this.#lose(remote))
    remote.on('close', () => this.#lose(remote))
    this.#state = 'opening'
    this.#queue = queue
    this.#remote = remote
    try {
      await remote.call('open', this.#portId, lineOptions)
    } catch (error) {
      this.#forget(remote)
      throw new DOMException((error as Error).message, 'NetworkError')
    }
    this.#state = 'open'
  }

  async close(): Promise<void> {
    if (this.#state !== 'open') throw new DOMException('The port is already closed', 'InvalidStateError')
    const remote = this.#getRemote()
    this.#state = 'closing'
    this.#queue?.end()
    try {
      await remote.call('close')
    } finally {
      this.#forget(remote)
    }
  }

  async setSignals(signals: SerialSignals): Promise<void> {
    await this.#getRemote().call('setSignals', signals)
  }

  #getRemote(): Remote {
    if (this.#state !== 'open' || !this.#remote) throw new DOMException('The port is closed', 'InvalidStateError')
    return this.#remote
  }

  #createWritable(): WritableStream<Uint8Array> {
    // A writer that outlives its opening must not write into the next one.
    const remote = this.#getRemote()
    const forget = () => {
      if (this.#writable === stream) this.#writable = undefined
    }
    const stream: WritableStream<Uint8Array> = new WritableStream({
      write: async bytes => {
        try {
          await writeInPieces(bytes, piece => remote.call('write', piece))
        } catch (error) {
          // The stream is of no use after an error; the port may be.
          forget()
          throw error
        }
      },
      close: forget,
      abort: forget,
    })
    return stream
  }

  /** The adapter was pulled, or the host has gone. */
  #lose(remote: Remote): void {
    if (this.#remote !== remote) return
    this.#queue?.fail(new DOMException('The device has been lost.', 'NetworkError'))
    this.#forget(remote)
    this.dispatchEvent(new Event('disconnect'))
  }

  #forget(remote: Remote): void {
    if (this.#remote !== remote) return
    remote.release()
    this.#remote = undefined
    this.#queue = undefined
    this.#readable = undefined
    this.#writable = undefined
    this.#state = 'closed'
  }
}
