import { watch } from 'vue'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { features } from '../features'
import type { BootStep } from './boot-context'

/** Whoever connects again after a broken compass calibration may deploy without ever opening its page. */
export const mendUnfinishedCalibrations: BootStep = () => {
  const store = useInstrumentStore()
  watch(
    () => store.connectedTo === 'instrument' && store.eState === 'Command' && store.instrument,
    ready => ready && features.restoreCompassOffsets(),
  )
}
