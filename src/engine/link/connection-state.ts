import type { ConnectionType } from './connection'
import { PersistedState } from './persisted-state'

export interface ConnectionStateFields {
  /** A connection is held. */
  isConnected: boolean
  connectionType: ConnectionType | undefined
  isRecording: boolean
  /** The instrument measures. Set by whoever starts and stops it; the recorder reads it. */
  isRunning: boolean
}

/** Never store it: a stored `isConnected` would come back without a link. */
export class ConnectionState extends PersistedState<ConnectionStateFields> {
  constructor() {
    super('ConnectionState', { isConnected: false, connectionType: undefined, isRecording: false, isRunning: false })
  }
}
