import { Refusal } from './refusal'

interface Setting {
  /** As it stands in replies: texts in quotes. */
  value: string
  /** As it stands in replies to limits queries: `([0;100];-1)`, `("ON";"OFF")`. */
  limits?: string
}

export type Group = Map<string, Setting>

/**
 * Reads groups of settings, one a line, with their limits in parentheses: `AVG NC=20([1;128]) CY="ENU"("BEAM";"ENU")`.
 * An indented line goes on with the group before it.
 */
export function readGroups(...texts: string[]): Map<string, Group> {
  const groups = new Map<string, Group>()
  for (const line of texts.join('\n').replaceAll('\n  ', ' ').split('\n')) {
    const [name, rest] = splitOnce(line, ' ')
    if (!name) continue
    const group = groups.get(name) ?? new Map<string, Setting>()
    for (const [, key, value, limits] of rest.matchAll(/([\w-]+)=("[^"]*"|[^\s(]*)(\(.*?\))?(?=\s|$)/g)) {
      group.set(key, { value, limits: limits ?? group.get(key)?.limits })
    }
    groups.set(name, group)
  }
  return groups
}

/** Changes settings by texts of the same form; those that the groups don't have are passed over. */
export function changeGroups(groups: Map<string, Group>, ...texts: string[]) {
  for (const text of texts) {
    for (const [name, changes] of readGroups(text)) {
      const group = groups.get(name)
      for (const [key, { value, limits }] of changes) {
        const setting = group?.get(key)
        if (setting) group?.set(key, { value, limits: limits ?? setting.limits })
      }
    }
  }
  return groups
}

export function splitOnce(text: string, separator: string): [string, string] {
  const at = text.indexOf(separator)
  return at < 0 ? [text, ''] : [text.slice(0, at), text.slice(at + separator.length)]
}

type Use = 'set' | 'get' | 'limits'

const keywordForms: [RegExp, Use][] = [
  [/^(?:GET)?(.+)LIM(1?)$/, 'limits'],
  [/^(?:SET|WRITE|STORE)(.+)$/, 'set'],
  [/^(?:GET|READ|LOAD)(.+)$/, 'get'],
  [/^(.+)SET$/, 'set'],
  [/^(.+)(?:GET|LIST)$/, 'get'],
]

/** The group that a keyword concerns. Readings stand in the table under their whole keyword, settings under its stem. */
export function findGroup(
  groups: Map<string, Group>,
  keyword: string,
): { name: string; group: Group; use: Use } | undefined {
  const reading = /^(GET|READ)|(LIST|LIM)$/.test(keyword) && groups.get(keyword)
  if (reading) return { name: keyword, group: reading, use: 'get' }
  for (const [form, use] of keywordForms) {
    const [, stem, digit = ''] = form.exec(keyword) ?? []
    const group = stem && groups.get(stem + digit)
    if (group) return { name: stem + digit, group, use }
  }
  return undefined
}

const counts = /^(NC|NB|NS|NPINGS?|NBINS)$/

/** Stores all of the values or, when one doesn't fit, none. */
export function storeSettings(group: Group, given: Map<string, string | undefined>) {
  for (const [name, value] of given) {
    const setting = group.get(name)
    if (!setting) throw new Refusal(`Unknown argument ${name}`)
    if (value === undefined) throw new Refusal(`No value for ${name}`)
    if (value.startsWith('"') !== setting.value.startsWith('"')) throw new Refusal(`Wrong kind of value for ${name}`)
    if (setting.limits && !isWithin(value, setting.limits))
      throw new Refusal(`Invalid setting: ${name}`, setting.limits)
    if (counts.test(name) && !Number.isInteger(Number(value))) throw new Refusal(`Not a whole number: ${name}`)
  }
  for (const [name, value] of given) group.get(name)!.value = value ?? ''
}

function isWithin(value: string, limits: string) {
  if (limits === '()') return true
  return limits
    .slice(1, -1)
    .split(/;(?![^[]*\])/)
    .some(item => {
      const [, low, high] = /^\[(.*);(.*)\]$/.exec(item) ?? []
      if (low === undefined || high === undefined)
        return item === value || (!item.startsWith('"') && Number(item) === Number(value))
      return Number(value) >= Number(low) - 1e-9 && Number(value) <= Number(high) + 1e-9
    })
}
