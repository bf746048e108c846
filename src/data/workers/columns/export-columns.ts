import type { ConversionConfig } from '@/data/workers/conversion-config'
import { columnValueReader, exportedValue, type DataRecord, type ExportConfigEntry } from '@/records/kit'

export { exportedValue as valueAtPath }

type ValueFormatter = (value: unknown) => string

export interface ExportColumn extends ExportConfigEntry {
  strConverter: ValueFormatter
}

type ColumnConfig = Pick<ConversionConfig, 'level' | 'useAllDecimals'>

/** The columns of a table that begins with this record. */
export function selectExportColumns(record: DataRecord, cfg: ColumnConfig): ExportColumn[] {
  return entriesOf(record, cfg)
    .filter(({ path }) => hasExportValue(record, path))
    .sort((a, b) => a.order - b.order)
    .map(entry => ({ ...entry, strConverter: makeValueFormatter(entry, cfg) }))
}

/** Tells whether a later record has a value that `first` lacks, and for which its table therefore has no column. */
export function createSurplusCheck(first: DataRecord, cfg: ColumnConfig): (later: DataRecord) => boolean {
  const readers = entriesOf(first, cfg)
    .filter(({ path }) => !hasExportValue(first, path))
    .map(({ path }) => columnValueReader(first, path))
  return later => readers.some(read => isValue(read(later), later))
}

const entriesOf = (record: DataRecord, cfg: ColumnConfig) =>
  Object.values(record._statics.exportConfig).filter(({ level }) => level >= cfg.level)

/** Zero, false and the empty text are values; an empty list is none. */
export const hasExportValue = (record: DataRecord, path: string): boolean =>
  isValue(exportedValue(record, path), record)

function isValue(value: unknown, record: DataRecord): boolean {
  if (!Array.isArray(value)) return value !== undefined && value !== null
  // Flags beyond the data read as 0, so a short record can announce 65,535 cells of them that it doesn't hold.
  return value.length > 0 && value.flat().length <= record.rawData.length
}

/** Undefined: all digits. */
export function decimalsOf(
  { precision = 4 }: Pick<ExportConfigEntry, 'precision'>,
  cfg: Pick<ConversionConfig, 'useAllDecimals'>,
): number | undefined {
  return cfg.useAllDecimals ? undefined : precision
}

export function makeValueFormatter(
  entry: Pick<ExportConfigEntry, 'name' | 'precision'>,
  cfg: Pick<ConversionConfig, 'useAllDecimals'>,
): ValueFormatter {
  if (entry.name === 'string') return value => String(value ?? '').replaceAll('\r\n', '|')
  const decimals = decimalsOf(entry, cfg)
  return value => (typeof value === 'number' ? formatNumber(value, decimals) : String(value ?? ''))
}

export function formatNumber(value: number, decimals: number | undefined): string {
  if (!Number.isFinite(value)) return ''
  return decimals === undefined || Number.isInteger(value) ? String(value) : value.toFixed(decimals)
}

/** The other records have the instrument's clock, which may be set to any zone. */
export function hasUtcDateTime(record: DataRecord): boolean {
  return record.className === 'TavrelDataFormat5' || 'timeStamp' in record
}
