import type { CellValue } from '@/components'
import type { Axes } from '../records/records'

export interface ValueRow {
  label: string
  values: CellValue[]
  digits?: number
  unit?: string
  /** Shown in advanced mode only. */
  isAdvanced?: boolean
  fixedWidth?: string
  /** Per value. */
  colors?: string[]
}

export type TableRow = ValueRow | { heading: string }

export function row(label: string, value: CellValue | CellValue[], digits?: number, unit?: string): ValueRow {
  return { label, values: Array.isArray(value) ? value : [value], digits, unit }
}

export const advanced = (...rows: ValueRow[]) => rows.map(row => ({ ...row, isAdvanced: true }))

/** For several values that change quickly, and would push each other about. */
export const inColumns = (row: ValueRow): ValueRow => ({ ...row, fixedWidth: '6ch' })

export const xyz = (axes: Axes | undefined, missing?: string): CellValue[] =>
  axes ? [axes.x, axes.y, axes.z] : [missing, missing, missing]
