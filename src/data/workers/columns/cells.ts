/*
 * Spreads a column over the fields of a line. `cellsOf` takes the kind and the first value from
 * the column's layout and builds a fixed list of cells, each with a heading and a function that
 * picks its value. For later records the same functions are applied to the column's value, so the
 * number and order of fields do not change with the record. Where a later value is smaller or
 * missing, the field is undefined.
 */
import type { DataRecord } from '@/records/kit'
import { lengthOf, type ColumnLayout } from './column-layout'
import { beamLabelsFor, labelAt } from './coordinate-systems'

/** One field of a line: its heading, and where its value lies within the value of its column. */
export interface Cell {
  name: string
  valueIn(columnValue: unknown): unknown
}

type List<T = unknown> = readonly (T | undefined)[] | undefined
export type Members = Record<string, unknown>

/** The fields that a column spreads over, in their order. */
export function cellsOf({ column, kind, first, rowNames }: ColumnLayout): Cell[] {
  switch (kind) {
    case 'value':
    case 'date':
      return [{ name: column.name, valueIn: value => value }]
    case 'list':
      // Headings count from 1, indices from 0. The length of the first list decides how many
      // fields there are.
      return indices(first).map(i => ({ name: `${column.name}#${i + 1}`, valueIn: list => (list as List)?.[i] }))
    case 'rotation':
      return rotationMatrixCells(first as number[][], column.name)
    case 'matrix':
      return matrixCells(first as number[][], rowNames)
    case 'objectArray':
      return objectArrayCells(first as Members[], column.source, column.name)
    case 'objectMatrix':
      return objectMatrixCells(first as Members[][], column.source, column.name)
    case 'complex':
      throw new Error('Raw Echosounder conversion only possible with Matlab.')
  }
}

/** Row after row: m11, m12, … */
export function rotationMatrixCells(matrix: number[][], name: string): Cell[] {
  if (matrix.some(row => row.length !== matrix.length))
    throw new Error('Invalid rotation matrix, expected it to be square')
  return indices(matrix).flatMap(row =>
    indices(matrix).map(column => matrixCell(`${name}${row + 1}${column + 1}`, row, column)),
  )
}

/** Cell after cell: velEast#1, velNorth#1, …, velEast#2, … */
export function matrixCells(matrix: number[][], rowNames: string[]): Cell[] {
  // The first row tells the number of cells. A name's place in `rowNames` is also the row that is
  // read, so both must be in the same order.
  return indices(matrix[0]).flatMap(cell => rowNames.map((name, row) => matrixCell(`${name}#${cell + 1}`, row, cell)))
}

/** Key after key: windowDataStartBeam1, windowDataStartBeam2, …, windowDataEndBeam1, … */
export function objectArrayCells(list: Members[], record: DataRecord, name: string): Cell[] {
  const labels = beamLabelsFor(record)
  // The keys of the first object stand for the whole list; a key that appears just in a later
  // object gets no field.
  return Object.keys(list[0]).flatMap(key =>
    indices(list).map(i => ({
      name: memberName(name, key) + labelAt(labels, i),
      valueIn: (value: unknown) => (value as List<Members>)?.[i]?.[key],
    })),
  )
}

/** Key after key, in each row after row: qcDataLowAmplitudeBeam1#1, qcDataLowAmplitudeBeam1#2, … */
export function objectMatrixCells(matrix: Members[][], record: DataRecord, name: string): Cell[] {
  const labels = beamLabelsFor(record)
  // A matrix whose first row is empty has no keys and so gives no fields.
  return Object.keys(matrix[0][0] ?? {}).flatMap(key =>
    indices(matrix).flatMap(row =>
      indices(matrix[0]).map(cell => ({
        name: `${memberName(name, key)}${labelAt(labels, row)}#${cell + 1}`,
        valueIn: (value: unknown) => (value as List<List<Members>>)?.[row]?.[cell]?.[key],
      })),
    ),
  )
}

/**
 * `qcData` and `lowAmplitude` give `qcDataLowAmplitude`. The key must not be empty, as its first
 * letter is read.
 */
export const memberName = (name: string, key: string): string => name + key[0].toUpperCase() + key.slice(1)

const matrixCell = (name: string, row: number, column: number): Cell => ({
  name,
  valueIn: matrix => (matrix as List<List>)?.[row]?.[column],
})

/**
 * Anything that is not an array has length 0 and gives no indices.
 */
const indices = (list: unknown) => Array.from({ length: lengthOf(list) }, (_, i) => i)
