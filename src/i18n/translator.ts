import { createAppI18n } from './create-i18n'
import type { Language, MessageTable, Translate } from './messages'

/** For texts that are put together outside of any component, in the language of that moment. */
export function createTranslator(messages: Partial<MessageTable>, locale: Language): Translate {
  const { global } = createAppI18n(locale)
  for (const [language, texts] of Object.entries(messages)) global.setLocaleMessage(language, texts)
  return (key, named = {}) => global.t(key, named)
}
