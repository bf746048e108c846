import { watch } from 'vue'
import { setToolkitLanguage } from '@/components/toolkit-language'
import { createAppI18n } from '@/i18n/create-i18n'
import { useAppStore } from '@/instruments/stores/app-store'
import { features } from '../features'
import type { BootContext } from './boot-context'

export { validLanguages } from '@/i18n/messages'
export type AppI18n = ReturnType<typeof createAppI18n>

export function installI18n({ app }: BootContext): void {
  const appStore = useAppStore()
  const i18n = createAppI18n(appStore.locale)
  app.use(i18n)
  const key = features.uiModulesI18nPlugin?.(i18n)
  if (key) app.provide(key, i18n.global)

  watch(
    () => appStore.locale,
    locale => {
      i18n.global.locale.value = locale
      setToolkitLanguage(locale)
      // Chinese and Japanese share characters that they draw differently.
      document.documentElement.lang = locale
    },
    { immediate: true },
  )
}
