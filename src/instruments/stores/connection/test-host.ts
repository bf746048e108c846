import { duplexPair, type Duplex } from 'node:stream'
import type { Listener, SerialOpenOptions, SerialPortObject } from '@/host/protocol'
import type { Instrument } from '../../../../simulator/instrument/instrument'
import { createPeer, type Conduct } from '../../../../simulator/peer/peer'

/** For tests: the host's serial ports and sockets, with a simulated instrument behind all of them. */
export interface TestHost {
  instrument: Instrument
  /** Every command received, on whatever link. */
  readonly received: string[]
  /** Rates of the serial port's openings. */
  readonly openings: number[]
  /** Addresses at which nothing listens. */
  readonly refusedHosts: Set<string>
  /** How the instrument treats a command; may pull the cable first. */
  conduct: (command: string) => Conduct | undefined
  /** Takes the far end of each connection to the network board, which is silent otherwise. */
  attachBoard?: (line: Duplex) => void
  /** The same for each line that takes what the instrument measures. */
  attachData?: (line: Duplex) => void
  /** The cable or the network goes, and is there again for the next connect. */
  pull(): void
  /** Whether something still holds the port or a socket. */
  readonly isOpen: boolean
}

const portId = '/dev/ttyTEST0'

export function installTestHost(instrument: Instrument): TestHost {
  const links = new Set<{ lose(): void }>()
  const host: TestHost = {
    instrument,
    received: [],
    openings: [],
    refusedHosts: new Set(),
    conduct: () => undefined,
    pull: () => [...links].forEach(link => link.lose()),
    get isOpen() {
      return links.size > 0
    },
  }

  /** The application's end of a new line to the instrument. */
  function attach(hasData = true): Duplex {
    const [near, far] = duplexPair()
    createPeer(far, {
      ...host.instrument.form,
      received: host.received,
      answer: (command, _, isNmea) => host.instrument.answer(command, isNmea),
      replied: () => host.instrument.replied(),
      conduct: command => host.conduct(command),
    })
    if (hasData) host.attachData?.(far)
    return near
  }

  class TestPort extends EventTarget implements SerialPortObject {
    readable: ReadableStream<Uint8Array> | null = null
    writable: WritableStream<Uint8Array> | null = null
    #source: ReadableStreamDefaultController<Uint8Array> | undefined

    async open({ baudRate }: SerialOpenOptions) {
      if (this.readable) throw new DOMException('The port is already open', 'InvalidStateError')
      host.openings.push(baudRate)
      const line = attach()
      const isInTune = () => baudRate === host.instrument.getRate()
      this.readable = new ReadableStream({
        start: controller => {
          this.#source = controller
          line.on('data', (chunk: Uint8Array) => isInTune() && this.#source === controller && controller.enqueue(chunk))
        },
        cancel: () => void (this.#source = undefined),
      })
      this.writable = new WritableStream({ write: bytes => void (isInTune() && line.write(bytes)) })
      links.add(this)
    }
    async close() {
      this.#source = undefined
      this.readable = null
      this.writable = null
      links.delete(this)
    }
    lose() {
      this.#source?.error(new DOMException('The device has been lost.', 'NetworkError'))
      void this.close()
      this.dispatchEvent(new Event('disconnect'))
    }
    setSignals = async () => undefined
  }

  function openSocket() {
    const listeners = new Map<string, Listener>()
    const emit = (event: string, ...args: unknown[]) => listeners.get(event)?.(...(args as never[]))
    let line: Duplex | undefined
    const link = { lose: () => void (links.delete(link) && emit('close')) }
    const unused = () => undefined
    return {
      on: (event: string, listener: Listener) => void listeners.set(event, listener),
      off: unused,
      once: unused,
      setKeepAlive: unused,
      setEncoding: unused,
      connect(port: number, address: string, connected?: () => void) {
        if (host.refusedHosts.has(address)) {
          setTimeout(() => emit('error', new Error('connect ECONNREFUSED')), 10)
          return
        }
        links.add(link)
        if ([9000, 9001, 9002].includes(port)) {
          host.instrument.wake()
          line = attach(port !== 9000)
        } else if (port === 9003 && host.attachBoard) {
          const [near, far] = duplexPair()
          host.attachBoard(far)
          line = near
        }
        line?.on('data', chunk => links.has(link) && emit('data', chunk))
        setTimeout(() => connected?.(), 10)
      },
      write(bytes: Uint8Array, done?: () => void) {
        line?.write(bytes)
        done?.()
      },
      destroy: () => void links.delete(link),
    }
  }

  const port = new TestPort()
  let sendList: Listener | undefined
  let choose: ((port: SerialPortObject) => void) | undefined
  Object.assign(window, {
    runtimeBridge: {},
    eventsBridge: {
      on: (_channel: string, listener: Listener) => void (sendList = listener),
      send: () => choose?.(port),
    },
    socketBridge: { tcpSocket: { getSocket: openSocket } },
  })
  const requestPort = () =>
    new Promise(resolve => {
      choose = resolve
      queueMicrotask(() => sendList?.(...([undefined, [{ portId, portName: portId }]] as never[])))
    })
  Object.defineProperty(navigator, 'serial', { value: { requestPort }, configurable: true })
  return host
}
