import { confirmDialog } from '@/components/confirm-dialog'
import type { Translate } from '@/i18n/messages'
import { hasWavePlan, isWaveCapableOndrel2 } from '@/instruments/planning-types/predicates'
import { usePlanningStore } from '../store/planning-store'

/** In m: further down, too little of the waves' pressure and motion arrives. */
const deepestPuvMounting = 15

/** Gives the check that precedes saves and starts; its result says whether to go on. */
export function useConfirmWavesDepth(t: Translate) {
  const planningStore = usePlanningStore()

  return async function confirmWavesDepth(): Promise<boolean> {
    const { instrument, application, environment } = planningStore.deployment.context
    const mountingDepth = Number(environment.mountingDepth.value)
    if (!(hasWavePlan(application) && isWaveCapableOndrel2(instrument) && mountingDepth > deepestPuvMounting))
      return true
    return confirmDialog(
      t('planningContent.confirm'),
      t('planningContent.confirmWavesDepth', { mountingDepth }),
      t('planningContent.yes'),
      t('planningContent.no'),
    )
  }
}
