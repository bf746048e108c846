import type { ConversionConfig } from '@/data/workers/conversion-config'
import { columnValueReader, exportedValue, perShape, type DataRecord, type ExportConfigEntry } from '@/records/kit'

export { exportedValue as valueAtPath }

type ValueFormatter = (value: unknown) => string

export interface ExportColumn extends ExportConfigEntry {
  strConverter: ValueFormatter
  /** The record that shapes the column: the first of its table that has a value there. */
  source: DataRecord
}

type ColumnConfig = Pick<ConversionConfig, 'level' | 'useAllDecimals'>

/** The columns of a table that begins with these records: some of them may lack a sensor. */
export function selectExportColumns(opening: readonly DataRecord[], cfg: ColumnConfig): ExportColumn[] {
  return entriesOf(opening[0], cfg)
    .flatMap(entry => {
      const source = opening.find(candidate => hasExportValue(candidate, entry.path))
      return source ? [{ ...entry, source, strConverter: makeValueFormatter(entry, cfg) }] : []
    })
    .sort((a, b) => a.order - b.order)
}

/** Reads a column in every record of its table. */
export function columnReader({ source, path, name }: ExportColumn): (record: DataRecord) => unknown {
  const readOwn = columnValueReader(source, path)
  if (source._statics.version === undefined) return readOwn
  // Versions of a record are classes of their own, which may have the column in another place.
  const readers = new Map([[source.constructor, readOwn]])
  return record => {
    let read = readers.get(record.constructor)
    if (!read) readers.set(record.constructor, (read = readerByName(record, name)))
    return read(record)
  }
}

function readerByName(record: DataRecord, name: string): (record: DataRecord) => unknown {
  const entry = Object.values(record._statics.exportConfig).find(candidate => candidate.name === name)
  return entry ? columnValueReader(record, entry.path) : () => undefined
}

/** Tells whether a record has a value for which its table has no column. */
export function createSurplusCheck(
  columns: readonly ExportColumn[],
  cfg: ColumnConfig,
): (record: DataRecord) => boolean {
  const names = new Set(columns.map(column => column.name))
  let type: unknown
  let readers: ((record: DataRecord) => unknown)[] = []
  return perShape(record => {
    if (record.constructor !== type) {
      type = record.constructor
      readers = entriesOf(record, cfg)
        .filter(({ name }) => !names.has(name))
        .map(({ path }) => columnValueReader(record, path))
    }
    return readers.some(read => isValue(read(record), record))
  })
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
