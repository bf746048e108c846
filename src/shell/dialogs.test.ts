// @vitest-environment happy-dom
import { createPinia } from 'pinia'
import { QDialog, Quasar } from 'quasar'
import { beforeAll, expect, it, vi } from 'vitest'
import { createApp, defineComponent, h, ref } from 'vue'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import { confirmDialog } from '@/components/confirm-dialog'
import { quasarOptions } from '@/components/quasar'
import { sleep } from '@/base/timing'
import { versionCheck } from './boot/version-dialogs'
import { features } from './features'

/**
 * The router takes its first location from this history, so the path has to be set before the app
 * uses the router.
 */
const history = createMemoryHistory()
history.replace('/start')
const router = createRouter({
  history,
  routes: [{ path: '/start', component: async () => (await sleep(50), { render: () => h('main') }) }],
})
/**
 * Using the router starts the first navigation, which stays open for the 50 ms that the page takes
 * to load.
 */
const app = createApp(RouterView).use(createPinia()).use(Quasar, quasarOptions).use(router)

beforeAll(() => void app.mount(document.body.appendChild(document.createElement('div'))))

/**
 * Tries again until a button has exactly this text, because a dialog is rendered some time after
 * it is asked for.
 */
const findButton = (label: string) =>
  vi.waitUntil(() => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === label))

it('keeps the release log open through the first navigation', async () => {
  const acknowledge = vi.fn()
  const ReleaseLogDialog = defineComponent({
    props: { newVersion: Boolean },
    setup(props) {
      const dialog = ref<QDialog>()
      return () =>
        h(QDialog, { ref: dialog, modelValue: true, onHide: acknowledge }, () => [`What is new: ${props.newVersion}`])
    },
  })
  // Has the shape of a dynamic import: a promise of a module with a default export.
  features.ReleaseLogDialog = async () => ({ default: ReleaseLogDialog })
  await versionCheck({ app, router })
  await expect.poll(() => document.body.textContent).toContain('What is new')
  // Longer than the page takes to load, so a navigation still under way would have closed the
  // dialog by now.
  await sleep(100)
  expect(document.body.textContent).toContain('What is new: true')
  expect(acknowledge).not.toHaveBeenCalled()
})

// The two rows share no label, so a button left over from the first dialog can't be taken for one
// of the second.
it.each([
  ['Erase', 'Keep', 'Erase', true],
  ['Format', 'Leave', 'Leave', false],
])('asks "%s" or "%s"', async (okLabel, cancelLabel, pressed, expected) => {
  const answer = confirmDialog('Recorder', 'All data is lost.', okLabel, cancelLabel)
  const button = await findButton(pressed)
  button?.click()
  expect(await answer).toBe(expected)
})
