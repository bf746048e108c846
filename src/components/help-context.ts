import { toValue, triggerRef, watch, type MaybeRefOrGetter } from 'vue'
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
  // A navigation that only changes a parameter keeps the page but brings an empty meta record.
  watch(
    [currentRoute, () => toValue(context)],
    ([route, wanted]) => {
      const isLeft = route.matched.at(-1) !== page
      const changed = Object.entries(wanted).filter(([key, value]) => route.meta[key] !== value)
      if (isLeft || changed.length === 0) return
      Object.assign(route.meta, Object.fromEntries(changed))
      triggerRef(currentRoute)
    },
    { immediate: true },
  )
}
