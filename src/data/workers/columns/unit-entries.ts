import type { ExportConfigEntry } from '@/records/kit'
import type { ColumnLayout } from './column-layout'

/** What users are told of a column. */
export type UnitEntry = Pick<ExportConfigEntry, 'name' | 'unit' | 'description'>

/** One for each column of a table, and one for a component that has not the unit of its column. */
export function unitEntriesOf(layouts: readonly ColumnLayout[]): UnitEntry[] {
  return layouts.flatMap(({ column, rowNames }): UnitEntry[] => {
    const direction = `${column.name}Direction`
    if (!rowNames.includes(direction)) return [column]
    return [
      column,
      { name: direction, unit: 'deg', description: ['Where the current flows to, from north over east.'] },
    ]
  })
}
