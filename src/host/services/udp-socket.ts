import { createSocket } from 'node:dgram'
import type { ServiceFactory } from '@/host/services/service'

/** The system drops datagrams that find no room; its own default holds only some milliseconds of a fast sender. */
const systemBufferSize = 8 * 1024 * 1024
/** How much waits here while the page is busy. A datagram has no sender that could be held back. */
const backlogLimit = 64 * 1024 * 1024
/** What a datagram costs besides its bytes; it may have none. */
const datagramOverhead = 512

/** Events: "connect", "message", "error", "close". */
export const createUdpService: ServiceFactory = context => {
  const socket = createSocket('udp4')
  let isClosed = false
  let isPaused = false
  let backlog: [Buffer, object][] = []
  let backlogSize = 0
  let droppedCount = 0

  function hold(bytes: Buffer, sender: object) {
    backlog.push([bytes, sender])
    backlogSize += bytes.length + datagramOverhead
  }

  socket.on('message', (bytes, sender) => {
    if (!isPaused) return context.emit('message', bytes, sender)
    if (backlogSize > backlogLimit) droppedCount++
    else hold(bytes, sender)
  })
  socket.on('error', error => context.emit('error', error))
  socket.on('close', () => context.emit('close'))

  context.onFlow({
    pause: () => (isPaused = true),
    resume() {
      isPaused = false
      const waiting = backlog
      backlog = []
      backlogSize = 0
      // The page may fill up again on the way; what is left then joins the backlog again, in its order.
      for (const [bytes, sender] of waiting) {
        if (isPaused) hold(bytes, sender)
        else context.emit('message', bytes, sender)
      }
      if (droppedCount) console.warn(`The page was too slow: ${droppedCount} datagrams dropped`)
      droppedCount = 0
    },
  })

  function close() {
    if (isClosed) return
    isClosed = true
    backlog = []
    socket.close()
  }

  return {
    operations: {
      connect(port: number, host: string) {
        socket.connect(port, host, (error?: Error) => {
          // A failed connect comes here and not as an event.
          if (error) return context.emit('error', error)
          try {
            socket.setRecvBufferSize(systemBufferSize)
          } catch (error) {
            console.warn('The receive buffer keeps its size:', error)
          }
          context.emit('connect')
        })
      },
      /** Completes when the system took the bytes. */
      send: (bytes: Uint8Array) =>
        new Promise<void>((resolve, reject) => {
          socket.send(bytes, error => (error ? reject(error) : resolve()))
        }),
      close,
    },
    dispose: close,
  }
}
