import { createI18n } from 'vue-i18n'
import type { Language } from './messages'

export type AppI18n = ReturnType<typeof createAppI18n>

/** The application's message catalogue. Tables are the components' own; a text that a language lacks shows in English. */
export function createAppI18n(locale: Language = 'en') {
  return createI18n({
    legacy: false,
    globalInjection: true,
    locale,
    fallbackLocale: 'en',
    missingWarn: false,
    fallbackWarn: false,
    messages: {},
  })
}
