// @vitest-environment happy-dom
import { createPinia } from 'pinia'
import { createPersistedState } from 'pinia-plugin-persistedstate'
import { Dark } from 'quasar'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { logger } from '@/instruments/logging/logger'
import { useAppStore } from './app-store'

/** A fresh start of the application in a window of this width. */
function start(innerWidth = 1920) {
  Object.assign(window, { innerWidth })
  const pinia = createPinia()
  createApp({}).use(pinia.use(createPersistedState()))
  return useAppStore(pinia)
}

/** The stores of earlier starts listen as well, but each changes only itself. */
function press(code: string, modifiers: KeyboardEventInit = {}) {
  const event = new KeyboardEvent('keydown', { code, cancelable: true, ...modifiers })
  window.dispatchEvent(event)
  return event
}

beforeEach(() => localStorage.clear())

test('preferences survive a restart, modes and an open command line do not', async () => {
  const first = start()
  const insight = vi.spyOn(logger, 'genericInsight')
  Object.assign(first, { theme: 'dark', locale: 'de', showAdvanced: true })
  first.privacyState = { version: 1, reviewed: true, date: new Date(5) }
  first.toggleCommandLineTool()
  expect(insight).toHaveBeenCalledExactlyOnceWith('Using feature', {
    name: 'CommandLineTool',
    function: 'toggleCommandLineTool',
  })
  expect(first.seenLatestReleaseLog()).toBe(false)
  first.acknowledgeLatestReleaseLog()
  await nextTick()
  expect(Dark.isActive).toBe(true)

  const second = start()
  expect(second).toMatchObject({ theme: 'dark', locale: 'de', showAdvanced: false, rightDrawerStatus: 'closed' })
  expect(second.privacyState).toEqual({ version: 1, reviewed: true, date: new Date(5) })
  expect(second.seenLatestReleaseLog()).toBe(true)
})

test('shortcuts switch the modes and the help guide', () => {
  const store = start()
  const chord = { ctrlKey: true, altKey: true }
  press('KeyN', chord)
  press('KeyD', chord)
  press('KeyD', chord)
  press('KeyN')
  expect(store).toMatchObject({ showAdvanced: true, showDeveloper: false, rightDrawerStatus: 'helpGuide' })
  expect(press('F1', chord).defaultPrevented).toBe(false)
  expect(store.rightDrawerOpen).toBe(true)
  expect(press('F1').defaultPrevented).toBe(true)
  expect(store.rightDrawerStatus).toBe('closed')
  store.toggleCommandLineTool()
  press('F1')
  expect(store.rightDrawerStatus).toBe('helpGuide')
})

test.each([
  [1300, 'helpGuide', 500, true],
  [1920, 'closed', 600, false],
  [1920, 'helpGuide', 600, false],
  [1200, 'closed', 400, false],
] as const)('a window of %i pixels with the drawer %s', async (width, status, drawerWidth, isMinimized) => {
  const store = start(width)
  if (status === 'closed') store.closeRightDrawer()
  const layout = { rightDrawerWidth: drawerWidth, isRailNavigationMinimized: isMinimized }
  expect(store).toMatchObject(layout)
  await nextTick()
  expect(start(width)).toMatchObject(layout)
})
