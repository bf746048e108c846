/*
 * Builds a flat table in all seven languages, read through keys such as `t('faq-and-support')`.
 */
import { defineMessages } from '../messages'

/**
 * Only dots split a key. The hyphens stay part of the name and are the reason for the quotes.
 */
export const faqDialogMessages = defineMessages({
  'faq-and-support': {
    en: 'FAQ & Support',
    de: 'Häufige Fragen & Support',
    fr: 'FAQ et assistance',
    es: 'Preguntas frecuentes y soporte',
    pt: 'Perguntas frequentes e suporte',
    ja: 'よくある質問とサポート',
    zh: '常见问题与支持',
  },
  'empty-result': {
    en: 'The search gave an empty result',
    de: 'Die Suche ergab keine Treffer',
    fr: 'La recherche n’a donné aucun résultat',
    es: 'La búsqueda no dio resultados',
    pt: 'A pesquisa não encontrou resultados',
    ja: '検索結果はありません',
    zh: '没有搜索结果',
  },
  cancel: { en: 'Cancel', de: 'Abbrechen', fr: 'Annuler', es: 'Cancelar', pt: 'Cancelar', ja: 'キャンセル', zh: '取消' },
})
