import { once } from 'node:events'
import { duplexPair, type Duplex } from 'node:stream'
import { onTestFinished, vi } from 'vitest'
import { createPeer, type Peer, type PeerScript } from '../../../simulator/peer/peer'
import type { Channel, NetworkConnection } from './connection'

/** For tests: a connection over lines in memory with scripted peers at its other end. */
export interface TestConnection {
  connection: NetworkConnection
  /** The far end of the command channel. */
  peer: Peer
  /** The far end of the data channel, if asked for. */
  dataPeer?: Peer
  close(): Promise<void>
}

/**
 * Until the test ends, time is fake and jumps to the next timer whenever nothing else is left to do. A peer's delay
 * and a time-out then come in the order of their numbers, however busy the machine is. Wait with `sleep` then, and
 * for nothing real: while a file is read or `vi.waitFor` pauses, any number of time-outs would pass.
 */
export function skipWaiting(): void {
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync')
  onTestFinished(() => void vi.useRealTimers())
}

export async function connectPeer(script: PeerScript, { withData = false } = {}): Promise<TestConnection> {
  const command = openLine(script)
  const data = withData ? openLine({ answer: () => undefined }) : undefined
  async function close() {
    await command.close()
    await data?.close()
  }
  return {
    connection: {
      type: 'NETWORK',
      commandConnection: command.channel,
      dataConnection: data?.channel,
      disconnectAll: close,
    },
    peer: command.peer,
    dataPeer: data?.peer,
    close,
  }
}

function openLine(script: PeerScript) {
  const [near, far] = duplexPair()
  near.once('close', () => far.destroy())
  far.once('close', () => near.destroy())
  return {
    channel: createChannel(near),
    peer: createPeer(far, script),
    async close() {
      if (!near.closed) await once(near.destroy(), 'close')
    },
  }
}

function createChannel(end: Duplex): Channel {
  let isCancelled = false
  const readable = new ReadableStream<Uint8Array>({
    start(queue) {
      end.on('data', chunk => {
        if (!isCancelled) queue.enqueue(chunk as Uint8Array)
      })
      end.on('close', () => {
        try {
          queue.close()
        } catch {
          // cancelled by the reader
        }
      })
      end.on('error', () => undefined)
    },
    cancel: () => void (isCancelled = true),
  })
  const writable = new WritableStream<Uint8Array>({
    write: chunk =>
      new Promise((resolve, reject) => end.write(chunk, failure => (failure ? reject(failure) : resolve()))),
  })
  return { readable, writable, setDisconnectListener: listener => void end.once('close', listener) }
}
