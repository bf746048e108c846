// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import { setHelpContext } from './help-context'

// Both calls add their part to the meta of the current route. A change of parameter reuses the
// page without running its setup again, yet brings a new route object, so the topic must be put
// there anew.
it('keeps the topic through a change of parameter, and leaves the next page alone', async () => {
  const tab = ref('clock')
  const Page = defineComponent(() => {
    setHelpContext({ helpIndex: 'maintenance' })
    setHelpContext(() => ({ subIndex: tab.value }))
    return () => h('main')
  })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/maintenance/:tab', component: Page },
      { path: '/other', component: { render: () => h('main') } },
    ],
  })
  // Stands beside the page, not within it, and so shows what the rest of the application reads
  // from the meta.
  const guide = defineComponent(() => () => JSON.stringify(router.currentRoute.value.meta))
  await router.push('/maintenance/clock')
  const wrapper = mount(() => [h(RouterView), h(guide)], { global: { plugins: [router] } })
  await nextTick()
  expect(wrapper.text()).toBe('{"helpIndex":"maintenance","subIndex":"clock"}')

  // The tab changes together with the route; the new meta must have the new `subIndex` and the
  // `helpIndex` that did not change.
  tab.value = 'reset'
  await router.push('/maintenance/reset')
  await nextTick()
  expect(wrapper.text()).toBe('{"helpIndex":"maintenance","subIndex":"reset"}')

  // Nothing of the page that was left may remain in the meta of the next route.
  await router.push('/other')
  await nextTick()
  expect(wrapper.text()).toBe('{}')
})

// The inner component is set up after its page, so its `subIndex` wins. Once it is gone the page's
// own value must return, although nothing changed in the page's getter.
it('lets the last of two that name the same part win, for as long as it is there', async () => {
  const isInnerShown = ref(true)
  const Inner = defineComponent(() => {
    setHelpContext(() => ({ subIndex: 'clock' }))
    return () => h('div')
  })
  const Page = defineComponent(() => {
    setHelpContext(() => ({ subIndex: 'maintenance' }))
    return () => isInnerShown.value && h(Inner)
  })
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: Page }] })
  await router.push('/')
  const warn = vi.spyOn(console, 'warn')
  mount(RouterView, { global: { plugins: [router] } })
  await nextTick()
  expect(router.currentRoute.value.meta).toEqual({ subIndex: 'clock' })
  isInnerShown.value = false
  await nextTick()
  expect(router.currentRoute.value.meta).toEqual({ subIndex: 'maintenance' })
  // Vue reports trouble such as endlessly repeated updates through `console.warn`.
  expect(warn).not.toHaveBeenCalled()
})
