// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { QInput, Quasar } from 'quasar'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { quasarOptions } from '../quasar'
import type { RailProps } from './menu-item'
import TvRailNavigationTree from './TvRailNavigationTree.vue'

const page = { render: () => null }

async function mountRail(props: RailProps) {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', component: page },
      { path: '/software', name: 'software', component: page },
    ],
  })
  // Finishes the first navigation before the rail is mounted, so that it renders at once with a
  // matched route.
  await router.push('/')
  const rail = mount(TvRailNavigationTree, { props, global: { plugins: [[Quasar, quasarOptions], router] } })
  // `captions` is a function so that each call reads the entries as they stand after the latest
  // step.
  return { rail, router, captions: () => rail.findAll('.tv-rail-item').map(item => item.text()) }
}

test('a group opens for its active entry, and is marked in its place once the user closes it', async () => {
  const group = { id: 'group', label: 'Group', subMenuItems: [{ id: 'inner', label: 'Inner' }] }
  const { rail, captions } = await mountRail({ mainMenu: [group], showSoftwareMenuItem: false, activeMenuId: 'other' })
  expect(captions()).toEqual(['Group'])
  await rail.setProps({ activeMenuId: 'inner' })
  expect(captions()).toEqual(['Group', 'Inner'])
  expect(rail.find('.q-item--active').text()).toBe('Inner')
  // The first entry is the group itself, as the captions above show; the click closes it although
  // the active entry is inside.
  await rail.find('.tv-rail-item').trigger('click')
  expect(captions()).toEqual(['Group'])
  expect(rail.find('.q-item--active').text()).toBe('Group')
})

test('a hidden entry takes its separator with it; a custom entry decides for itself', async () => {
  const { rail, captions } = await mountRail({
    showSoftwareMenuItem: false,
    headerMenu: [
      { id: 'a', label: 'A', isHidden: true, isDividerShown: true },
      {
        id: 'b',
        isHidden: true,
        ItemComponent: { props: ['isMenuMinimized', 'activeMenuId'], render: () => 'custom' },
      },
    ],
  })
  // Compared as one array, so that a failure shows the three results together. The custom entry is
  // drawn in spite of its `isHidden`.
  expect([captions(), rail.text(), rail.findAll('.q-separator').length]).toEqual([[], 'custom', 1])
})

test('the button that narrows the rail does not open the page that its entry leads to', async () => {
  const toggleIsMinimized = vi.fn<() => void>()
  const { rail, router } = await mountRail({ toggleIsMinimized })
  // The computer's clock was set back.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(1)
  // Vue stamps an event with `Date.now()` at its first handler and skips handlers further up that
  // seem to be attached later. At a time of 1 those set at mounting look later, so the button
  // cannot count on them. The native click runs its handlers before it returns, hence the clock
  // can be restored right after.
  rail.find<HTMLElement>('.q-btn').element.click()
  clock.mockRestore()
  expect(toggleIsMinimized).toHaveBeenCalledOnce()
  expect(router.currentRoute.value.path).toBe('/')
})

test('a click while a tooltip comes or goes does not keep the focus from what opens next', async () => {
  vi.useFakeTimers()
  const mainMenu = [
    { id: 'a', label: 'A' },
    { id: 'group', label: 'Group', subMenuItems: [] },
  ]
  const { rail } = await mountRail({ isMinimized: true, mainMenu })
  for (const item of rail.findAll('.tv-rail-item[aria-label]')) {
    for (const event of ['pointerenter', 'pointerleave', 'focusout']) {
      await item.trigger(event)
      await vi.advanceTimersByTimeAsync(20)
    }
  }
  // Lets whatever the tooltips still have pending run out, so that a hold on the focus after this
  // is one left behind.
  await vi.advanceTimersByTimeAsync(1000)
  // An element outside the document cannot take the focus, hence `attachTo`.
  const input = mount(QInput, { attachTo: document.body, global: { plugins: [[Quasar, quasarOptions]] } })
  // The toolkit queues focus calls while a popup holds the focus back; with a hold left over, the
  // input would not get it here.
  input.vm.focus()
  expect(document.activeElement?.tagName).toBe('INPUT')
  vi.useRealTimers()
})
