import { describe, expect, it } from 'vitest'
import { attachmentPrefix, prepareHelpArticleBodies } from './article-bodies'
import { readArticles } from './help-article'
import { hasLoneArticle, listHelpEntries, type HelpEntry } from './help-entries'
import { parseHelpLabels } from './help-labels'
import { helpLabelsForPage } from './page-labels'

/** Each is titled by its labels. */
const makeArticles = (...labels: string[]) =>
  readArticles(
    Object.fromEntries(labels.map((label, index) => [index, `---\ntitle: ${label}\nlabels: ${label}\n---\nText`])),
    names => [names],
  )

const outline = (entry: HelpEntry): unknown =>
  entry.kind === 'article' ? entry.name : { [entry.name]: entry.entries.map(outline) }

describe('the entries of the guide', () => {
  const articles = makeArticles('depth, other', 'Waves_power', 'Avg_Waves_power', 'Waves_Raw__rate', 'Waves_size')

  it.each([
    [['depth', 'other', 'depth'], undefined, ['depth, other', 'depth, other']],
    [['welm+ondrel/depth'], 'ONDREL Profiler', ['depth, other']],
    [['welm+ondrel/depth'], 'Pellix 2', []],
    [['welm/depth', '/depth'], undefined, []],
    [['Avg_Waves_power'], undefined, [{ Waves: ['Waves_power', 'Avg_Waves_power'] }, { Avg: ['Avg_Waves_power'] }]],
    [['Empty_none', 'welm/noGroup:Waves_size'], 'Welm', ['Waves_size', { Empty: [] }]],
    [['Waves_Raw__rate', 'Waves_size'], undefined, [{ Waves: ['Waves_size', { Raw: ['Waves_Raw__rate'] }] }]],
    [['Waves__rate', 'Waves_Raw__'], undefined, []],
  ])('of %j with the instrument %s', (labels, name, expected) => {
    expect(listHelpEntries(articles, parseHelpLabels(labels, name)).map(outline)).toEqual(expected)
  })

  it.each([
    [['depth', 'Waves_Raw__rate'], true],
    [['depth', 'noGroup:Waves_size'], false],
    [['depth', 'Waves_size'], false],
  ])('%j has a lone article: %s', (labels, expected) => {
    expect(hasLoneArticle(articles, parseHelpLabels(labels))).toBe(expected)
  })
})

it.each([
  ['streamingData', 'Df7Sensor', 'velocityData'],
  ['streamingData', 'EchoSounder', 'streamingData'],
  ['dataRetrieval', 'PressureOffset', 'dataRetrieval'],
  ['maintenance', 'OrvexFirmware', 'firmware'],
  ['', 'OrvexFirmware', undefined],
  ['planningPage', '', undefined],
])('the help of page "%s", part "%s" begins with %s', (helpIndex, subIndex, first) => {
  expect(helpLabelsForPage(helpIndex, subIndex)[0]).toBe(first)
})

it('takes pictures of the support centre from the local folder, and leaves other articles alone', () => {
  const [article] = makeArticles('depth')
  const local = { ...article, body: '<img src="images/zendesk/1/cells.png" alt="Cells">' }
  const fetched = { ...article, body: `<a target="_self"><img src="${attachmentPrefix()}7" alt="tilt.png"></a>` }
  const [same, prepared] = prepareHelpArticleBodies([local, fetched], 'images/')
  expect(same).toBe(local)
  expect(prepared.body).toBe('<a target="_blank"><img src="images/7/tilt.png"></a>')
})

it('reads an article saved with CR LF, and names one without a header', () => {
  const read = (text: string) => readArticles({ 'a.md': text }, labels => [labels])
  expect(read('---\r\ntitle: Tilt: why\r\nlabels: a, b\r\n---\r\n*Text*')).toMatchObject([
    { name: 'Tilt: why', label_names: ['a', 'b'], body: '<p><em>Text</em></p>\n' },
  ])
  expect(() => read('Text')).toThrow('a.md')
})
