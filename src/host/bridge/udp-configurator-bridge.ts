/*
 * Opens a configurator in the host and returns an object for finding instruments and for reading
 * and setting their IP configuration. Calls go through one helper that refuses them after dispose.
 * Found instruments come back as events to whichever callback is current.
 */
import { createRemote } from '@/host/bridge/channel'
import type { BridgeApi, DiscoveredInstrument, IpConfig } from '@/host/protocol'

export const udpConfiguratorBridge: BridgeApi['udpConfiguratorBridge'] = {
  async init() {
    const remote = createRemote('configurator')
    let isDisposed = false
    let reportFound: ((discovered: DiscoveredInstrument) => void) | undefined
    remote.on('found', discovered => reportFound?.(discovered as DiscoveredInstrument))
    try {
      await remote.call('init')
    } catch (error) {
      // The caller gets no object to dispose of when init fails, so the remote has to be freed
      // here.
      remote.release()
      throw error
    }

    async function call<T>(operation: string, ...args: unknown[]): Promise<T> {
      if (isDisposed) throw new Error('Does not have an UDP bind')
      return (await remote.call(operation, ...args)) as T
    }

    return {
      startDiscovery(found) {
        if (!isDisposed) reportFound = found
        return call('startDiscovery')
      },
      async stopDiscovery() {
        reportFound = undefined
        return isDisposed || call('stopDiscovery')
      },
      getIpconfig: ident => call<IpConfig>('getIpconfig', ident),
      setIpconfig: (ident, config) => call('setIpconfig', ident, config),
      async dispose() {
        if (isDisposed) return false
        reportFound = undefined
        // The call must start before the flag is set, because the helper checks the flag
        // synchronously and would refuse its own disposal. A second dispose returns false at once.
        const disposal = call<boolean>('dispose')
        isDisposed = true
        try {
          return await disposal
        } finally {
          remote.release()
        }
      },
    }
  },
}
