// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { attachmentPrefix } from '../help/article-bodies'
import { prepareFaqArticleBody } from './faq-articles'
import { useFaqSearch } from './faq-search'

// The second article lacks the label and is dropped before the numbering, so `Compass` has id 2.
vi.mock('./faq-article-export', () => ({
  faqLabel: 'faq',
  faqArticleExport: {
    articles: [
      { title: 'Tilt', body: '<p>It disturbs the compass.</p>', label_names: ['faq'] },
      { title: 'Compass of another product', body: '', label_names: ['other'] },
      { title: 'Compass', body: '<ul><li>steel</li><li>batteries</li></ul>', label_names: ['battery', 'faq'] },
    ],
  },
}))

// `compass` puts 2 first because a hit in the label counts double. `bateries` lacks one letter,
// within the two errors that eight letters allow, while `silt` is too short for any and so misses
// `Tilt`. `ul` occurs only as a tag, which is not indexed.
it.each([
  ['compass', [2, 1]],
  ['compas', [2, 1]],
  ['bateries', [2]],
  ['dist', [1]],
  ['silt', []],
  ['ul', []],
  [' ? ', [1, 2]],
])('finds for "%s" the answers %j', (text, ids) => {
  expect(
    useFaqSearch()
      .search(text)
      .map(({ id }) => id),
  ).toEqual(ids)
})

// The last case is local already and must come out unchanged.
it.each([
  [`${attachmentPrefix('en-us/')}7/tilt.png`, 'images/zendesk/7/tilt.png'],
  [`${attachmentPrefix()}7`, 'images/zendesk/7/image.png'],
  ['images/zendesk/1/cells.jpg', 'images/zendesk/1/cells.jpg'],
])('takes the picture %s from %s', (address, local) => {
  expect(prepareFaqArticleBody(`<img src="${address}">`)).toBe(`<img src="${local}">`)
})
