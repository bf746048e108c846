import { createPinia } from 'pinia'
import { createPersistedState } from 'pinia-plugin-persistedstate'
import { Quasar } from 'quasar'
import { createApp } from 'vue'
import { createRouter, createWebHashHistory } from 'vue-router'
import { quasarOptions } from '@/components/quasar'
import '@/components/theme'
import App from './App.vue'
import { appLogger } from './boot/app-logger'
import type { BootStep } from './boot/boot-context'
import { nameDialogs } from './boot/dialog-names'
import { followWork } from './boot/follow-work'
import { i18n } from './boot/i18n'
import { catchInputSlips } from './boot/input-slips'
import { hideLinkAddresses } from './boot/link-addresses'
import { reportLostLinks } from './boot/lost-link'
import { safeHtml } from './boot/safe-html'
import { mendUnfinishedWork } from './boot/unfinished-work'
import { updateCheck, versionCheck } from './boot/version-dialogs'
import { features, type Features } from './features'
import { appRoutes } from './routes'
import { storeStorage } from './store-storage'

const bootSteps: BootStep[] = [
  appLogger,
  reportLostLinks,
  mendUnfinishedWork,
  followWork,
  i18n,
  safeHtml,
  nameDialogs,
  catchInputSlips,
  hideLinkAddresses,
  versionCheck,
  updateCheck,
]

/** All stores; one that asks for it is kept in the browser's local storage. */
export const storeContainer = createPinia().use(createPersistedState({ storage: storeStorage }))

export async function startApplication(provided: Features): Promise<void> {
  Object.assign(features, provided)
  // Addresses stay relative to the one page, so that it can be reloaded on every route.
  const router = createRouter({ history: createWebHashHistory(), routes: appRoutes })
  const app = createApp(App).use(storeContainer).use(Quasar, quasarOptions).use(router)
  // Vue would keep what no handler caught to the console; as a rejection it reaches the log.
  app.config.errorHandler = failure => void Promise.reject(failure)
  for (const step of bootSteps) {
    try {
      await step({ app, router })
    } catch (failure) {
      // Without a page the window would have no button to close it.
      console.error('A step of the start failed:', failure)
    }
  }
  app.mount('#app')
}
