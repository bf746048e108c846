import type { UnitEntry } from '@/data/workers/columns/unit-entries'
import { inQuotes } from './csv-lines'

interface DescribedTable {
  label: string
  units: readonly UnitEntry[]
}

/**
 * A line for each column name, as the first table has it. Where tables differ in its unit, each has a line of its own
 * that names the table. Always with commas, whatever the delimiter of the tables.
 */
export function unitsTable(tables: readonly DescribedTable[]): string {
  const entriesByName = new Map<string, UnitEntry[]>()
  for (const { label, units } of tables) {
    for (const entry of units) {
      const entries = entriesByName.get(entry.name) ?? []
      entriesByName.set(entry.name, [...entries, { ...entry, name: `${entry.name} (${label})` }])
    }
  }
  const lines = [...entriesByName].flatMap(([name, entries]) =>
    entries.some(({ unit }) => unit !== entries[0].unit) ? entries.map(toLine) : [toLine({ ...entries[0], name })],
  )
  return ['Variable,Unit,Description', ...lines].join('\n')
}

const toLine = ({ name, unit = '', description }: UnitEntry) =>
  [name, unit, description.filter(line => line !== '').join(' ')].map(quote).join(',')

const quote = (field: string) => (/[",\n]/.test(field) ? inQuotes(field) : field)
