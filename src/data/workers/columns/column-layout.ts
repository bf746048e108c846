import { PreferredCoordinateSystem, type ConversionConfig } from '@/data/workers/conversion-config'
import { perShape, type DataRecord } from '@/records/kit'
import type { SensorConfigTree } from '@/records/orvex/sensor-config'
import { recordCoordinateSystem, supportsCoordinateTransform } from './coordinate-systems'
import { columnReader, type ExportColumn } from './export-columns'
import { isVelocityColumn, needsTransform, velocityColumns, type Rows } from './velocity-columns'

/** What all tables of one conversion share. */
export interface Job {
  cfg: ConversionConfig
  sensorConfig: SensorConfigTree
  /** The record has values for which its table has no place. May be called more than once for one record. */
  onTrimmed?: (record: DataRecord) => void
}

type ColumnKind = 'value' | 'date' | 'list' | 'complex' | 'rotation' | 'matrix' | 'objectArray' | 'objectMatrix'

/** A column as its source shapes it. The other records are fitted into that shape, whatever theirs is. */
export interface ColumnLayout {
  column: ExportColumn
  kind: ColumnKind
  /** The value of the column's source. */
  first: unknown
  /** Of a matrix: column name and label of each row. */
  rowNames: string[]
  /** The value of a record. The rows of a matrix are transformed and stand at the places of `rowNames`. */
  read(record: DataRecord): unknown
  /** True when `read` gives the rows just as the record stores them. */
  isAsStored(record: DataRecord): boolean
}

type Reading = Pick<ColumnLayout, 'read' | 'isAsStored'>

export function layOutColumn(column: ExportColumn, job: Job): ColumnLayout {
  const readStored = targetSystemReader(column, job) ?? columnReader(column)
  const first = readStored(column.source)
  const kind = kindOf(column, first)
  const rowNames = kind === 'matrix' ? namedRows(first as Rows, column.source, column, job).map(row => row.name) : []
  const { read, isAsStored }: Reading =
    kind === 'matrix' && isVelocityColumn(column)
      ? velocityReading(readStored, column, rowNames, job)
      : { read: readStored, isAsStored: () => true }
  const isList = kind !== 'value' && kind !== 'date'
  return { column, kind, first, rowNames, isAsStored, read: isList ? listReader(read, first as unknown[], job) : read }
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

function namedRows(matrix: Rows, record: DataRecord, column: ExportColumn, { cfg, sensorConfig }: Job) {
  const { preferredCoordinateSystem } = cfg
  const options = { namePrefix: column.name, sensorConfig, col: column, preferredCoordinateSystem }
  return velocityColumns(matrix, record, options).rows
}

/** The column that names the system speaks of the velocities beside it, not of those recorded. */
function targetSystemReader({ name, source }: ExportColumn, { cfg }: Job): Reading['read'] | undefined {
  const target = cfg.preferredCoordinateSystem
  const isTarget = target !== PreferredCoordinateSystem.ORIGINAL && supportsCoordinateTransform(source.id)
  return isTarget && name === 'coordinateSystem' ? () => PreferredCoordinateSystem[target] : undefined
}

/** Velocities come in the system asked for, each row at the place of its name. */
function velocityReading(readStored: Reading['read'], column: ExportColumn, rowNames: string[], job: Job): Reading {
  const firstSystem = recordCoordinateSystem(column.source)
  const isFirstAsStored = !needsTransform(column.source, job.cfg.preferredCoordinateSystem)
  const isAsStored = perShape(later => isFirstAsStored && recordCoordinateSystem(later) === firstSystem)
  const read = (later: DataRecord) => {
    const matrix = readStored(later)
    if (lengthOf(matrix) === 0 || isAsStored(later)) return matrix
    // By name: where two plans take turns, the beam velocities of one must not pass for the other's East and North.
    const rows = namedRows(matrix as Rows, later, column, job)
    if (rows.some(row => !rowNames.includes(row.name))) job.onTrimmed?.(later)
    return rowNames.map(name => rows.find(row => row.name === name)?.values)
  }
  return { read, isAsStored }
}

/** An empty list counts as none, and one with more rows or cells than the first is told to the job. */
function listReader(read: Reading['read'], first: unknown[], job: Job): Reading['read'] {
  const [rows, cells] = [first.length, lengthOf(first[0])]
  return later => {
    const list = read(later)
    if (!Array.isArray(list) || list.length === 0) return undefined
    if (list.length > rows || lengthOf(list[0]) > cells) job.onTrimmed?.(later)
    return list
  }
}
