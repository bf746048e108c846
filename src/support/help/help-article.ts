import { marked } from 'marked'

/** An article as the maker's help centre lists it. Only the title, the labels and the body are ever shown or searched. */
export interface HelpArticle {
  id: number
  url: string
  html_url: string
  author_id: number
  comments_disabled: boolean
  draft: boolean
  promoted: boolean
  position: number
  vote_sum: number
  vote_count: number
  section_id: number
  created_at: string
  updated_at: string
  name: string
  title: string
  source_locale: string
  locale: string
  outdated: boolean
  outdated_locales: string[]
  edited_at: string
  user_segment_id: number | null
  permission_group_id: number
  content_tag_ids: string[]
  /** The first says where the help guide shows the article. */
  label_names: string[]
  /** HTML. */
  body: string | null
  user_segment_ids?: number[]
}

/**
 * The records of Markdown files, given by path, in the order of their paths. A file begins with a header:
 *
 *     ---
 *     title: Changing batteries
 *     labels: changeBatteries, Connect to Ondrel 2_changeBatteries
 *     ---
 *
 * `labelRecords` takes the file's labels and gives those of each record that is made from it.
 */
export function readArticles(
  files: Record<string, string>,
  labelRecords: (labels: string[]) => string[][],
): HelpArticle[] {
  return Object.keys(files)
    .sort()
    .flatMap(path => {
      const { title, labels, body } = parseArticleFile(path, files[path])
      return labelRecords(labels).map(labelNames => ({ title, labelNames, body }))
    })
    .map(({ title, labelNames, body }, position) => toRecord(position, title, labelNames, body))
}

function parseArticleFile(path: string, text: string) {
  const [, header = '', markdown = ''] = /^---\r?\n(.*?)\r?\n---\r?\n(.*)$/s.exec(text) ?? []
  const readField = (name: string) => new RegExp(`^${name}:(.*)$`, 'm').exec(header)?.[1].trim() ?? ''
  const title = readField('title')
  if (!title) throw new Error(`The article ${path} has no header with a title`)
  const labels = readField('labels')
    .split(',')
    .map(label => label.trim())
  return { title, labels: labels.filter(Boolean), body: marked.parse(markdown, { async: false }) }
}

/** These articles never stood on a help desk: addresses, authors, votes and times are empty. */
function toRecord(position: number, title: string, labelNames: string[], body: string): HelpArticle {
  return {
    id: position + 1,
    url: '',
    html_url: '',
    author_id: 0,
    comments_disabled: true,
    draft: false,
    promoted: false,
    position,
    vote_sum: 0,
    vote_count: 0,
    section_id: 0,
    created_at: '',
    updated_at: '',
    name: title,
    title,
    source_locale: 'en-us',
    locale: 'en-us',
    outdated: false,
    outdated_locales: [],
    edited_at: '',
    user_segment_id: null,
    permission_group_id: 0,
    content_tag_ids: [],
    label_names: labelNames,
    body,
  }
}
