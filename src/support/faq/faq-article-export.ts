/*
 * Bundles the Markdown articles as raw text and adds the FAQ label to theirs.
 */
import { readArticles } from '../help/help-article'

export const faqLabel = 'quorvaneFaq'

const files = import.meta.glob<string>('./articles/**/*.md', { query: '?raw', import: 'default', eager: true })

export const faqArticleExport = { articles: readArticles(files, labels => [[...labels, faqLabel]]) }
