import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

export interface Line {
  readonly port: number
  close(): Promise<void>
}

/** Listens on loopback and gives every connection to `onConnect`; port 0 takes any free one. */
export async function listen(onConnect: (socket: Socket) => void, port = 0): Promise<Line> {
  const sockets = new Set<Socket>()
  const server: Server = createServer(socket => {
    socket.setNoDelay(true)
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
    socket.on('error', () => undefined)
    onConnect(socket)
  })
  server.listen(port, '127.0.0.1')
  await once(server, 'listening')
  return {
    port: (server.address() as AddressInfo).port,
    async close() {
      for (const socket of sockets) socket.destroy()
      server.close()
      await once(server, 'close')
    },
  }
}

export interface SerialLine extends Line {
  /** Open this as a serial port. */
  readonly path: string
}

/** A pseudo-terminal whose far end is a connection given to `onConnect`. Needs socat. */
export async function listenOnSerialLine(onConnect: (socket: Socket) => void): Promise<SerialLine> {
  const line = await listen(onConnect)
  const folder = mkdtempSync(join(tmpdir(), 'serial-line-'))
  const path = join(folder, 'port')
  const socat = spawn('socat', [`pty,raw,echo=0,link=${path}`, `tcp:127.0.0.1:${line.port},nodelay`], {
    stdio: 'ignore',
  })
  const ended = new Promise<void>((resolve, reject) => {
    socat.on('exit', () => resolve())
    socat.on('error', reject)
  })
  const ready = async () => {
    while (!existsSync(path)) await sleep(10)
  }
  await Promise.race([ready(), ended.then(() => Promise.reject(new Error('socat ended before the line was ready')))])
  return {
    port: line.port,
    path,
    async close() {
      socat.kill()
      await ended
      await line.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
