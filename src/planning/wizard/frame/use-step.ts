import { watch } from 'vue'
import { useRouter } from 'vue-router'
import { setHelpContext } from '@/components/help-context'
import { planningSteps } from '../../document/deployment'
import { usePlanningStore } from '../../store/planning-store'

/**
 * Keeps the open step, the route and the help guide together. A step is no navigation and leaves no entry in the
 * history: the route is changed in place.
 */
export function useStepInRoute(): void {
  const store = usePlanningStore()
  const { currentRoute } = useRouter()
  watch(
    () => currentRoute.value,
    ({ name, params }) => {
      if (name === 'planning') store.step = planningSteps.find(step => step === params.step) ?? 'hardware'
    },
    { immediate: true },
  )
  watch(
    () => store.step,
    step => {
      if (currentRoute.value.name === 'planning') currentRoute.value.params.step = step
    },
    { flush: 'sync' },
  )
  setHelpContext(() => ({ helpIndex: 'planningPage', subIndex: store.step }))
}
