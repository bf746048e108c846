import { once } from 'node:events'
import type { ConnectOverCDPTransport } from 'playwright-core'
import { WebSocket } from 'ws'

/**
 * The browser's debugger without its view of the network, which copies every message between page and host into the
 * test and leaves the page little time for anything else. Requests and responses stay unseen.
 */
export async function connectQuietly(address: string): Promise<ConnectOverCDPTransport> {
  // Who listens to a message must be able to prepare for the next one.
  const socket = new WebSocket(address, { perMessageDeflate: false, maxPayload: 0, allowSynchronousEvents: false })
  await once(socket, 'open')
  const transport: ConnectOverCDPTransport = {
    send(message) {
      const { method } = message as { method: string }
      socket.send(JSON.stringify(method === 'Network.enable' ? { ...message, method: 'Network.disable' } : message))
    },
    close: () => socket.close(),
  }
  socket.on('message', data => transport.onmessage?.(JSON.parse(String(data))))
  socket.on('close', () => transport.onclose?.())
  return transport
}
