import { createRemote, type Remote } from '@/host/bridge/channel'
import { windowBridge } from '@/host/bridge/host-bridge'
import type { BridgeApi } from '@/host/protocol'

type ChannelListener = (event: unknown, payload: unknown) => void

const listeners = new Map<string, ChannelListener[]>()

/** Channels on which the host takes messages; others have nobody who listens. */
const hostChannels: Record<string, (payload: unknown) => unknown> = {
  'uart-selected': portId => getChooser().call('select', portId),
  windowActions: action => windowBridge[action as keyof typeof windowBridge]?.(),
}

export const eventsBridge: BridgeApi['eventsBridge'] = {
  on(channel, listener) {
    console.log(channel)
    listeners.set(channel, [...(listeners.get(channel) ?? []), listener])
  },
  send(channel, payload) {
    console.log(channel)
    Promise.resolve(hostChannels[channel]?.(payload)).catch(error => console.error(`Message on "${channel}":`, error))
  },
}

/** Lets the page choose a port by "uart-list" and "uart-selected"; gives nothing when the request was cancelled. */
export function requestPort(): Promise<unknown> {
  return getChooser().call('requestPort')
}

let chooser: Remote | undefined

/** One for the whole page: it knows which request is pending. */
function getChooser(): Remote {
  if (chooser) return chooser
  chooser = createRemote('serial-chooser')
  chooser.on('uart-list', ports => deliver('uart-list', ports))
  return chooser
}

function deliver(channel: string, payload: unknown): void {
  for (const listener of listeners.get(channel) ?? []) {
    try {
      listener({}, payload)
    } catch (error) {
      reportError(error)
    }
  }
}
