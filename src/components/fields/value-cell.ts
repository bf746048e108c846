export type CellValue = string | number | boolean | null | undefined

/** What a value row shows for a value; `undefined` is a missing one, null an empty cell. */
export function formatCellValue(value: CellValue, digits?: number): string {
  if (value === undefined) return '--'
  if (value === null) return ''
  if (typeof value !== 'number' || digits === undefined) return String(value)
  return Number.isNaN(value) ? '--' : value.toFixed(digits)
}
