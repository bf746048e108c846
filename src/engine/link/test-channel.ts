import { connect, type Socket } from 'node:net'
import { once } from 'node:events'
import { createPeer, type Peer, type PeerScript } from '../../../simulator/peer/peer'
import { listen } from '../../../simulator/peer/lines'
import type { Channel, NetworkConnection } from './connection'

/** For tests: a connection over loopback sockets with scripted peers at its other end. */
export interface TestConnection {
  connection: NetworkConnection
  /** The far end of the command channel. */
  peer: Peer
  /** The far end of the data channel, if asked for. */
  dataPeer?: Peer
  close(): Promise<void>
}

export async function connectPeer(script: PeerScript, { withData = false } = {}): Promise<TestConnection> {
  const command = await openPair(script)
  const data = withData ? await openPair({ answer: () => undefined }) : undefined
  const sockets = [command.socket, ...(data ? [data.socket] : [])]
  return {
    connection: {
      type: 'NETWORK',
      commandConnection: createSocketChannel(command.socket),
      dataConnection: data && createSocketChannel(data.socket),
      async disconnectAll() {
        for (const socket of sockets) {
          if (socket.closed) continue
          socket.destroy()
          await once(socket, 'close')
        }
      },
    },
    peer: command.peer,
    dataPeer: data?.peer,
    async close() {
      await Promise.all([command.close(), data?.close()])
    },
  }
}

async function openPair(script: PeerScript) {
  let accept: (peer: Peer) => void
  const accepted = new Promise<Peer>(resolve => (accept = resolve))
  const line = await listen(socket => accept(createPeer(socket, script)))
  const socket = connect(line.port, '127.0.0.1')
  socket.setNoDelay(true)
  await once(socket, 'connect')
  return { socket, peer: await accepted, close: () => line.close() }
}

function createSocketChannel(socket: Socket): Channel {
  let isCancelled = false
  const readable = new ReadableStream<Uint8Array>({
    start(queue) {
      socket.on('data', chunk => {
        if (!isCancelled) queue.enqueue(chunk as Uint8Array)
      })
      socket.on('close', () => {
        try {
          queue.close()
        } catch {
          // cancelled by the reader
        }
      })
      socket.on('error', () => undefined)
    },
    cancel: () => void (isCancelled = true),
  })
  const writable = new WritableStream<Uint8Array>({
    write: chunk =>
      new Promise((resolve, reject) => socket.write(chunk, failure => (failure ? reject(failure) : resolve()))),
  })
  return { readable, writable, setDisconnectListener: listener => void socket.once('close', listener) }
}
