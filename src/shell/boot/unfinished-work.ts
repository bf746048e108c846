import { watch } from 'vue'
import { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useOwedSettings } from '@/instruments/running-work/owed-settings'
import { payDebts } from '@/instruments/running-work/pay-debts'
import { useAppStore } from '@/instruments/stores/app-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { features } from '../features'

/** Whoever connects again after a broken test, calibration or upgrade, say, may deploy without ever opening their pages. */
export function mendUnfinishedWork(): void {
  const appStore = useAppStore()
  const store = useInstrumentStore()
  watch(
    // An upgrade that goes on after the reboot has the instrument for itself.
    () => store.readiness === 'ready' && !appStore.isUpdatingFw && store.instrument,
    async instrument => {
      // One that was measuring is in command mode before it is read, and is shown anew afterwards.
      if (!(instrument instanceof OrvexInstrument) || !instrument.isInitialized) return
      if (useOwedSettings().isInHand(instrument)) return
      await payDebts(instrument)
      await features.settleCompassReset(instrument)
    },
  )
}
