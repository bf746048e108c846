import { computed, shallowRef, watch, type Ref } from 'vue'
import { useAppStore } from '@/instruments/stores/app-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { usePlanningStore } from '../../store/planning-store'

/**
 * Brings the plan up for the current instrument, and again when another follows or its settings are replaced while the
 * page is shown. Until the result is true the store may still hold the plan from before. It waits while `mustWait`:
 * opening asks the instrument, which may be streaming or in the middle of a save.
 */
export function useOpenedPlan(mustWait: Readonly<Ref<boolean>>): Readonly<Ref<boolean>> {
  const appStore = useAppStore()
  const instrumentStore = useInstrumentStore()
  const store = usePlanningStore()
  const instrument = computed(() => instrumentStore.instrument)
  /** A new object whenever the plan is to be opened anew. */
  const wanted = computed(() => instrument.value && { revision: instrumentStore.settingsRevision })
  let begunFor: object | undefined
  const openedFor = shallowRef<object>()
  const isOpened = computed(() => openedFor.value !== undefined && openedFor.value === wanted.value)

  watch(
    [wanted, mustWait],
    async ([plan]) => {
      if (!plan || plan === begunFor || mustWait.value) return
      begunFor = plan
      await store.initializeDeploymentBuilder()
      if (plan !== begunFor) return
      store.refresh()
      openedFor.value = plan
    },
    { immediate: true },
  )
  watch([() => appStore.showAdvanced, () => appStore.showDeveloper], () => isOpened.value && store.refresh())

  return isOpened
}
