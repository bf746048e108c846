import { Socket } from 'node:net'
import type { ServiceFactory } from '@/host/services/service'

/** A pulled cable closes nothing, and by itself the system would ask after a silent partner only in two hours. */
const keepAliveDelayMs = 5000

/** Events: "connect", "data", "end", "error", "close". */
export const createTcpService: ServiceFactory = context => {
  const socket = new Socket()
  socket.on('connect', () => context.emit('connect'))
  socket.on('data', bytes => context.emit('data', bytes))
  socket.on('end', () => context.emit('end'))
  socket.on('error', error => context.emit('error', error))
  socket.on('close', hadError => context.emit('close', hadError))
  context.onFlow({ pause: () => socket.pause(), resume: () => socket.resume() })

  return {
    operations: {
      connect: (port: number, host: string) => void socket.connect(port, host),
      /** Completes when the system took the bytes. */
      write: (bytes: Uint8Array) =>
        new Promise<void>((resolve, reject) => {
          socket.write(bytes, error => (error ? reject(error) : resolve()))
        }),
      setEncoding: (encoding: BufferEncoding) => void socket.setEncoding(encoding),
      setKeepAlive: (enable: boolean) => void socket.setKeepAlive(enable, keepAliveDelayMs),
      destroy: (error?: Error) => void socket.destroy(error),
    },
    dispose: () => void socket.destroy(),
  }
}
