import type { DataRecord } from '@/records/kit'

interface Table {
  add(record: DataRecord, idx: number): void
}

interface TableSet<Key, T extends Table> {
  add(key: Key, record: DataRecord, idx: number): void
  /** After the last record: all tables, in the order in which their keys first came. */
  finish(): Map<Key, T>
}

/** At its quickest, a velocimeter takes a quarter of a minute for them. */
const mostHeldRecords = 1000
const mostHeldBytes = 4 * 1024 * 1024

/**
 * A table for each key. Its first records wait until they can shape its columns together: a sensor may come with some of
 * them only. Those with values beyond their data have no say, unless all are so, such as the four bytes that a velocity
 * log sends under the id of positions.
 */
export function createTableSet<Key, T extends Table>(open: (opening: DataRecord[], key: Key) => T): TableSet<Key, T> {
  interface Entry {
    table?: T
    held: [DataRecord, number][]
    heldBytes: number
  }
  const entries = new Map<Key, Entry>()

  function openTable(key: Key, entry: Entry): T {
    const records = entry.held.map(([record]) => record)
    const whole = records.filter(isWhole)
    const table = (entry.table = open(whole.length > 0 ? whole : records.slice(0, 1), key))
    for (const [record, idx] of entry.held.splice(0)) table.add(record, idx)
    return table
  }

  return {
    add(key, record, idx) {
      let entry = entries.get(key)
      if (entry?.table) return entry.table.add(record, idx)
      if (!entry) entries.set(key, (entry = { held: [], heldBytes: 0 }))
      entry.held.push([record.toKept(), idx])
      entry.heldBytes += record.size
      if (entry.held.length === mostHeldRecords || entry.heldBytes > mostHeldBytes) openTable(key, entry)
    },
    finish: () => new Map([...entries].map(([key, entry]) => [key, entry.table ?? openTable(key, entry)])),
  }
}

function isWhole(record: DataRecord): boolean {
  try {
    record.toObject()
    return true
  } catch (error) {
    if (error instanceof RangeError) return false
    throw error
  }
}
