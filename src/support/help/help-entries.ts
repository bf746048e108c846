import type { HelpArticle } from './help-article'
import { matchesGroupLabel, matchesSubgroupLabel, type ParsedHelpLabels } from './help-labels'

/** A line of the guide: it opens to an article's body or to further lines. */
export type HelpEntry =
  { kind: 'article'; name: string; body: string } | { kind: 'group' | 'subgroup'; name: string; entries: HelpEntry[] }

/** Single topics first, then the groups. An article stands in every place that names it; a group also when empty. */
export function listHelpEntries(
  articles: readonly HelpArticle[],
  { flat, groups, subgroups }: ParsedHelpLabels,
): HelpEntry[] {
  const find = (labels: string[], matches: (first: string | undefined, label: string) => boolean): HelpEntry[] =>
    labels
      .flatMap(label => articles.filter(article => matches(article.label_names[0], label)))
      .map(({ name, body }) => ({ kind: 'article', name, body: body ?? '' }))

  function listGroup(group: string): HelpEntry {
    const labels = groups.find(([name]) => name === group)?.slice(1) ?? []
    const own = find(labels, (first, label) => matchesGroupLabel(first, group, label))
    const nested = subgroups
      .filter(({ groupName }) => groupName === group)
      .map(({ name, labels }): HelpEntry => {
        const entries = find(labels, (first, label) => matchesSubgroupLabel(first, group, name, label))
        return { kind: 'subgroup', name, entries }
      })
    return { kind: 'group', name: group, entries: [...own, ...nested] }
  }

  const groupNames = new Set([...groups.map(([name]) => name), ...subgroups.map(({ groupName }) => groupName)])
  return [...find(flat, (first, label) => first === label), ...Array.from(groupNames, listGroup)]
}

/** Subgroups do not count against it. */
export function hasLoneArticle(articles: readonly HelpArticle[], { flat, groups }: ParsedHelpLabels): boolean {
  return groups.length === 0 && articles.filter(article => flat.includes(article.label_names[0])).length === 1
}
