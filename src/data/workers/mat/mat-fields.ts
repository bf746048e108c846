/*
 * Turns a column of the export into the arrays that its values will fill. `fieldsOf` settles names
 * and row counts from the first value of the column; after that, `add` of each field takes its own
 * part out of a column value and passes it to an accumulator. Values are only appended, so the
 * fields of a group stay aligned as long as each of them gets one entry for each record.
 */
import { memberName, rotationMatrixCells, type Members } from '@/data/workers/columns/cells'
import { lengthOf, type ColumnLayout } from '@/data/workers/columns/column-layout'
import { beamLabelsFor, labelAt } from '@/data/workers/columns/coordinate-systems'
import type { DataRecord } from '@/records/kit'
import { createValueAccumulator, type ValueAccumulator } from './value-accumulator'

/** One array of a data struct while it grows: a column for each record. */
export interface MatFieldValues {
  name: string
  /** Values of each record: the rows of the array. */
  dim1: number
  complex: boolean
  valuesReal: ValueAccumulator
  valuesImag?: ValueAccumulator
  /** Takes this field's share of the value that a record has in the field's column. */
  add(columnValue: unknown): void
}

/**
 * Both the list and its entries may be missing in a later record, hence the optional steps below.
 */
type List<T = unknown> = (T | undefined)[] | undefined

/** The fields of a column. Texts and bytes have none. */
export function fieldsOf({ column, kind, first, rowNames }: ColumnLayout): MatFieldValues[] {
  const { name } = column
  switch (kind) {
    case 'value':
      // The first value alone decides: a column that opens with a number keeps its field whatever
      // follows.
      return typeof first === 'number' || typeof first === 'boolean' ? [scalarField(name, value => value)] : []
    case 'date':
      // Anything but a Date is passed on as undefined, so that the record still gets its place.
      return [scalarField(name, date => (date instanceof Date ? toDatenum(date) : undefined))]
    case 'list':
      return [listField(name, lengthOf(first), list => list as List)]
    case 'complex':
      return [complexField(name, lengthOf(first))]
    case 'rotation':
      return rotationMatrixCells(first as number[][], name).map(cell => scalarField(cell.name, cell.valueIn))
    case 'matrix':
      // A field for each row name, as wide as the first row of the first value.
      return rowNames.map((rowName, row) =>
        listField(rowName, lengthOf((first as List)?.[0]), rows => (rows as List<List>)?.[row]),
      )
    case 'objectArray':
      return objectArrayFields(first as Members[], name)
    case 'objectMatrix':
      return objectMatrixFields(first as Members[][], column.source, name)
  }
}

/**
 * One field for each key of the first element, which must exist: four objects with two keys give
 * two fields of four rows.
 */
export function objectArrayFields(first: Members[], name: string): MatFieldValues[] {
  return Object.keys(first[0]).map(key =>
    listField(memberName(name, key), first.length, list => (list as List<Members>)?.map(element => element?.[key])),
  )
}

/**
 * One field for each key and row, all rows of a key together: two keys over four rows give eight
 * fields, told apart by the label at the end of the name.
 */
export function objectMatrixFields(first: Members[][], record: DataRecord, name: string): MatFieldValues[] {
  const labels = beamLabelsFor(record)
  return Object.keys(first[0][0] ?? {}).flatMap(key =>
    first.map((cells, row) =>
      listField(memberName(name, key) + labelAt(labels, row), cells.length, rows =>
        (rows as List<List<Members>>)?.[row]?.map(cell => cell?.[key]),
      ),
    ),
  )
}

/** Days since the year 0, in which 1970 begins with day 719,529. */
export const toDatenum = (date: Date): number => date.getTime() / 86_400_000 + 719_529

/**
 * Each pair is real, then imaginary: [[1, 2], [3, 4]] gives [1, 3] and [2, 4].
 */
export function splitComplexSamples(pairs: number[][]): { real: number[]; imaginary: number[] } {
  return { real: pairs.map(pair => pair[0]), imaginary: pairs.map(pair => pair[1]) }
}

/**
 * `valueIn` runs at each `add`, and its result goes in as a single value, not as a row.
 */
export function scalarField(name: string, valueIn: (columnValue: unknown) => unknown): MatFieldValues {
  const valuesReal = createValueAccumulator(1)
  return { name, dim1: 1, complex: false, valuesReal, add: value => valuesReal.pushValue(valueIn(value)) }
}

function listField(name: string, dim1: number, rowIn: (columnValue: unknown) => List): MatFieldValues {
  const valuesReal = createValueAccumulator(dim1)
  return { name, dim1, complex: false, valuesReal, add: value => valuesReal.push(rowIn(value)) }
}

function complexField(name: string, dim1: number): MatFieldValues {
  const valuesReal = createValueAccumulator(dim1)
  const valuesImag = createValueAccumulator(dim1)
  const add = (pairs: unknown) => {
    // A missing value goes to both parts, which must stay equally long: one header describes them
    // together.
    const parts = pairs === undefined ? undefined : splitComplexSamples(pairs as number[][])
    valuesReal.push(parts?.real)
    valuesImag.push(parts?.imaginary)
  }
  return { name, dim1, complex: true, valuesReal, valuesImag, add }
}
