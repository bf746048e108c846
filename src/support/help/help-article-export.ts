import { readArticles } from './help-article'

const files = import.meta.glob<string>('./articles/**/*.md', { query: '?raw', import: 'default', eager: true })

// The guide places a record by its first label alone, so a text for two places makes two records.
const articles = readArticles(files, labels => labels.map(label => [label]))

export const helpArticleExport = {
  count: articles.length,
  next_page: null,
  page: 1,
  page_count: 1,
  per_page: articles.length,
  previous_page: null,
  articles: articles.map(article => ({ ...article, user_segment_ids: [] })),
}
