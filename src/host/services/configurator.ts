import { createUdpConfigurator, type Configurator } from '@/host/discovery/configurator'
import type { IpConfig } from '@/host/protocol'
import type { ServiceFactory } from '@/host/services/service'

/** Discovery and IP configuration for a page; instruments found go to it as the event "found". */
export const createConfiguratorService: ServiceFactory = context => {
  let configurator: Promise<Configurator> | undefined
  const get = () => configurator ?? Promise.reject(new Error('Does not have an UDP bind'))

  return {
    operations: {
      async init() {
        configurator ??= createUdpConfigurator()
        await configurator
      },
      startDiscovery: async () => (await get()).startDiscovery(instrument => context.emit('found', instrument)),
      stopDiscovery: async () => (await get()).stopDiscovery(),
      getIpconfig: async (ident: number) => (await get()).getIpconfig(ident),
      setIpconfig: async (ident: number, config: IpConfig) => (await get()).setIpconfig(ident, config),
      dispose: async () => (await get()).dispose(),
    },
    async dispose() {
      // A bind that failed has nothing to free.
      await configurator?.then(
        ({ dispose }) => dispose(),
        () => undefined,
      )
    },
  }
}
