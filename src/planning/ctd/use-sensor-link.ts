import { onScopeDispose, shallowReactive } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { mayLeave } from '@/instruments/running-work/may-leave'
import { useAppStore } from '@/instruments/stores/app-store'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import type { SerialConnectOptions, SerialStreamConnection } from '@/instruments/transports/serial-transport'

/** One opening of the sensor's port. */
export interface OpenConnection {
  port: SerialStreamConnection
  /** Fires when this opening ends, for whatever cause: all that works on it stops then. */
  closed: AbortSignal
}

/** The page's way to the sensor. It ends with the page. */
export interface SensorLink {
  connection: OpenConnection | undefined
  /** From the click until the sensor's configuration has been read. */
  isConnecting: boolean
  isConnected: boolean
  /** Never fails: the user has been told. Outside the desktop shell the platform asks for the port. */
  connect(portId?: string): Promise<void>
  /** The connection is forgotten at once; closing its port takes a second more. */
  disconnect(): Promise<void>
}

const lineSettings: SerialConnectOptions = { baudRate: 9600, dataBits: 8, stopBits: 1, parity: 'none', autoBaud: false }

export function useSensorLink(): SensorLink {
  const { isDesktop } = useAppStore()
  const connectionStore = useConnectionStore()
  const serial = connectionStore.serialUtilityFunctions
  const link = shallowReactive<SensorLink>({
    connection: undefined,
    isConnecting: false,
    isConnected: false,
    connect,
    disconnect,
  })
  let current: AbortController | undefined
  onScopeDispose(() => void disconnect())
  return link

  async function connect(portId = ''): Promise<void> {
    if (current) return
    current = new AbortController()
    const closed = current.signal
    link.isConnecting = true
    try {
      const port = await openPort(portId, closed)
      if (closed.aborted) await port?.disconnect()
      else if (port) setConnection({ port, closed })
      else await disconnect()
    } catch (failure) {
      if (closed.aborted) return
      reportFailure(failure, LogMap.CTD_CONNECT_ERROR, 'Error when connecting to CTD sensor')
      await disconnect()
    }
  }

  /** Gives nothing when the user chose no port, or keeps the instrument's link. */
  async function openPort(portId: string, closed: AbortSignal): Promise<SerialStreamConnection | undefined> {
    const port = await (isDesktop ? serial.getDesktopPort(portId) : serial.getAndSelectPort())
    if (!port && isDesktop) throw new Error('Port is not found')
    if (!port) return undefined
    closed.throwIfAborted()
    // Only one port can be open. Closed by the transport, the instrument's link would be reported as lost.
    if (connectionStore.onUartConnection) {
      if (!(await mayLeave('link'))) return undefined
      await connectionStore.disconnect()
    }
    closed.throwIfAborted()
    const options: SerialConnectOptions = isDesktop ? lineSettings : { ...lineSettings, flowControl: 'none' }
    return (await serial.connect(port, options)).connection
  }

  function setConnection(connection: OpenConnection): void {
    link.connection = connection
    connection.port.setDisconnectListener(() => {
      if (connection.closed.aborted) return
      forget()
      const lost = new Error('The connection to the CTD sensor was lost. Check its cable, then connect again.')
      reportFailure(lost, LogMap.CTD_CONNECT_ERROR)
    })
  }

  async function disconnect(): Promise<void> {
    const port = link.connection?.port
    forget()
    await port?.disconnect().catch(failure => console.error('Could not close the port:', failure))
  }

  function forget(): void {
    current?.abort()
    current = undefined
    Object.assign(link, { connection: undefined, isConnecting: false, isConnected: false })
  }
}
