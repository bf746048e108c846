import { Lang } from 'quasar'
import de from 'quasar/lang/de'
import en from 'quasar/lang/en-US'
import es from 'quasar/lang/es'
import fr from 'quasar/lang/fr'
import ja from 'quasar/lang/ja'
import pt from 'quasar/lang/pt-BR'
import zh from 'quasar/lang/zh-CN'
import type { Language } from '@/i18n/messages'

const toolkitLanguagePacks = { de, en, es, fr, ja, pt, zh }

/** For the texts that the toolkit brings itself: months and week days, the buttons of its dialogs, the foot of tables. */
export function setToolkitLanguage(language: Language): void {
  // The toolkit's types of its tables and of this call differ in an optional argument.
  Lang.set(toolkitLanguagePacks[language] as Parameters<typeof Lang.set>[0])
}
