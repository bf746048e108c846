/*
 * Opens a network link with the host name and UDP choice held in the link state, then hands it to
 * the device. Its options are recorded only after `takeLink` has succeeded, so a failed attempt
 * leaves the previous ones in place.
 */
import type { NetworkConnector, NetworkDeviceConnection } from '@/instruments/transports/network-transport'
import type { LinkState } from './link-state'
import type { TakeLink } from './take-link'

interface NetworkStep {
  state: LinkState
  network: NetworkConnector
  takeLink: TakeLink
}

export async function connectNetwork(
  { state, network, takeLink }: NetworkStep,
  instrumentType: string | undefined,
  signal: AbortSignal,
): Promise<NetworkDeviceConnection | undefined> {
  const link = await network.connect({
    host: state.networkHostName.value,
    useUdpData: state.isUsingUDP.value,
    instrumentType,
  })
  signal.throwIfAborted()
  if (!link) return undefined
  await takeLink(link, signal)
  state.desktopNetworkOptions.value = link.connectOptions
  return link
}
