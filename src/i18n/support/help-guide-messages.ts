/*
 * Builds a table in the five languages of the component library; with German or French active, the
 * English text shows.
 */
import { defineTvMessages } from '../messages'

/**
 * The prefix puts every text in one `TvHelpGuide` group, so a general name like `title` takes no
 * top-level key when the table is merged into the global messages.
 */
export const helpGuideMessages = defineTvMessages({
  'TvHelpGuide.title': { en: 'Help', es: 'Ayuda', ja: 'ヘルプ', pt: 'Ajuda', zh: '帮助' },
  'TvHelpGuide.noArticlesFound': {
    en: 'No help or guide articles found for the current page',
    es: 'No se encontraron artículos de ayuda ni guías para esta página',
    ja: 'このページのヘルプやガイドの記事はありません',
    pt: 'Nenhum artigo de ajuda ou guia encontrado para esta página',
    zh: '未找到当前页面的帮助或指南文章',
  },
  'TvHelpGuide.defaultWarning': {
    en: 'Not all the articles are relevant for a specific instrument and application',
    es: 'No todos los artículos se aplican a un instrumento y una aplicación concretos',
    ja: '機器や用途によっては該当しない記事もあります',
    pt: 'Nem todos os artigos se aplicam a um instrumento e a uma aplicação específicos',
    zh: '并非所有文章都适用于特定的仪器和应用',
  },
})
