/*
 * Checks the table builders through a real i18n instance. Rows are built into tables, merged into
 * the global messages language by language, and read back with `t`, so key splitting, escapes and
 * fallback are tested together.
 */
import { expect, test } from 'vitest'
import { createAppI18n } from './create-i18n'
import { defineMessages, defineTvMessages } from './messages'

/**
 * In the English row each `{'…'}` yields its bare character and `{name}` the argument, hence
 * `ada@sea {x|y}`.
 */
const rows = {
  'fields.mail': {
    en: "{name}{'@'}sea {'{'}x{'|'}y{'}'}",
    de: "{name}{'@'}See",
    fr: 'mer',
    es: 'mar',
    pt: 'mar',
    ja: '海',
    zh: '海',
  },
}

test('dotted keys become groups, and escaped syntax characters are read as text', () => {
  const { t, locale, mergeLocaleMessage } = createAppI18n().global
  const messages = defineMessages(rows)
  // `Object.entries` gives plain strings; the cast only satisfies the typed parameter, and every
  // language is merged.
  for (const [language, table] of Object.entries(messages)) mergeLocaleMessage(language as 'en', table)
  expect(t('fields.mail', { name: 'ada' })).toBe('ada@sea {x|y}')
  // No second merge is needed, since all languages are already loaded.
  locale.value = 'de'
  expect(t('fields.mail', { name: 'ada' })).toBe('ada@See')
})

test('a language that a table lacks reads the English text', () => {
  const { t, mergeLocaleMessage } = createAppI18n('fr').global
  // French is active but absent here, so the lookup falls through to English.
  const messages = defineTvMessages({ start: { en: 'Start', es: 'Inicio', ja: '開始', pt: 'Início', zh: '开始' } })
  for (const [language, table] of Object.entries(messages)) mergeLocaleMessage(language as 'en', table)
  expect(t('start')).toBe('Start')
})
