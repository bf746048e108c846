import type { DataRecord } from './data-record'

/**
 * The value at an export path, undefined when the record has none. A field outside the data of a damaged record counts
 * as none too, so that one such record does not end a whole conversion.
 */
export function exportedValue(record: DataRecord, path: string): unknown {
  try {
    const dot = path.indexOf('.')
    if (dot < 0) return (record as unknown as Record<string, unknown>)[path]
    return memberAt(groupOf(record, path.slice(0, dot)), path, dot + 1)
  } catch (error) {
    if (error instanceof RangeError) return undefined
    throw error
  }
}

// The columns of a group stand side by side, and a group may be a whole decoded block: it is read once for all of them.
function groupOf(record: DataRecord, name: string): unknown {
  if (record._lastGroupName !== name) {
    record._lastGroup = (record as unknown as Record<string, unknown>)[name]
    record._lastGroupName = name
  }
  return record._lastGroup
}

function memberAt(group: unknown, path: string, start: number): unknown {
  if (group === undefined || group === null) return undefined
  const dot = path.indexOf('.', start)
  const member = (group as Record<string, unknown>)[dot < 0 ? path.slice(start) : path.slice(start, dot)]
  return dot < 0 ? member : memberAt(member, path, dot + 1)
}
