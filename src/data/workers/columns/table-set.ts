import type { DataRecord } from '@/records/kit'

interface Table {
  add(record: DataRecord, idx: number): void
}

interface TableSet<Key, T extends Table> {
  add(key: Key, record: DataRecord, idx: number): void
  /** After the last record: all tables, in the order in which their keys first came. */
  finish(): Map<Key, T>
}

/** Some kinds of record are never whole, such as the four bytes that a velocity log sends under the id of positions. */
const mostHeldRecords = 100

/**
 * A table for each key, opened with the record that shapes its columns: the first, unless that has values beyond its
 * data. Such records wait for a whole one, or their gaps would cost every later record its columns.
 */
export function createTableSet<Key, T extends Table>(open: (first: DataRecord, key: Key) => T): TableSet<Key, T> {
  interface Entry {
    table?: T
    held: [DataRecord, number][]
  }
  const entries = new Map<Key, Entry>()

  function openTable(key: Key, entry: Entry, first: DataRecord): T {
    const table = (entry.table = open(first, key))
    for (const [record, idx] of entry.held.splice(0)) table.add(record, idx)
    return table
  }

  return {
    add(key, record, idx) {
      let entry = entries.get(key)
      if (entry?.table) return entry.table.add(record, idx)
      if (!entry) entries.set(key, (entry = { held: [] }))
      entry.held.push([record.toKept(), idx])
      if (isWhole(record)) openTable(key, entry, record)
      else if (entry.held.length === mostHeldRecords) openTable(key, entry, entry.held[0][0])
    },
    finish: () =>
      new Map([...entries].map(([key, entry]) => [key, entry.table ?? openTable(key, entry, entry.held[0][0])])),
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
