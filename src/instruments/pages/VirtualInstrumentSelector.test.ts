// @vitest-environment happy-dom
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createPinia } from 'pinia'
import { Quasar } from 'quasar'
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { quasarOptions } from '@/components/quasar'
import { createAppI18n } from '@/i18n/create-i18n'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import VirtualInstrumentSelector from './VirtualInstrumentSelector.vue'

// Clicks the model, disconnects through the store instead of the page, and does it all again: the
// second round fails if the selector still takes the model for chosen.
it('lets the same model be chosen again after a disconnect elsewhere', async () => {
  // Serves the application's static files from disk, as there is no web server here.
  vi.stubGlobal('fetch', async (path: string) => new Response(await readFile(join('public', path), 'utf8')))
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:step?', name: 'planning', component: {} }],
  })
  const app = createApp(VirtualInstrumentSelector)
  app.use(createPinia()).use(Quasar, quasarOptions).use(router).use(createAppI18n())
  app.mount(document.body.appendChild(document.createElement('div')))

  const store = useInstrumentStore()
  for (let times = 0; times < 2; times++) {
    // The tree appears only after its data has loaded, so the entry is looked up until it is
    // there, and anew in each round.
    const leaf = await vi.waitUntil(() =>
      [...document.querySelectorAll<HTMLElement>('.q-tree__node-header')].find(
        ({ textContent }) => textContent === '2 MHz 500 m Gen2',
      ),
    )
    leaf.click()
    await vi.waitUntil(() => store.id === 'Ondrel Current Meter 2 MHz S2VC')
    await store.disconnect()
    // Otherwise the next round could be satisfied by the id left from this one.
    await vi.waitUntil(() => store.id === undefined)
  }
})
