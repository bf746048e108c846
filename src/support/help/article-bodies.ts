import { settings } from '@/base/settings'
import type { HelpArticle } from './help-article'

export const imageFolder = 'images/zendesk/'

/** Where the support centre keeps the pictures of its articles; `locale` as in "en-us/". */
export function attachmentPrefix(locale = ''): string {
  return `${settings.supportUrl.replace(/\/$/, '')}/hc/${locale}article_attachments/`
}

/** Makes articles from the support centre fit to be shown offline; one that needs no change stays the same record. */
export function prepareHelpArticleBodies(articles: readonly HelpArticle[], imageBasePath: string): HelpArticle[] {
  const prefix = attachmentPrefix()
  return articles.map(article => {
    if (!article.body) return article
    let body = article.body.replaceAll('_self', '_blank')
    // The local file is named after the picture's alternative text, which so becomes the end of its address.
    if (body.includes(prefix)) body = body.replaceAll(prefix, imageBasePath).replaceAll('" alt="', '/')
    return body === article.body ? article : { ...article, body }
  })
}
