import { textToBytes } from '@/base/bytes'
import { sleep } from '@/base/timing'
import type { BridgeApi, Listener } from '@/host/protocol'
import type { StreamConnection } from './stream-connection'

export interface SocketTransport {
  /** Closes the socket that it holds first. */
  connect(host: string, port: number, signal?: AbortSignal): Promise<StreamConnection>
  /** Also fails a connect that still waits. */
  disconnect(): Promise<void>
}

/** What both kinds of socket have in common, under one name. */
interface HostSocket {
  on(event: string, listener: Listener): void
  connect(port: number, host: string, connected: () => void): void
  send(bytes: Uint8Array, done: (error?: Error) => void): void
  close(): void
  dataEvent: 'data' | 'message'
}

interface Link {
  socket: HostSocket
  isConnected: boolean
  /** Fails the connect that waits for this socket. */
  fail(failure: Error): void
  queue?: ReadableStreamDefaultController<Uint8Array>
  onDisconnect?: () => void
}

const readQueueBytes = 16_777_216
const pauseAfterCloseMs = 50
const ipv4Text = /^\d+\.\d+\.\d+\.\d+$/

/** One TCP or UDP socket of the host as a byte link. */
export function createSocketTransport(protocol: 'tcp' | 'udp'): SocketTransport {
  if (protocol !== 'tcp' && protocol !== 'udp') throw new Error('Unknown protocol')
  const name = protocol.toUpperCase()
  let held: Link | undefined

  async function connect(host: string, port: number, signal?: AbortSignal): Promise<StreamConnection> {
    const { socketBridge } = window
    if (!socketBridge) throw new Error('The sockets are not loaded')
    if (held) {
      await disconnect()
      await sleep(pauseAfterCloseMs)
    }
    const link: Link = { socket: openSocket(socketBridge, protocol), isConnected: false, fail: () => undefined }
    held = link
    const abort = () => link.fail(new Error('Connect is aborted by user'))
    try {
      await new Promise<void>((resolve, reject) => {
        link.fail = reject
        if (signal?.aborted) return abort()
        signal?.addEventListener('abort', abort)
        link.socket.on('error', (failure: Error) => {
          if (link.isConnected) console.error(`${name} socket error:`, failure)
          link.fail(failure)
          end(link)
        })
        link.socket.on('close', () => end(link))
        link.socket.connect(port, host, resolve)
      })
    } catch (failure) {
      end(link)
      throw failure
    } finally {
      signal?.removeEventListener('abort', abort)
    }
    link.isConnected = true
    const connection = createConnection(link, host, port)
    // Last: the bytes that the host has kept for the first listener need the read queue.
    receive(link, host)
    return connection
  }

  function createConnection(link: Link, host: string, port: number): StreamConnection {
    // Whoever closes a stream may be in the middle of ending the link, and is not to be called back from there.
    const endLater = () => queueMicrotask(() => end(link))
    const readable = new ReadableStream<Uint8Array>(
      {
        start: controller => void (link.queue = controller),
        cancel() {
          link.queue = undefined
          endLater()
        },
      },
      new ByteLengthQueuingStrategy({ highWaterMark: readQueueBytes }),
    )
    const writable = new WritableStream<Uint8Array>(
      {
        write(bytes) {
          if (held !== link) throw new Error(`${name} socket is not connected`)
          return new Promise((resolve, reject) => {
            link.socket.send(bytes, failure => (failure ? reject(failure) : resolve()))
          })
        },
        close: endLater,
        abort: endLater,
      },
      new CountQueuingStrategy({ highWaterMark: 1 }),
    )
    return {
      readable,
      writable,
      setDisconnectListener: listener => (link.onDisconnect = listener),
      removeDisconnectListener: () => (link.onDisconnect = undefined),
      async disconnect() {
        end(link)
        await sleep(0)
      },
      reconnect: signal => connect(host, port, signal),
    }
  }

  /** Runs once for each link, whatever its end was. */
  function end(link: Link): void {
    if (held !== link) return
    held = undefined
    link.fail(new Error(`The ${name} socket was closed`))
    const { isConnected, queue } = link
    link.isConnected = false
    link.queue = undefined
    try {
      if (isConnected) link.onDisconnect?.()
    } catch (failure) {
      console.error('A disconnect listener failed:', failure)
    }
    try {
      link.socket.close()
    } catch (failure) {
      console.error(`Could not close the ${name} socket:`, failure)
    }
    try {
      queue?.close()
    } catch {
      // cancelled meanwhile
    }
  }

  async function disconnect(): Promise<void> {
    if (held) end(held)
    await sleep(0)
  }

  return { connect, disconnect }
}

function openSocket({ tcpSocket, udpSocket }: BridgeApi['socketBridge'], protocol: 'tcp' | 'udp'): HostSocket {
  if (protocol === 'tcp') {
    const socket = tcpSocket.getSocket()
    socket.setKeepAlive(true)
    return { ...socket, send: socket.write, close: () => socket.destroy(), dataEvent: 'data' }
  }
  const socket = udpSocket.getSocket()
  return { ...socket, close: socket.disconnect, dataEvent: 'message' }
}

/** Queues what comes in. What finds no room is dropped: the instrument can't be held back. */
function receive(link: Link, host: string): void {
  // A connected UDP socket gets datagrams of its partner only, but that of a name may have any address.
  let isSenderKnown = link.socket.dataEvent === 'data'

  link.socket.on(link.socket.dataEvent, (data: Uint8Array | string, sender?: { address: string }) => {
    if (!isSenderKnown && sender && sender.address !== host) {
      // Came between the opening and the connecting of the socket.
      if (ipv4Text.test(host)) return
      console.warn('Received data from unknown IP', sender.address)
      isSenderKnown = true
    }
    if (!link.queue) return
    const bytes = typeof data === 'string' ? textToBytes(data) : data
    const room = link.queue.desiredSize ?? 0
    if (room >= bytes.length) link.queue.enqueue(bytes)
    else console.warn('read stream Network has no room for more data, remaining space', room, bytes.length)
  })
}
