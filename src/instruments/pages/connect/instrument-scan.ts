/*
 * Runs a timed search for instruments over the desktop bridge and keeps the hits in reactive refs.
 * scanForInstruments empties the list, waits for its discovery turn and passes onInstrumentFound
 * to discover, which holds the configurator while hits come in. Both share one AbortController for
 * each search, and stop reaches a running search through it.
 */
import { ref, shallowRef } from 'vue'
import { sleepUnlessAborted } from '@/base/timing'
import type { BridgeApi, DiscoveredInstrument } from '@/host/protocol'
import type { Translate } from '@/i18n/messages'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { takeDiscoveryTurn } from '@/instruments/transports/discovery-turn'
import { isSupported } from './discovered-instruments'

/** Long enough for two requests. */
const scanMs = 6000

/** The list of the instruments on the local network, for as long as a page shows it. */
export function createInstrumentScan(t: Translate, showAll: () => boolean) {
  const isScanning = ref(false)
  const instruments = shallowRef<DiscoveredInstrument[]>([])
  let running: AbortController | undefined

  function onInstrumentFound(entry: DiscoveredInstrument): void {
    // An instrument answers every request.
    if (instruments.value.some(({ ident }) => ident === entry.ident)) return
    // Assigns a new array because a shallowRef does not notice a push into the old one.
    if (showAll() || isSupported(entry.instrument)) instruments.value = [...instruments.value, entry]
  }

  return {
    isScanning,
    instruments,
    async scanForInstruments(): Promise<void> {
      if (isScanning.value) return
      const bridge = window.udpConfiguratorBridge
      if (!bridge) throw new Error(t('connectDevice.desktop.udpConfiguratorNotLoaded'))
      running?.abort()
      const abort = new AbortController()
      running = abort
      instruments.value = []
      isScanning.value = true
      try {
        await takeDiscoveryTurn(() => discover(bridge, onInstrumentFound, abort.signal))
      } catch (failure) {
        // A search that was stopped ends for nobody, so its failure goes to the console and not to
        // the user.
        if (abort.signal.aborted) return console.error('Could not end the search for instruments:', failure)
        reportFailure(failure, LogMap.NETWORK_UDP_FAILED, t('connectDevice.desktop.udpNotDiscoverable'))
      } finally {
        if (running === abort) isScanning.value = false
      }
    },
    /** Frees the port at once. */
    stop(): void {
      running?.abort()
    },
  }
}

async function discover(
  bridge: BridgeApi['udpConfiguratorBridge'],
  found: (discovered: DiscoveredInstrument) => void,
  signal: AbortSignal,
): Promise<void> {
  // The turn may come after stop was called; then the port is not bound at all.
  if (signal.aborted) return
  const configurator = await bridge.init()
  try {
    // The page may have gone while the port was being bound.
    if (signal.aborted) return
    await configurator.startDiscovery(found)
    await sleepUnlessAborted(scanMs, signal)
  } finally {
    // Runs after a failed start or an abort too, and disposes even if stopDiscovery rejects.
    await configurator.stopDiscovery().finally(() => configurator.dispose())
  }
}
