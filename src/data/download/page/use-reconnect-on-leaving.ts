import { onScopeDispose } from 'vue'
import { sleep } from '@/base/timing'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'

const untilFtpHasEndedMs = 1000

/** A Pellix2 on the network gets a fresh command link after its file server was in use. */
export function useReconnectOnLeaving(): void {
  const instrumentStore = useInstrumentStore()
  const connectionStore = useConnectionStore()
  const { instrument, onNetworkConnection } = instrumentStore
  if (!onNetworkConnection || instrument?.type !== 'pellix2') return

  onScopeDispose(async () => {
    await sleep(untilFtpHasEndedMs)
    // The user may have disconnected it, and even connected another.
    if (instrumentStore.instrument !== instrument || !instrumentStore.isConnectedInstrument) return
    // Whatever has begun on the next page meanwhile shows that the link serves, and would be cut.
    if (useRunningWork().all.some(({ needs }) => needs !== 'window')) return
    await connectionStore.connect('network', instrument.type)
    if (instrumentStore.isConnectedInstrument) console.log('Successfully reconnected after FTP operation')
    else console.error('Failed to reconnect after FTP: the instrument is not connected')
  })
}
