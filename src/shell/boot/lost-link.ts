import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { useAppStore } from '@/instruments/stores/app-store'
import { advise } from '@/instruments/stores/connection/advice'
import { useConnectionStore } from '@/instruments/stores/connection-store'

/**
 * Tells the user why his instrument is gone when he didn't disconnect it. A connect that fails says so itself, and an
 * instrument that reboots after an upgrade is looked for again.
 */
export function reportLostLinks(): void {
  const appStore = useAppStore()
  const connectionStore = useConnectionStore()
  connectionStore.device.addEventListener('DISCONNECT', ending => {
    if (ending === 'Instrument disconnected by user' || connectionStore.isConnecting || appStore.isUpdatingFw) return
    reportFailure(new Error(ending), LogMap.UNEXPECTED_DISCONNECT, advise('linkLost'))
  })
}
