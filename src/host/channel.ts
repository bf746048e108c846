import type { WebSocket } from 'ws'
import { decodeFrames, describeError, encodeFrame } from '@/host/frame'
import type { HostMessage, PageMessage } from '@/host/protocol'
import type { Service, ServiceFactory } from '@/host/services/service'

/** Above the first many bytes that the page has not taken yet, services stop reading; below the second they go on. */
const pauseAboveBytes = 8 * 1024 * 1024
const resumeBelowBytes = 2 * 1024 * 1024
const largestBatchBytes = 1024 * 1024

type FlowControl = Parameters<Parameters<ServiceFactory>[0]['onFlow']>[0]

interface Resource {
  /** Undefined when it could not be made; every call is then answered with the reason. */
  service?: Service
  failure?: unknown
  flow?: FlowControl
}

export interface PageChannel {
  /** Ends the connection and completes when everything that the page had opened is free again. */
  close(): Promise<void>
}

/** Serves one page: makes the resources it asks for, runs their operations, and frees them all when it is gone. */
export function serveChannel(socket: WebSocket, factories: Record<string, ServiceFactory>): PageChannel {
  const resources = new Map<number, Resource>()
  let isPaused = false
  /** Sent, but not yet worked off by the page. */
  let untakenBytes = 0
  /** What came up in one turn of the event loop travels together: the browser's cost is by message, not by byte. */
  let batch: Uint8Array[] = []
  let batchBytes = 0
  let disposal: Promise<void> | undefined

  const send = (message: HostMessage) => {
    const frame = encodeFrame(message)
    batch.push(frame)
    batchBytes += frame.length
    if (batchBytes >= largestBatchBytes) sendBatch()
    else if (batch.length === 1) setImmediate(sendBatch)
  }

  const sendBatch = () => {
    const frames = batch
    batch = []
    batchBytes = 0
    if (frames.length === 0 || socket.readyState !== socket.OPEN) return
    const bytes = frames.length === 1 ? frames[0] : Buffer.concat(frames)
    socket.send(bytes)
    untakenBytes += bytes.length
    adjustFlow()
  }

  const adjustFlow = () => {
    if (isPaused ? untakenBytes > resumeBelowBytes : untakenBytes < pauseAboveBytes) return
    isPaused = !isPaused
    for (const { flow } of resources.values()) {
      if (isPaused) flow?.pause()
      else flow?.resume()
    }
  }

  const create = (object: number, kind: string) => {
    if (resources.has(object)) throw new Error('Page used the number of a resource twice')
    const resource: Resource = {}
    resources.set(object, resource)
    try {
      if (!Object.hasOwn(factories, kind)) throw new Error(`The host has no "${kind}"`)
      resource.service = factories[kind]({
        emit: (name, ...args) => {
          if (resources.has(object)) send({ type: 'event', object, name, args })
        },
        onFlow: control => {
          resource.flow = control
          if (isPaused) control.pause()
        },
      })
    } catch (error) {
      resource.failure = error
    }
  }

  const call = async ({ id, object, operation, args }: Extract<PageMessage, { type: 'call' }>) => {
    try {
      const resource = resources.get(object)
      if (resource?.failure) throw resource.failure
      const operations = resource?.service?.operations
      if (!operations || !Object.hasOwn(operations, operation)) throw new Error(`There is no operation "${operation}"`)
      const value = await operations[operation](...(args as never[]))
      send({ type: 'reply', id, value })
    } catch (error) {
      send({ type: 'reply', id, error: describeError(error) })
    }
  }

  const receive = (message: unknown) => {
    if (!isPageMessage(message)) throw new Error('Page sent an unknown message')
    if (message.type === 'create') create(message.object, message.kind)
    else if (message.type === 'call') void call(message)
    else if (message.type === 'taken') {
      untakenBytes -= message.bytes
      adjustFlow()
    } else {
      const resource = resources.get(message.object)
      resources.delete(message.object)
      void dispose(resource?.service)
    }
  }

  const disposeAll = () => {
    disposal ??= (async () => {
      const services = [...resources.values()].map(resource => resource.service)
      resources.clear()
      await Promise.all(services.map(dispose))
    })()
    return disposal
  }

  socket.on('message', data => {
    if (disposal) return
    try {
      decodeFrames(data as Buffer, { isBorrowing: true }).forEach(receive)
    } catch (error) {
      console.error('Connection of the page refused:', error)
      socket.close(1008)
      void disposeAll()
    }
  })
  // Without a listener an error of the connection (a frame beyond the size limit, say) would end the host.
  socket.on('error', error => console.error('Connection of the page failed:', error.message))
  socket.on('close', () => void disposeAll())

  return {
    close() {
      socket.close()
      return disposeAll()
    },
  }
}

async function dispose(service: Service | undefined): Promise<void> {
  try {
    await service?.dispose()
  } catch (error) {
    console.error('A resource of the page could not be freed:', error)
  }
}

function isPageMessage(value: unknown): value is PageMessage {
  if (typeof value !== 'object' || value === null) return false
  const { type, object, kind, id, operation, args, bytes } = value as Record<string, unknown>
  if (type === 'taken') return Number.isSafeInteger(bytes)
  if (!Number.isSafeInteger(object)) return false
  if (type === 'create') return typeof kind === 'string'
  if (type === 'call') return Number.isSafeInteger(id) && typeof operation === 'string' && Array.isArray(args)
  return type === 'release'
}
