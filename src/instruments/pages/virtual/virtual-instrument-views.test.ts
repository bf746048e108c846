// @vitest-environment happy-dom
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createPinia } from 'pinia'
import { Dialog, Quasar } from 'quasar'
import { beforeAll, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { quasarOptions } from '@/components/quasar'
import { createAppI18n } from '@/i18n/create-i18n'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import LoadInstrumentDialog from './LoadInstrumentDialog.vue'
import VirtualInstrumentSelector from './VirtualInstrumentSelector.vue'

// Mounted once for all tests here, so the stores and the page keep their state from one test to
// the next. Requests are answered from the `public` folder, relative to the directory in which the
// tests are started.
beforeAll(() => {
  vi.stubGlobal('fetch', async (path: string) => new Response(await readFile(join('public', path), 'utf8')))
  const routes = [{ path: '/:step?', name: 'planning', component: {} }]
  const app = createApp(VirtualInstrumentSelector)
  app.use(createPinia()).use(Quasar, quasarOptions).use(createAppI18n())
  app.use(createRouter({ history: createMemoryHistory(), routes }))
  app.mount(document.body.appendChild(document.createElement('div')))
})

/**
 * Polls until such an element is there, since lists and trees appear only after files or folders
 * have been read. It compares the end of the text, so that anything shown before the label does no
 * harm.
 */
const find = (selector: string, text: string) =>
  vi.waitUntil(() =>
    [...document.querySelectorAll<HTMLElement>(selector)].find(({ textContent }) => textContent.endsWith(text)),
  )

it('lets the same model be chosen again after a disconnect elsewhere', async () => {
  const store = useInstrumentStore()
  // The second round is the real test: if the leaf stayed selected after the disconnect, clicking
  // it again might choose nothing and the wait for the id would time out.
  for (let times = 0; times < 2; times++) {
    const leaf = await find('.q-tree__node-header', '2 MHz 500 m Gen2')
    leaf.click()
    await vi.waitUntil(() => store.id === 'Ondrel Current Meter 2 MHz S2VC')
    await store.disconnect()
    // The next click must not come before the store has let go of the instrument, or the wait for
    // its id could be met by the earlier one.
    await vi.waitUntil(() => store.id === undefined)
  }
})

it('opens a folder once with a double-click', async () => {
  const createFolder = (name: string, ...content: object[]) => ({
    kind: 'directory',
    name,
    requestPermission: async () => 'granted',
    async *values() {
      yield* content
    },
  })
  const folder = createFolder('top', createFolder('middle', createFolder('inner')))
  // The test presses nothing to choose a folder: the dialog's list comes from this stub.
  vi.stubGlobal('showDirectoryPicker', async () => folder)
  Dialog.create({ component: LoadInstrumentDialog })
  // `detail` is the browser's count of clicks in a row: 1 for a single click, 2 for the second
  // click of a double-click.
  const click = (element: HTMLElement, detail: number) =>
    element.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }))
  click(await find('.q-item', 'middle'), 1)
  await find('.q-item', 'inner')
  // After `middle` has opened, ".." lies in the new list and may be under the pointer when the
  // second click arrives. That click must not lead back up.
  click(await find('.q-item', '..'), 2)
  // Gives a wrongly started opening time to finish. The list would then show `middle` in place of
  // `inner`.
  await new Promise(resolve => setTimeout(resolve))
  expect(document.querySelector('.q-list')?.textContent).toContain('inner')
})
