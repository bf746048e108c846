/** The application's languages, in the order in which the user chooses from them. English is the fallback. */
export const validLanguages = ['en', 'de', 'fr', 'es', 'pt', 'ja', 'zh'] as const
export type Language = (typeof validLanguages)[number]

/** The translator of a message table, as `useI18n` gives it. */
export type Translate = (key: string, named?: Record<string, unknown>) => string

/** Languages of the component library's own tables; elsewhere their English text shows. */
type TvLanguage = 'en' | 'es' | 'ja' | 'pt' | 'zh'

export interface MessageGroup {
  [name: string]: string | MessageGroup
}
export type MessageTable<L extends string = Language> = Record<L, MessageGroup>
/** Texts by key, for a part of a table that stands in a file of its own. */
export type MessageRows<L extends string = Language> = Record<string, Record<L, string>>

/**
 * One table of messages per component or page, each key with all its languages side by side: a missing translation is
 * a type error. Dots in a key make groups.
 *
 *     // save-panel-messages.ts
 *     export const savePanelMessages = defineMessages({
 *       title: { en: 'Save', de: 'Speichern', fr: 'Enregistrer', es: 'Guardar', pt: 'Salvar', ja: '保存', zh: '保存' },
 *       'files.count': { en: '{count} files', ... },
 *     })
 *
 *     // SavePanel.vue
 *     const { t } = useI18n({ useScope: 'local', messages: savePanelMessages })
 *     t('title'); t('files.count', { count: 3 })
 *
 * The characters `@`, `|`, `{` and `}` are syntax in a message, and a stray `@` throws while the page renders. Write them
 * as `{'@'}`, `{'|'}`, `{'{'}`, `{'}'}`.
 */
export function defineMessages(rows: MessageRows): MessageTable {
  return buildTable(rows, validLanguages)
}

/** The same for the component library, whose tables have no German and no French. */
export function defineTvMessages(rows: MessageRows<TvLanguage>): MessageTable<TvLanguage> {
  return buildTable(rows, ['en', 'es', 'ja', 'pt', 'zh'])
}

function buildTable<L extends string>(rows: MessageRows<L>, languages: readonly L[]) {
  const table = {} as MessageTable<L>
  for (const language of languages) {
    const root: MessageGroup = {}
    for (const [key, texts] of Object.entries(rows)) insert(root, key.split('.'), texts[language])
    table[language] = root
  }
  return table
}

function insert(root: MessageGroup, path: string[], text: string) {
  let group = root
  for (const name of path.slice(0, -1)) {
    group[name] ??= {}
    group = group[name] as MessageGroup
  }
  group[path[path.length - 1]] = text
}
