import type { Channel } from '@/engine/link/connection'

/** One open byte link as a transport gives it. It stands for this opening: later ones of its transport don't touch it. */
export interface StreamConnection extends Channel {
  removeDisconnectListener(): void
  /** Does nothing when this link has already ended and its transport holds another one. */
  disconnect(): Promise<void>
  /** Opens the same port or address again with the same options. */
  reconnect(signal?: AbortSignal): Promise<StreamConnection>
}
