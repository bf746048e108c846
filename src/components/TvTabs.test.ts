// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test, vi } from 'vitest'
import { quasarOptions } from './quasar'
import TvTabs from './TvTabs.vue'

/**
 * The labels equal the ids, so the texts read from the tab row can be compared with ids.
 */
const tabList = ['clock', 'firmware', 'reset'].map(id => ({ id, label: id }))
/**
 * There is no slot for `reset`; `loading` is not a tab but what the panel shows in place of a
 * hidden one.
 */
const slots = { clock: 'the clock', firmware: 'the firmware', loading: 'looking for data' }

function mountTabs(props: object = {}) {
  return mount(TvTabs, {
    props: { tabList, ...props },
    slots,
    global: { plugins: [[Quasar, quasarOptions]] },
  })
}

// The parent here never writes the emitted id back, so `activeTabId` is still `clock` when the
// status arrives. A component that applied the id again at each change of props would throw the
// user back to the clock.
test('a new status does not move the user from the tab that he picked', async () => {
  const tabs = mountTabs({ activeTabId: 'clock' })
  await tabs.findAll('.q-tab')[1].trigger('click')
  expect(tabs.emitted('update:activeTabId')).toEqual([['firmware']])
  await tabs.setProps({ tabsStatus: { clock: { isTabDisabled: true } } })
  expect(tabs.find('.q-tab-panel').text()).toBe('the firmware')
})

// Without an id the first tab is shown.
test('the shown tab follows the given id, and stays when the id is taken away', async () => {
  const tabs = mountTabs()
  expect(tabs.find('.q-tab-panel').text()).toBe('the clock')
  await tabs.setProps({ activeTabId: 'firmware' })
  await tabs.setProps({ activeTabId: undefined })
  expect(tabs.find('.q-tab-panel').text()).toBe('the firmware')
})

// The active clock is hidden, yet the panel does not move on to the firmware. With the clock gone
// from the row, index 1 is the disabled `reset`, and the click on it must emit nothing.
test('a hidden tab leaves the row and shows the loading slot; a disabled one cannot be picked', async () => {
  const tabs = mountTabs({ tabsStatus: { clock: { isTabHidden: true }, reset: { isTabDisabled: true } } })
  expect(tabs.findAll('.q-tab').map(tab => tab.text())).toEqual(['firmware', 'reset'])
  expect(tabs.find('.q-tab-panel').text()).toBe('looking for data')
  await tabs.findAll('.q-tab')[1].trigger('click')
  expect(tabs.emitted('update:activeTabId')).toBeUndefined()
})

test('the older name of the message still works, with a warning', () => {
  // The mocked return keeps the expected warning out of the test output.
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const tabs = mountTabs({ tabsStatus: { clock: { isDisabled: true, disabledMessage: ['Stop first'] } } })
  expect(tabs.find('.q-tab-panel').text()).toContain('Stop first')
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    'The prop "disabledMessage" in tabsStatus is deprecated. Use "message" instead.',
  )
  warn.mockRestore()
})
