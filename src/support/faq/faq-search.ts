import MiniSearch from 'minisearch'
import { getFaqArticles, type FaqEntry } from './faq-articles'

interface FaqSearch {
  allFaqs: FaqEntry[]
  /** Best first; a text without any word finds all. */
  search(text: string): FaqEntry[]
}

/** The index is made on the spot: the texts are few, and it can't get out of step with them. */
export function useFaqSearch(): FaqSearch {
  const allFaqs = getFaqArticles(false)
  const index = new MiniSearch({
    fields: ['label', 'text'],
    storeFields: ['id'],
    searchOptions: { boost: { label: 2 }, prefix: true, fuzzy: allowedTypingErrors },
  })
  index.addAll(allFaqs.map(({ id, label, rawPath }) => ({ id, label, text: toPlainText(rawPath) })))
  return {
    allFaqs,
    search: text => (/[^\s\p{P}]/u.test(text) ? index.search(text).map(({ id }) => allFaqs[id - 1]) : allFaqs),
  }
}

/** With one letter changed a short word is another word. Two swapped letters count as two errors. */
function allowedTypingErrors({ length }: string): number | false {
  if (length < 5) return false
  return length < 7 ? 1 : 2
}

function toPlainText(html: string): string {
  // The blank keeps the words of neighbouring cells and items apart.
  return new DOMParser().parseFromString(html.replaceAll('<', ' <'), 'text/html').body.textContent ?? ''
}
