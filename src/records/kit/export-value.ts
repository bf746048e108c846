import type { DataRecord } from './data-record'
import { blockMemberReader } from './record'

type Members = Record<string, unknown> | undefined

/**
 * The value at an export path, undefined when the record has none. A field outside the data of a damaged record counts
 * as none too, so that one such record does not end a whole conversion.
 */
export function exportedValue(record: DataRecord, path: string): unknown {
  return exportedValueReader(path)(record)
}

const readers = new Map<string, (record: DataRecord) => unknown>()

/** As `exportedValue`, for those who read one path of many records. */
export function exportedValueReader(path: string): (record: DataRecord) => unknown {
  let reader = readers.get(path)
  if (!reader) readers.set(path, (reader = createReader(path)))
  return reader
}

/** The same for a table, whose records are nearly all of the class of its first: quicker where a block is `byMember`. */
export function columnValueReader(first: DataRecord, path: string): (record: DataRecord) => unknown {
  const readAny = exportedValueReader(path)
  const [name, member, ...deeper] = path.split('.')
  const readMember = deeper.length === 0 && blockMemberReader(first, name, member)
  if (!readMember) return readAny
  const type = first.constructor
  return record => {
    try {
      return record.constructor === type ? readMember(record) : readAny(record)
    } catch (error) {
      if (error instanceof RangeError) return undefined
      throw error
    }
  }
}

function createReader(path: string): (record: DataRecord) => unknown {
  const [name, ...members] = path.split('.')
  return record => {
    try {
      if (members.length === 0) return (record as unknown as Members)?.[name]
      let value = groupOf(record, name)
      for (let i = 0; i < members.length; i++) value = (value as Members)?.[members[i]]
      return value
    } catch (error) {
      if (error instanceof RangeError) return undefined
      throw error
    }
  }
}

// The columns of a group stand side by side, and a group may be a whole decoded block: it is read once for all of them.
function groupOf(record: DataRecord, name: string): unknown {
  if (record._lastGroupName !== name) {
    record._lastGroup = (record as unknown as Members)?.[name]
    record._lastGroupName = name
  }
  return record._lastGroup
}
