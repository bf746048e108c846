import type { ConversionConfig } from '@/data/workers/conversion-config'
import { exportedValueReader, type DataRecord } from '@/records/kit'
import type { SensorConfigTree } from '@/records/orvex/sensor-config'
import { recordCoordinateSystem } from './coordinate-systems'
import type { ExportColumn } from './export-columns'
import { isVelocityColumn, needsTransform, velocityColumns, type Rows } from './velocity-columns'

/** What all tables of one conversion share. */
export interface Job {
  cfg: ConversionConfig
  sensorConfig: SensorConfigTree
  /** The record has values for which its table has no place. May be called more than once for one record. */
  onTrimmed?: (record: DataRecord) => void
}

type ColumnKind = 'value' | 'date' | 'list' | 'complex' | 'rotation' | 'matrix' | 'objectArray' | 'objectMatrix'

/** A column as the first record of its table shapes it. Later records are fitted into that shape, whatever theirs is. */
export interface ColumnLayout {
  column: ExportColumn
  kind: ColumnKind
  /** The value of the first record. */
  first: unknown
  /** Of a matrix: column name and label of each row. */
  rowNames: string[]
  /** The value of a record. The rows of a matrix are transformed and stand at the places of `rowNames`. */
  read(record: DataRecord): unknown
  /** True when `read` gives the rows just as the record stores them. */
  isAsStored(record: DataRecord): boolean
}

export function layOutColumn(record: DataRecord, column: ExportColumn, job: Job): ColumnLayout {
  const readStored = exportedValueReader(column.path)
  const first = readStored(record)
  const kind = kindOf(column, first)
  const layout: ColumnLayout = { column, kind, first, rowNames: [], read: readStored, isAsStored: () => true }
  if (kind === 'value' || kind === 'date') return layout
  if (kind === 'matrix') Object.assign(layout, layOutMatrix(record, first as Rows, column, job))

  const { read } = layout
  const [rows, cells] = [lengthOf(first), lengthOf((first as unknown[])[0])]
  layout.read = later => {
    const value = read(later)
    if (!Array.isArray(value) || value.length === 0) return undefined
    if (value.length > rows || lengthOf(value[0]) > cells) job.onTrimmed?.(later)
    return value
  }
  return layout
}

export const lengthOf = (value: unknown): number => (Array.isArray(value) ? value.length : 0)

function kindOf({ type, path, complex }: ExportColumn, value: unknown): ColumnKind {
  if (value instanceof Date) return 'date'
  if (!Array.isArray(value)) return 'value'
  if (type === 'NumArray') return 'list'
  if (type === 'ObjectArray') return 'objectArray'
  if (type === 'ObjectMatrix') return 'objectMatrix'
  if (type !== 'Matrix') return 'value'
  if (complex) return 'complex'
  return value.length === 3 && lengthOf(value[0]) === 3 && /matrix/i.test(path) ? 'rotation' : 'matrix'
}

function layOutMatrix(record: DataRecord, first: Rows, column: ExportColumn, { cfg, sensorConfig, onTrimmed }: Job) {
  const { preferredCoordinateSystem } = cfg
  const options = { namePrefix: column.name, sensorConfig, col: column, preferredCoordinateSystem }
  const rowNames = velocityColumns(first, record, options).rows.map(row => row.name)
  const readStored = exportedValueReader(column.path)
  if (!isVelocityColumn(column)) return { rowNames }

  const firstSystem = recordCoordinateSystem(record)
  const isFirstAsStored = !needsTransform(record, preferredCoordinateSystem)
  const isAsStored = (later: DataRecord) => isFirstAsStored && recordCoordinateSystem(later) === firstSystem
  const read = (later: DataRecord) => {
    const matrix = readStored(later)
    if (lengthOf(matrix) === 0 || isAsStored(later)) return matrix
    // By name: where two plans take turns, the beam velocities of one must not pass for the other's East and North.
    const { rows } = velocityColumns(matrix as Rows, later, options)
    if (rows.some(row => !rowNames.includes(row.name))) onTrimmed?.(later)
    return rowNames.map(name => rows.find(row => row.name === name)?.values)
  }
  return { rowNames, read, isAsStored }
}
