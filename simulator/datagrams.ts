import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'

export interface DatagramSender {
  /** Sends to everybody who listens; tells whether there was somebody. */
  send(records: Buffer[]): boolean
  close(): Promise<void>
}

/**
 * Sends data from a port of this computer. Applications only listen and never write there, so the instrument looks in the
 * system's own table for sockets that are connected to its port. Only Linux has one: elsewhere nobody gets datagrams.
 */
export async function openDatagramSender(port: number, address: string): Promise<DatagramSender> {
  const socket = createSocket('udp4')
  socket.on('error', () => undefined)
  socket.bind(port, address)
  await once(socket, 'listening')
  let listeners: Listener[] = []
  let lookedMs = -Infinity
  return {
    send(records) {
      if (Date.now() - lookedMs > 500) {
        listeners = findListeners(port, address)
        lookedMs = Date.now()
      }
      for (const listener of listeners)
        for (const record of records) socket.send(record, listener.port, listener.address)
      return listeners.length > 0
    },
    async close() {
      socket.close()
      await once(socket, 'close')
    },
  }
}

interface Listener {
  address: string
  port: number
}

const table = '/proc/net/udp'

/** Lines like `12: 0100007F:C350 0100007F:232A 01 ...`: local and remote address, last byte first, and port. */
function findListeners(port: number, address: string): Listener[] {
  if (!existsSync(table)) return []
  const wanted = `${toHex(address.split('.').map(Number).reverse())}:${toHex([port >> 8, port & 255])}`
  return readFileSync(table, 'latin1')
    .split('\n')
    .map(line => line.trim().split(/\s+/))
    .filter(([, , remote]) => remote === wanted)
    .map(([, local]) => {
      const [ip, localPort] = local.split(':')
      return { address: [...Buffer.from(ip, 'hex')].reverse().join('.'), port: parseInt(localPort, 16) }
    })
}

const toHex = (bytes: number[]) => Buffer.from(bytes).toString('hex').toUpperCase()
