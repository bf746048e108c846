import { nextTick, shallowRef, watch, type Ref, type ShallowRef } from 'vue'
import { useTestInstrumentStore } from './test-instrument-store'

/** Follows the source, but stands still while the user has paused the page. */
export function useWhilePlaying<Value>(source: Readonly<Ref<Value>>): Readonly<ShallowRef<Value>> {
  const store = useTestInstrumentStore()
  const shown = shallowRef(source.value) as ShallowRef<Value>
  watch([source, () => store.isPaused], () => {
    if (!store.isPaused) shown.value = source.value
  })
  return shown
}

/** Calls back when the user asks for a redraw. */
export function onRedraw(redraw: () => unknown): void {
  const store = useTestInstrumentStore()
  watch(() => store.resetDashboardsSignal, redraw)
}

/** Hands a dashboard's feed every record that is shown, and begins anew with the last one on a redraw. */
export function feedDashboard<Value>(
  shown: Readonly<Ref<Value | undefined>>,
  feed: { take(value: Value): void; reset(): void },
): void {
  const take = () => shown.value && feed.take(shown.value)
  watch(shown, take, { immediate: true })
  onRedraw(async () => {
    feed.reset()
    // The old dashboard must be gone first. The next record may be minutes away.
    await nextTick()
    take()
  })
}
