import { isPellixType } from '@/base/network-identity'
import { sleep } from '@/base/timing'
import type { NetworkConnection } from '@/engine/link/connection'
import { createSocketTransport, type SocketTransport } from './socket-transport'
import type { StreamConnection } from './stream-connection'

export const commandPort = 9000
/** Carries commands and data of a Pellix, which has no other port. */
export const pellixCommandPort = 9001
export const dataPort = 9002
/** The network board's own port. */
export const secPort = 9003

export interface NetworkConnectOptions {
  host: string
  useUdpData: boolean
  isDrussel: false
}

export interface NetworkDeviceConnection extends NetworkConnection {
  readonly connectOptions: NetworkConnectOptions
  readonly commandConnection: StreamConnection
  readonly dataConnection?: StreamConnection
  readonly secConnection?: StreamConnection
}

interface NetworkRequest {
  host: string | undefined
  useUdpData: boolean
  /** As discovery or the form names it; decides which ports there are. */
  instrumentType?: string
}

export interface NetworkConnector {
  /**
   * Opens every port of an instrument, or none. A newer `connect` and `abort` end it: with "Connect is aborted by
   * user" while it waits, without a connection when its sockets had just opened.
   */
  connect(request: NetworkRequest): Promise<NetworkDeviceConnection | undefined>
  abort(): void
}

const pauseAfterAbortMs = 1000

/** One for the application: it keeps overlapping connects apart. */
export function createNetworkConnector(): NetworkConnector {
  let networkAbort: AbortController | undefined

  return {
    async connect({ host, useUdpData, instrumentType }) {
      if (!window.socketBridge) throw new Error('The socket bridge is not loaded')
      networkAbort?.abort()
      // Made before the pause, so that whatever comes during it finds this connect.
      const abort = new AbortController()
      networkAbort = abort
      await sleep(pauseAfterAbortMs)
      if (!host) throw new Error('No network host name found')

      const connectOptions: NetworkConnectOptions = { host, useUdpData, isDrussel: false }
      const transports: SocketTransport[] = []
      let closedPort: number | undefined
      const open = async (protocol: 'tcp' | 'udp', port: number) => {
        const transport = createSocketTransport(protocol)
        transports.push(transport)
        const connection = await transport.connect(host, port, abort.signal)
        // Until the device listens itself: a port that serves somebody else may accept and close while others still open.
        connection.setDisconnectListener(() => (closedPort = port))
        return connection
      }
      const closeAll = async () => {
        await Promise.allSettled(transports.map(transport => transport.disconnect()))
      }
      try {
        const [commandConnection, dataConnection, secConnection] = isPellixType(instrumentType)
          ? [await open('tcp', pellixCommandPort)]
          : await Promise.all([
              open('tcp', commandPort),
              open(useUdpData ? 'udp' : 'tcp', dataPort),
              open('tcp', secPort),
            ])
        if (abort.signal.aborted) {
          await closeAll()
          return undefined
        }
        if (closedPort !== undefined) throw new Error(`${host}:${closedPort} closed the connection`)
        return {
          type: 'NETWORK',
          connectOptions,
          commandConnection,
          dataConnection,
          secConnection,
          disconnectAll: closeAll,
        }
      } catch (failure) {
        // A port left open would refuse the next connect.
        await closeAll()
        throw failure
      } finally {
        if (networkAbort === abort) networkAbort = undefined
      }
    },
    abort: () => networkAbort?.abort(),
  }
}
