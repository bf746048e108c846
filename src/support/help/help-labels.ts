interface HelpSubgroup {
  groupName: string
  name: string
  labels: string[]
}

export interface ParsedHelpLabels {
  flat: string[]
  /** Each is the group's name followed by its labels. */
  groups: string[][]
  subgroups: HelpSubgroup[]
}

const flatMark = 'noGroup:'

/**
 * Sorts label entries into single topics, groups and subgroups, all in the order of their first mention:
 *
 *     salinity                          a single topic
 *     Waves_cellSize                    in the group "Waves"
 *     Currents (Avg)_Waves_powerLevel   in two groups
 *     Waves_Processing__mode            in a subgroup
 *     noGroup:Waves_cellSize            a single topic in spite of its "_"
 *     welm+ondrel/depth                 any of these, only for an instrument with one of the words in its name
 */
export function parseHelpLabels(entries: readonly string[], instrumentName?: string | null): ParsedHelpLabels {
  const parsed: ParsedHelpLabels = { flat: [], groups: [], subgroups: [] }
  for (const entry of entries) {
    const label = labelForInstrument(entry, instrumentName)
    if (label === undefined) continue
    if (label.startsWith(flatMark)) parsed.flat.push(label.slice(flatMark.length))
    else if (label.includes('__')) addToSubgroup(parsed.subgroups, label)
    else if (label.includes('_')) addToGroups(parsed.groups, label)
    else parsed.flat.push(label)
  }
  return parsed
}

export function matchesGroupLabel(articleLabel: string | undefined, group: string, label: string): boolean {
  if (!articleLabel) return false
  const wanted = `${group}_${label}`
  const pieces = articleLabel.split('_')
  const [first, second, topic] = pieces
  return articleLabel === wanted || (pieces.length === 3 && [first, second].some(name => `${name}_${topic}` === wanted))
}

export function matchesSubgroupLabel(
  articleLabel: string | undefined,
  group: string,
  subgroup: string,
  label: string,
): boolean {
  return articleLabel === `${group}_${subgroup}__${label}`
}

function labelForInstrument(entry: string, instrumentName?: string | null): string | undefined {
  if (!entry.includes('/')) return entry
  if (!instrumentName) return undefined
  const [families, label] = entry.split('/')
  const name = instrumentName.toLowerCase()
  return families.split('+').some(family => name.includes(family.trim().toLowerCase())) ? label : undefined
}

function addToSubgroup(subgroups: HelpSubgroup[], entry: string): void {
  const [head, label] = entry.split('__')
  const [groupName, name] = head.split('_')
  if (!groupName || !name || !label) return
  const subgroup = subgroups.find(known => known.groupName === groupName && known.name === name)
  if (subgroup) subgroup.labels.push(label)
  else subgroups.push({ groupName, name, labels: [label] })
}

function addToGroups(groups: string[][], entry: string): void {
  const pieces = entry.split('_')
  const [names, label] = pieces.length === 3 ? [[pieces[1], pieces[0]], pieces[2]] : [[pieces[0]], pieces[1]]
  for (const name of names) {
    const group = groups.find(([known]) => known === name)
    if (group) group.push(label)
    else groups.push([name, label])
  }
}
