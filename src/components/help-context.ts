import { computed, toValue, triggerRef, watch, type MaybeRefOrGetter } from 'vue'
import { useRouter } from 'vue-router'

declare module 'vue-router' {
  interface RouteMeta {
    /** Topic of the help guide for the page; read `router.currentRoute.value.meta`, `useRoute()` misses the change. */
    helpIndex?: string
    /** Part of the page: a tab, a step, a view. */
    subIndex?: string
  }
}

export interface HelpContext {
  helpIndex?: string
  subIndex?: string
}

/**
 * Tells the help guide what the user has before him. Called in the set-up of a page or of a part of one; each sets only
 * the keys that it knows:
 *
 *     setHelpContext({ helpIndex: 'planning' })
 *     setHelpContext(() => ({ subIndex: activeTab.value }))
 */
export function setHelpContext(context: MaybeRefOrGetter<HelpContext>): void {
  const { currentRoute } = useRouter()
  const page = currentRoute.value.matched.at(-1)
  // Computed, and the route through a function: the signal below must not wake this or another context again, or two
  // that name the same key would take turns for ever.
  const wanted = computed(() => toValue(context))
  // A navigation that only changes a parameter keeps the page but brings an empty meta record.
  watch(
    [() => currentRoute.value, wanted],
    ([route, keys]) => {
      if (route.matched.at(-1) !== page) return
      Object.assign(route.meta, keys)
      triggerRef(currentRoute)
    },
    { immediate: true },
  )
}
