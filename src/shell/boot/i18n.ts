/*
 * Installs the message catalogue in the app, then keeps its language, the toolkit's and the
 * document's in step with the locale in the store.
 */
import { watch } from 'vue'
import { setToolkitLanguage } from '@/components/toolkit-language'
import { createAppI18n } from '@/i18n/create-i18n'
import { useAppStore } from '@/instruments/stores/app-store'
import { features } from '../features'
import type { BootContext } from './boot-context'

export { validLanguages } from '@/i18n/messages'

export function i18n({ app }: BootContext): void {
  const appStore = useAppStore()
  const catalogue = createAppI18n(appStore.locale)
  app.use(catalogue)
  app.provide(features.uiModulesI18nPlugin(catalogue), catalogue.global)

  // Runs at once as well, or the toolkit and the document would get their language only at the
  // first change.
  watch(
    () => appStore.locale,
    locale => {
      catalogue.global.locale.value = locale
      setToolkitLanguage(locale)
      // Chinese and Japanese share characters that they draw differently.
      document.documentElement.lang = locale
    },
    { immediate: true },
  )
}
