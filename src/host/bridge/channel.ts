import { getBoot } from '@/host/bridge/boot'
import { buildError, decodeFrames, encodeFrame } from '@/host/frame'
import type { HostMessage, PageMessage } from '@/host/protocol'

/**
 * A resource in the host process (a socket, an open file, a serial port) as the page sees it.
 *
 *     const socket = createRemote('tcp')
 *     socket.on('data', bytes => ...)
 *     await socket.call('connect', 2000, '192.168.1.7')
 *     socket.release()
 *
 * Everything may be used at once, before the connection to the host is up. All calls, replies and events of all
 * resources keep one order in each direction. When the host is gone, open calls fail and every remote gets the events
 * "error" (with the error) and "close".
 */
export interface Remote {
  call(operation: string, ...args: unknown[]): Promise<unknown>
  on(event: string, listener: (...args: unknown[]) => void): void
  /** Lets the host free the resource. Calls and events after this have no effect. */
  release(): void
}

interface PendingCall {
  resolve(value: unknown): void
  reject(error: Error): void
}

type Listeners = Map<string, ((...args: unknown[]) => void)[]>

const remotes = new Map<number, Listeners>()
const pendingCalls = new Map<number, PendingCall>()
let objectCount = 0
let callCount = 0
let socket: WebSocket | undefined
/** Messages from before the connection is up. */
let queue: Uint8Array<ArrayBuffer>[] | undefined

const largestPieceBytes = 1024 * 1024
/** The socket copies what it is given, so one buffer serves every message that fits. */
const frameRoom = new Uint8Array(largestPieceBytes + 4096)

/** What the host sent, with marks of our own between: the end of what came together, and of the connection. */
type Incoming = HostMessage | { type: 'taken'; bytes: number } | { type: 'end' }
const inbox: Incoming[] = []
/** Delivered messages leave the inbox in groups: each removal moves all that still waits. */
let deliveredCount = 0
const removalCount = 100
const pump = new MessageChannel()
let isPumping = false
let takenBytes = 0
const reportAfterBytes = 256 * 1024
pump.port1.onmessage = receiveNext

export function createRemote(kind: string): Remote {
  const object = ++objectCount
  const listeners: Listeners = new Map()
  remotes.set(object, listeners)
  post({ type: 'create', object, kind })

  return {
    call(operation, ...args) {
      if (!remotes.has(object)) return Promise.reject(new Error(`"${operation}" was called after the release`))
      return new Promise((resolve, reject) => {
        const id = ++callCount
        pendingCalls.set(id, { resolve, reject })
        try {
          if (!post({ type: 'call', id, object, operation, args })) throw connectionEnded()
        } catch (error) {
          pendingCalls.delete(id)
          reject(error as Error)
        }
      })
    },
    on(event, listener) {
      listeners.set(event, [...(listeners.get(event) ?? []), listener])
    },
    release() {
      if (remotes.delete(object)) post({ type: 'release', object })
    },
  }
}

/**
 * The host ends a connection that brings too large a message, and every link to an instrument with it. All pieces are
 * sent at once, so that no later write comes between them.
 */
export async function writeInPieces(bytes: Uint8Array, write: (piece: Uint8Array) => Promise<unknown>): Promise<void> {
  if (!(bytes.length > largestPieceBytes)) return void (await write(bytes))
  const writes: Promise<unknown>[] = []
  for (let start = 0; start < bytes.length; start += largestPieceBytes) {
    writes.push(write(bytes.subarray(start, start + largestPieceBytes)))
  }
  await Promise.all(writes)
}

/** False when the host is gone and nobody will ever read the message. */
function post(message: PageMessage): boolean {
  socket ??= connect()
  if (queue) return queue.push(encodeFrame(message)) > 0
  if (socket.readyState !== WebSocket.OPEN) return false
  socket.send(encodeFrame(message, frameRoom))
  return true
}

function connect(): WebSocket {
  queue = []
  const connection = new WebSocket(`ws://${location.host}/channel`, ['bridge', getBoot().token])
  connection.binaryType = 'arraybuffer'
  connection.onopen = () => {
    queue?.forEach(frame => connection.send(frame))
    queue = undefined
  }
  connection.onmessage = event => {
    const bytes = new Uint8Array(event.data as ArrayBuffer)
    inbox.push(...(decodeFrames(bytes) as HostMessage[]), { type: 'taken', bytes: bytes.length })
    if (!isPumping) receiveNext()
  }
  // What had come before is still delivered first.
  connection.onclose = () => {
    inbox.push({ type: 'end' })
    if (!isPumping) receiveNext()
  }
  return connection
}

/**
 * One message a task: whoever awaited a reply or an event must have gone on, and added its next listener, before the
 * message after it is delivered. Several may have come together.
 */
function receiveNext(): void {
  const message = inbox[deliveredCount++]
  isPumping = deliveredCount < inbox.length
  if (isPumping) pump.port2.postMessage(undefined)
  if (!isPumping || deliveredCount === removalCount) {
    inbox.splice(0, deliveredCount)
    deliveredCount = 0
  }
  receive(message)
}

function receive(message: Incoming): void {
  if (message.type === 'end') return abandon()
  if (message.type === 'taken') return countTaken(message.bytes)
  if (message.type === 'event') {
    emit(remotes.get(message.object), message.name, message.args)
    return
  }
  const call = pendingCalls.get(message.id)
  pendingCalls.delete(message.id)
  if (message.error) call?.reject(buildError(message.error))
  else call?.resolve(message.value)
}

function countTaken(bytes: number): void {
  takenBytes += bytes
  if (takenBytes < reportAfterBytes) return
  post({ type: 'taken', bytes: takenBytes })
  takenBytes = 0
}

function emit(listeners: Listeners | undefined, event: string, args: unknown[]): void {
  for (const listener of listeners?.get(event) ?? []) {
    try {
      listener(...args)
    } catch (error) {
      // One listener's fault must not keep the event from the others; the browser still reports it.
      reportError(error)
    }
  }
}

function abandon(): void {
  queue = undefined
  const error = connectionEnded()
  const calls = [...pendingCalls.values()]
  pendingCalls.clear()
  calls.forEach(call => call.reject(error))
  for (const listeners of [...remotes.values()]) {
    emit(listeners, 'error', [error])
    emit(listeners, 'close', [])
  }
}

function connectionEnded(): Error {
  return new Error('The connection to the host has ended')
}
