import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Duplex } from 'node:stream'
import { fileURLToPath } from 'node:url'
import { receiveAtOtherRate } from './uart'

export interface Line {
  readonly port: number
  close(): Promise<void>
}

/** Listens on loopback and gives every connection to `onConnect`; port 0 takes any free one. */
export async function listen(onConnect: (socket: Socket) => void, port = 0, host = '127.0.0.1'): Promise<Line> {
  const sockets = new Set<Socket>()
  const server: Server = createServer(socket => {
    socket.setNoDelay(true)
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
    socket.on('error', () => undefined)
    onConnect(socket)
  })
  server.listen(port, host)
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

interface SerialLine {
  /** Open this as a serial port. */
  readonly path: string
  /** Takes the port away, as pulling its adapter does. */
  close(): Promise<void>
}

/**
 * A pseudo-terminal whose far end is given to `onConnect` at once and stays the same however often the port is opened.
 * `link` names the port; its folder must exist.
 */
export async function listenOnSerialLine(onConnect: (end: SerialEnd) => void, link?: string): Promise<SerialLine> {
  const folder = link === undefined ? mkdtempSync(join(tmpdir(), 'serial-line-')) : undefined
  const path = link ?? join(folder!, 'port')
  const end = new SerialEnd(path)
  await end.ready
  onConnect(end)
  return {
    path,
    async close() {
      end.destroy()
      await end.gone
      if (folder) rmSync(folder, { recursive: true, force: true })
    },
  }
}

/** The system's own one: what version managers put in front of it starts slowly. */
const python = existsSync('/usr/bin/python3') ? '/usr/bin/python3' : 'python3'

/** The instrument's end of a serial line. Like any UART it understands only what is sent at its own rate. */
export class SerialEnd extends Duplex {
  /** The rate that the other side has set; 0 while it has the port closed. */
  hostRate = 0
  /** The instrument's own rate; undefined for an instrument that follows the other side. */
  getRate: () => number | undefined = () => undefined
  /** Until the other side closes the port, nothing that it sends arrives. */
  isDeafUntilClosed = false
  readonly ready: Promise<void>
  readonly gone: Promise<void>

  readonly #helper
  #frames: Buffer = Buffer.alloc(0)

  constructor(path: string) {
    super()
    const script = fileURLToPath(new URL('serial-line.py', import.meta.url))
    this.#helper = spawn(python, ['-IS', script, path], { stdio: ['pipe', 'pipe', 'inherit'] })
    const { stdin, stdout } = this.#helper
    stdin.on('error', () => undefined)
    stdout.on('data', (chunk: Buffer) => this.#takeFrames(chunk))
    this.gone = new Promise(resolve => {
      this.#helper.once('error', failure => this.destroy(failure))
      this.#helper.once('close', () => {
        this.destroy()
        resolve()
      })
    })
    this.ready = new Promise((resolve, reject) => {
      stdout.once('data', () => resolve())
      void this.gone.then(() => reject(new Error(`The serial line ${path} could not be made`)))
    })
    this.ready.catch(() => undefined)
  }

  override _read() {
    // Frames are pushed as they come.
  }

  override _write(chunk: Buffer, _: BufferEncoding, done: (failure?: Error | null) => void) {
    const rate = this.#findRate()
    const sent = rate === this.hostRate ? chunk : receiveAtOtherRate(chunk, rate, this.hostRate)
    if (this.#helper.stdin.write(sent)) return done()
    const goOn = () => {
      this.#helper.stdin.off('drain', goOn).off('close', goOn)
      done()
    }
    this.#helper.stdin.once('drain', goOn).once('close', goOn)
  }

  override _destroy(failure: Error | null, done: (failure?: Error | null) => void) {
    this.#helper.stdin.destroy()
    done(failure)
  }

  #findRate() {
    return this.getRate() ?? this.hostRate
  }

  #takeFrames(chunk: Buffer) {
    this.#frames = Buffer.concat([this.#frames, chunk])
    while (this.#frames.length >= 8) {
      const end = 8 + this.#frames.readUInt32LE(4)
      if (this.#frames.length < end) return
      this.hostRate = this.#frames.readUInt32LE(0)
      if (this.hostRate === 0) this.isDeafUntilClosed = false
      const isHeard = this.hostRate === this.#findRate() && !this.isDeafUntilClosed
      if (end > 8 && isHeard) this.push(this.#frames.subarray(8, end))
      this.#frames = this.#frames.subarray(end)
    }
  }
}
