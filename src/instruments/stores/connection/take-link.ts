import type { Device } from '@/engine/link/device'
import type { InstrumentConnection } from './link-state'

/** Gives an open link to the device. Fails when the connect was aborted meanwhile; the link is then closed. */
export type TakeLink = (link: InstrumentConnection, signal: AbortSignal) => Promise<void>

export function createTakeLink(device: Device, taken: (link: InstrumentConnection) => void): TakeLink {
  return async (link, signal) => {
    try {
      signal.throwIfAborted()
      await device.setConnection(link)
    } catch (failure) {
      await link.disconnectAll()
      throw failure
    }
    taken(link)
    if (signal.aborted) await device.disconnect()
    signal.throwIfAborted()
  }
}
