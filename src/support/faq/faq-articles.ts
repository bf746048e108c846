/*
 * Turns the exported articles that carry the FAQ label into numbered entries, with their bodies
 * made ready for offline display unless the caller asks for the raw ones.
 */
import { attachmentPrefix, imageFolder } from '../help/article-bodies'
import { faqArticleExport, faqLabel } from './faq-article-export'

export interface FaqEntry {
  /** Counts from 1. */
  id: number
  label: string
  /** The body's HTML itself. */
  rawPath: string
}

export function getFaqArticles(keepRawBody: boolean): FaqEntry[] {
  // Numbers are given after the filter, so they have no gaps; the search relies on this when it
  // takes entry `id - 1`.
  return faqArticleExport.articles
    .filter(article => article.label_names.includes(faqLabel))
    .map(({ title, body }, index) => ({
      id: index + 1,
      label: title,
      rawPath: keepRawBody ? (body ?? '') : prepareFaqArticleBody(body ?? ''),
    }))
}

/** Makes an article from the support centre fit to be shown offline. */
export function prepareFaqArticleBody(html: string): string {
  const { body } = new DOMParser().parseFromString(html.replaceAll('_self', '_blank'), 'text/html')
  for (const image of body.querySelectorAll('img')) {
    const address = image.getAttribute('src') ?? ''
    const prefix = address.includes(attachmentPrefix('en-us/')) ? attachmentPrefix('en-us/') : attachmentPrefix()
    // An address that names no picture format gets a file name: the prefix followed by `7` becomes
    // `images/zendesk/7/image.png`.
    image.setAttribute('src', address.replace(prefix, imageFolder) + (/png|jpg/.test(address) ? '' : '/image.png'))
  }
  return body.innerHTML
}
