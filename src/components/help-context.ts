import { computed, onScopeDispose, toValue, triggerRef, watch, type MaybeRefOrGetter } from 'vue'
import { useRouter, type RouteMeta } from 'vue-router'

declare module 'vue-router' {
  interface RouteMeta {
    /** Topic of the help guide for the page; read `router.currentRoute.value.meta`, `useRoute()` misses the change. */
    helpIndex?: string
    /** Part of the page: a tab, a step, a view. */
    subIndex?: string
  }
}

interface HelpContext {
  helpIndex?: string
  subIndex?: string
}

/** What the parts of a page have set in a route's meta record, the latest last. */
const contextsByMeta = new WeakMap<RouteMeta, Map<object, HelpContext>>()

/**
 * Tells the help guide what the user has before him. Called in the set-up of a page or of a part of one; each sets only
 * the keys that it knows, and takes them with it when it goes:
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
  watch([() => currentRoute.value, wanted], ([, keys]) => publish(keys), { immediate: true })
  onScopeDispose(() => publish(undefined))

  function publish(keys: HelpContext | undefined): void {
    const { matched, meta } = currentRoute.value
    if (matched.at(-1) !== page) return
    const contexts = contextsByMeta.get(meta) ?? new Map<object, HelpContext>()
    contextsByMeta.set(meta, contexts)
    contexts.delete(wanted)
    if (keys) contexts.set(wanted, keys)
    delete meta.helpIndex
    delete meta.subIndex
    Object.assign(meta, ...contexts.values())
    triggerRef(currentRoute)
  }
}
