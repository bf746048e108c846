import { Loading } from 'quasar'
import { sleep, sleepUnlessAborted } from '@/base/timing'
import { discoverBySerialNumber, reconnectWithDiscovery } from '@/instruments/transports/discovery-reconnect'
import { takeDiscoveryTurn } from '@/instruments/transports/discovery-turn'
import type { LinkState, InstrumentConnection } from './connection/link-state'
import { reportConnectFailure } from './connection/report-connect-failure'
import { createSerialLink } from './connection/serial-step'
import { useInstrumentStore } from './instrument-store'

interface ReconnectSources {
  state: LinkState
  /** Over the network to `networkHostName`, as the kind of instrument that was connected last. */
  connectAgain(): Promise<void>
  isConnected(): boolean
  /** The link over which an instrument was last looked for. */
  getPrevConnection(): InstrumentConnection | undefined
  /** Connects the instrument again behind the serial link that it is given, or else over the network. */
  reopen(reopenPort?: () => Promise<InstrumentConnection>): Promise<void>
}

/** Until an instrument with new firmware answers again. */
const rebootMs = 20_000
const overlayDelayMs = 400

/** Connects again to the instrument that was there before. */
export function createReconnect({ state, connectAgain, isConnected, getPrevConnection, reopen }: ReconnectSources) {
  const instrumentStore = useInstrumentStore()
  const { networkHostName, isReconnecting, firmwareReconnectFailed } = state
  let expectedSerialNumber: string | undefined
  let reboot: AbortController | undefined

  async function connectNetworkAndInstrument(host?: string): Promise<boolean> {
    if (host !== undefined) networkHostName.value = host
    const before = instrumentStore.instrument
    await connectAgain()
    // A connect does not fail; what it brought is the proof.
    return isConnected() && instrumentStore.instrument !== undefined && instrumentStore.instrument !== before
  }

  async function reconnect(): Promise<void> {
    const previous = getPrevConnection()
    if (!previous) throw new Error('No previous connection found')
    if (previous.type === 'NETWORK') return reopen()
    const { commandConnection, connectOptions } = previous
    return reopen(async () => createSerialLink(state, await commandConnection.reconnect(), connectOptions))
  }

  async function reconnectRebooted(signal: AbortSignal): Promise<boolean> {
    await sleepUnlessAborted(rebootMs, signal)
    if (signal.aborted) return false
    if (getPrevConnection()?.type !== 'NETWORK') {
      await reconnect()
      return true
    }
    return reconnectWithDiscovery({
      host: networkHostName.value,
      serialNumber: expectedSerialNumber,
      connect: async host => !signal.aborted && connectNetworkAndInstrument(host),
      discover: (serialNumber, found) =>
        takeDiscoveryTurn(() => discoverBySerialNumber(serialNumber, AbortSignal.any([signal, found]))),
    })
  }

  return {
    get expectedSerialNumber() {
      return expectedSerialNumber
    },
    reconnect,

    /** For a link that ended because its instrument reboots; the instrument stays current meanwhile. */
    async reconnectAfterFirmwareUpgrade(): Promise<void> {
      const { serialNumber = -1 } = instrumentStore.instrument ?? {}
      expectedSerialNumber = serialNumber === -1 ? undefined : String(serialNumber)
      isReconnecting.value = true
      firmwareReconnectFailed.value = false
      const own = new AbortController()
      reboot = own
      const isNetwork = getPrevConnection()?.type === 'NETWORK'
      try {
        const isFound = await reconnectRebooted(own.signal)
        if (own.signal.aborted) return
        if (!isFound) throw new Error('The instrument was not found after its reboot')
        expectedSerialNumber = undefined
      } catch (failure) {
        firmwareReconnectFailed.value = isNetwork
        reportConnectFailure(failure, 'Failed to reconnect instrument')
      } finally {
        reboot = undefined
        isReconnecting.value = false
      }
    },

    /** The user disconnects while the instrument reboots. Tells whether it did. */
    abort(): boolean {
      if (!reboot) return false
      reboot.abort()
      isReconnecting.value = false
      return true
    },

    /** With an address that the user knows, after the instrument was not found. */
    async reconnectFirmwareAt(host: string): Promise<boolean> {
      isReconnecting.value = true
      let isFound = false
      try {
        isFound = await connectNetworkAndInstrument(host)
        if (isFound) expectedSerialNumber = undefined
      } catch (failure) {
        console.error('Firmware reconnect failed:', failure)
      } finally {
        firmwareReconnectFailed.value = !isFound
        isReconnecting.value = false
      }
      return isFound
    },

    /** Covers the pages while it waits the delay in ms and reconnects. */
    async reconnectOverlay(delayMs: number): Promise<void> {
      Loading.show({ delay: overlayDelayMs })
      try {
        await sleep(delayMs)
        await reconnect()
      } catch (failure) {
        reportConnectFailure(failure, 'Failed to reconnect instrument')
      } finally {
        Loading.hide()
      }
    },
  }
}
