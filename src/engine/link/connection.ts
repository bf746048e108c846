/** One open byte link: a serial port or a socket. */
export interface Channel {
  /** Read anew on every access: a serial port replaces its streams after a line error, and throws when it is gone. */
  readonly readable: ReadableStream<Uint8Array>
  readonly writable: WritableStream<Uint8Array>
  /** Registers the one function that is called, and not waited for, when the channel closes for whatever cause. */
  setDisconnectListener(listener: () => void): void
}

/** What the connection store opens and hands to the device. */
export type DeviceConnection = UartConnection | NetworkConnection | FileConnection

export type ConnectionType = DeviceConnection['type']

export interface UartConnection extends Closable {
  readonly type: 'UART'
  readonly commandConnection: Channel
}

export interface NetworkConnection extends Closable {
  readonly type: 'NETWORK'
  readonly commandConnection: Channel
  readonly dataConnection?: Channel
  /** The network board's own channel. */
  readonly secConnection?: Channel
}

export interface FileConnection extends Closable {
  readonly type: 'FILE'
  readonly fileConnection: ReadableStream<Uint8Array>
}

interface Closable {
  /** Closes every channel; the channels call their disconnect listeners meanwhile. */
  disconnectAll(): Promise<void>
}

/** A consumer's own copy of a byte stream; cancel `readStream` when done, or it goes on collecting. */
export interface CopyReader {
  readonly uuid: string
  readonly readStream: ReadableStream<Uint8Array>
}

export type DevicePlatform = 'orvex' | 'tessel' | 'unknown'

export interface ReplyResult {
  success: boolean
  textResponse: string
  devicePlatform: DevicePlatform
}
