// @vitest-environment happy-dom
import { readdirSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { describe, expect, it } from 'vitest'
import { faqArticleExport, faqLabel } from '../faq/faq-article-export'
import { useFaqSearch } from '../faq/faq-search'
import { helpArticleExport } from './help-article-export'
import { listHelpEntries, type HelpEntry } from './help-entries'
import { parseHelpLabels } from './help-labels'
import { helpLabelsForPage, helpRules } from './page-labels'

const { articles } = helpArticleExport
const allArticles = [...articles, ...faqArticleExport.articles]

/** No page asks for it. */
const unusedLabel = 'LogFiles'
const families = ['Ondrel Profiler', 'Welm 1 MHz', 'Pellix']

const pages = helpRules
  .flatMap(({ helpIndex = '', subIndex = [''] }) => subIndex.map(part => [helpIndex, part] as const))
  .filter(([, part]) => part !== unusedLabel)

const titlesOf = (entry: HelpEntry): string[] =>
  entry.kind === 'article' ? [entry.name] : entry.entries.flatMap(titlesOf)
const listEntries = (labels: string[], name?: string, from = articles) =>
  listHelpEntries(from, parseHelpLabels(labels, name))

describe('the help guide', () => {
  it.each([...families, '2D 400', undefined])('has an article for all that a page asks for with %s', name => {
    const isAsked = (label: string) => Object.values(parseHelpLabels([label], name)).some(list => list.length > 0)
    const asked = new Set(pages.flatMap(page => helpLabelsForPage(...page)).filter(isAsked))
    expect(asked).toContain('planAndDeploy')
    expect([...asked].filter(label => listEntries([label], name).flatMap(titlesOf).length === 0)).toEqual([])
  })

  it('shows every article somewhere', () => {
    const labels = pages.flatMap(page => helpLabelsForPage(...page))
    const hidden = articles.filter(article =>
      families.every(name => listEntries(labels, name, [article]).flatMap(titlesOf).length === 0),
    )
    expect(hidden.map(article => article.label_names)).toEqual([])
  })

  it.each(families)('never lists two articles of one title side by side with %s', name => {
    const findDoubles = (entries: HelpEntry[]): string[] => [
      ...entries.map(entry => entry.name).filter((title, index, titles) => titles.indexOf(title) < index),
      ...entries.flatMap(entry => (entry.kind === 'article' ? [] : findDoubles(entry.entries))),
    ]
    expect(pages.flatMap(page => findDoubles(listEntries(helpLabelsForPage(...page), name)))).toEqual([])
  })
})

describe('the articles of help and FAQ', () => {
  it('name buttons and fields, in bold, as they stand on the screen', () => {
    const onScreen = new Set([...listEnglishMessages(), ...listFixedTexts()])
    const names = findAll(/<strong>(.*?)<\/strong>/gs)
    expect(names.length).toBeGreaterThan(0)
    expect(names.filter(({ text }) => !onScreen.has(text))).toEqual([])
  })

  it('are found in the FAQ by the topics that they name', () => {
    const { search } = useFaqSearch()
    const missed = faqArticleExport.articles.flatMap(({ title, label_names }) =>
      label_names
        .filter(topic => topic !== faqLabel && !search(topic).some(({ label }) => label === title))
        .map(topic => [title, topic]),
    )
    expect(missed).toEqual([])
  })

  it('show the pictures that are shipped, and no others', () => {
    const folder = join(import.meta.dirname, '../../../public')
    const shipped = readdirSync(join(folder, 'images/zendesk'), { recursive: true, withFileTypes: true })
      .filter(entry => entry.isFile())
      .map(entry => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
    expect(new Set(findAll(/<img src="(.*?)"/g).map(({ text }) => text))).toEqual(new Set(shipped))
  })

  it.each([
    ['a picture without a description', /(<img (?![^>]*alt="[^"])[^>]*>)/g],
    ['a link that is neither https nor mailto', /href="(?!https:\/\/|mailto:)(.*?)"/g],
    ['the text that is replaced before they are shown', /(_self)/g],
    ['marks that were not understood', /(\*\*|\]\(|\| *-{3})/g],
  ])('are free of %s', (_, pattern) => {
    expect(findAll(pattern)).toEqual([])
  })
})

/** The pattern's first group wherever it matches, with the article's title for whoever has to mend it. */
function findAll(pattern: RegExp) {
  const characters: Record<string, string> = { '&amp;': '&', '&gt;': '>', '&lt;': '<', '&quot;': '"', '&#39;': "'" }
  return allArticles.flatMap(({ title, body }) =>
    Array.from((body ?? '').matchAll(pattern), ([, html]) => ({
      title,
      text: html.replace(/&#?\w+;/g, entity => characters[entity] ?? entity),
    })),
  )
}

function listEnglishMessages(): string[] {
  const tables = import.meta.glob<Record<string, unknown>>('../../i18n/**/*-messages.ts', { eager: true })
  const textsOf = (value: unknown): string[] => {
    if (typeof value === 'string') return [value]
    if (typeof value !== 'object' || value === null) return []
    return 'en' in value ? textsOf(value.en) : Object.values(value).flatMap(textsOf)
  }
  return textsOf(tables)
}

/** Some choices and labels are the same in all languages, and stand in the code. */
function listFixedTexts(): string[] {
  const sources = import.meta.glob<string>(
    [
      '../../instruments/planning-types/enumerations.ts',
      '../../planning/document/batteries.ts',
      '../../live/toolbar/chart-switches.ts',
      '../../data/conversion/panel/TvFileConverter.vue',
    ],
    { query: '?raw', import: 'default', eager: true },
  )
  const quoted = /(?:= |entry\()'(.+?)'|\slabel="(.+?)"/g
  return Object.values(sources).flatMap(source => Array.from(source.matchAll(quoted), match => match[1] ?? match[2]))
}
