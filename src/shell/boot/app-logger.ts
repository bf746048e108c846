/*
 * Starts logging with what the connection and instrument stores hold.
 */
import { startLogging } from '@/instruments/logging/logger'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'

export async function appLogger(): Promise<void> {
  const connectionStore = useConnectionStore()
  const instrumentStore = useInstrumentStore()
  await startLogging({
    device: connectionStore.device,
    // Passed as functions, unlike the device, so that each call reads the store as it is then, not
    // as at boot.
    isConnected: () => connectionStore.isConnectedDevice,
    getConnectionOptions: () => connectionStore.connectionOptions,
    getInstrument: () => instrumentStore.instrument,
  })
}
