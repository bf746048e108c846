/*
 * Gives a test a handle on the live Pinia stores of the running page. The object stays inside the
 * page, so a test reaches the stores through `evaluate` on the handle and sees their state at that
 * moment. The handle belongs to the document it was made in: after a reload it must be fetched
 * again.
 */
import type { JSHandle, Page } from 'playwright-core'
import type { useAppStore } from '../../src/instruments/stores/app-store'
import type { useConnectionStore } from '../../src/instruments/stores/connection-store'
import type { useInstrumentStore } from '../../src/instruments/stores/instrument-store'

export interface Stores {
  app: ReturnType<typeof useAppStore>
  connection: ReturnType<typeof useConnectionStore>
  instrument: ReturnType<typeof useInstrumentStore>
}

/** The framework leaves the running application, and with it the stores, at its element. */
export const findStores = (page: Page): Promise<JSHandle<Stores>> =>
  page.evaluateHandle(() => {
    const root = document.querySelector('#app') as unknown as {
      __vue_app__: { config: { globalProperties: { $pinia: { _s: Map<string, unknown> } } } }
    }
    // The map leads from a store's id to the store, so the names in `Stores` must equal those ids;
    // the casts keep the compiler from checking it.
    return Object.fromEntries(root.__vue_app__.config.globalProperties.$pinia._s) as unknown as Stores
  })
