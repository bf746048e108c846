interface JsonNode {
  /** The path from the root: names repeat. */
  key: string
  name: string
  /** A value as text; of a list or record its size. */
  text: string
  children?: JsonNode[]
}

/** The members of a record or list, for a tree. */
export function toJsonNodes(value: object, parents: readonly object[] = [], parentKey = ''): JsonNode[] {
  const chain = [...parents, value]
  return Object.entries(value).map(([name, member]: [string, unknown]) => {
    const key = `${parentKey}/${encodeURIComponent(name)}`
    if (!hasMembers(member)) return { key, name, text: describe(member) }
    // The log's database keeps records that hold themselves.
    if (chain.includes(member)) return { key, name, text: '…' }
    const children = toJsonNodes(member, chain, key)
    const size = children.length || ''
    return { key, name, text: Array.isArray(member) ? `[${size}]` : `{${size}}`, children }
  })
}

function hasMembers(value: unknown): value is object {
  return typeof value === 'object' && value !== null && !(value instanceof Date || value instanceof Error)
}

function describe(value: unknown): string {
  if (value instanceof Date) return value.toJSON() ?? String(value)
  return typeof value === 'string' ? `"${value}"` : String(value)
}
