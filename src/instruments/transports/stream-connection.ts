import type { Channel } from '@/engine/link/connection'
import type { SerialPortObject } from '@/host/protocol'
import type { SerialConnectOptions } from './serial-transport'

/** One open byte link as a transport gives it. It stands for this opening: later ones of its transport don't touch it. */
export interface StreamConnection extends Channel {
  removeDisconnectListener(): void
  /** Does nothing when this link has already ended and its transport holds another one. */
  disconnect(): Promise<void>
  /** Opens the same port or address again with the same options. */
  reconnect(signal?: AbortSignal): Promise<StreamConnection>
}

export interface SerialStreamConnection extends StreamConnection {
  reconnect(): Promise<SerialStreamConnection>
  /** Closes the port and opens it with other options. */
  changeConnectOptions(options: SerialConnectOptions): Promise<SerialStreamConnection>
  readonly rawDevice: SerialPortObject
  readonly serialPort: SerialPortObject
}
