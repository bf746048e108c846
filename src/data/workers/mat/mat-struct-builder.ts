/*
 * Sorts records into groups by label and turns each group into a struct of values and a struct of
 * units, with one more for the configuration. The records that open a group settle its columns;
 * each later record only appends to the accumulators of these. Number types are chosen and headers
 * built when the structs are asked for, so that must wait for the last record. The values
 * themselves are converted while the file is written, and their memory is given back on the way,
 * so the data structs can be written once only.
 */
import camelCase from 'camelcase'
import { layOutColumn, type Job } from '@/data/workers/columns/column-layout'
import { createSurplusCheck, selectExportColumns, valueAtPath } from '@/data/workers/columns/export-columns'
import { createTableSet } from '@/data/workers/columns/table-set'
import { unitEntriesOf } from '@/data/workers/columns/unit-entries'
import type { DataRecord } from '@/records/kit'
import { EchosounderRawData } from '@/records/veyra/echosounder-raw-data'
import { buildNumericMatrix, buildNumericMatrixHeader, bytesOf } from './mat-elements'
import { fieldsOf, scalarField, type MatFieldValues } from './mat-fields'
import { elementSize, MatClass, MatDataType, type MatField, type MatStruct, type PiecewiseMatField } from './mat-types'
import { chooseKind, matDataTypeFor, type NumericKind } from './numeric-kinds'
import { createStoredRows } from './stored-rows'
import type { ValueAccumulator } from './value-accumulator'

/** Of a field on its way into the file. */
const pieceBytes = 512 * 1024

interface MatStructBuilder {
  /**
   * `idx` becomes the entry of this record in the `idx` array of its group.
   */
  addDataset(record: DataRecord, idx: number): void
  /** One for each group of records. A field lets go of its values once it is written. */
  getDataStructs(): MatStruct[]
  /**
   * One for each group, with a text for each entry that has a unit.
   */
  getUnitsStructs(): MatStruct[]
  /** One, or none for a configuration without a serial number. */
  getConfigStructs(): MatStruct[]
}

/** `useStoredRows` is switched off only to compare the two ways. */
export function createMatStructBuilder(job: Job, useStoredRows = true): MatStructBuilder {
  const groupSet = createTableSet((opening, _label: string) => openGroup(opening, job, useStoredRows))
  // Prefix and label become one name: `data` and `Velocity` give dataVelocity. Without a locale
  // the result doesn't depend on the language of the machine.
  const structsOf = (prefix: string, getFields: (group: Group) => MatStruct['data']) =>
    [...groupSet.finish()].map(([label, group]) =>
      struct(camelCase(`${prefix} ${label}`, { preserveConsecutiveUppercase: true, locale: false }), getFields(group)),
    )

  return {
    addDataset: (record, idx) => groupSet.add(matDatasetLabel(record), record, idx),
    // `idx` comes first and is a uint32 whatever its values are; the other fields have their kind
    // chosen from their values.
    getDataStructs: () =>
      structsOf('data', ({ index, fields }) => [
        numericField(index, 'uint32'),
        ...fields.map(field => numericField(field)),
      ]),
    getUnitsStructs: () =>
      structsOf('units', ({ units }) =>
        units.flatMap(({ name, unit }) => (unit === undefined ? [] : [textField(name, unit)])),
      ),
    getConfigStructs() {
      if (job.sensorConfig.ID.SN === 0) return []
      return [
        struct(
          'config',
          [...flattenSensorConfig(job.sensorConfig)].map(([name, value]) => configField(name, value)),
        ),
      ]
    },
  }
}

/** Records are grouped by it, not by their id. Each frequency of a raw echo is a group of its own. */
export function matDatasetLabel(record: DataRecord): string {
  const { label } = record
  // The index counts from 0 and the label from 1: index 1 turns `Raw` into `Raw2`, and a missing
  // index counts as 0.
  if (record instanceof EchosounderRawData) return `${label}${Number(valueAtPath(record, 'status.echoIndex') ?? 0) + 1}`
  return label.includes('(') ? label.replace(/[()]/g, '') : label || 'Unknown'
}

/** `{ ID: { SN: 7 } }` gives idSn; the positions in a list count as keys. */
export function flattenSensorConfig(
  tree: object,
  path: string[] = [],
  flat = new Map<string, unknown>(),
): Map<string, unknown> {
  // Keys are put in lower case first, so only the signs between them start a new word: GETXFAVG
  // and M11 give getxfavgM11. A null is kept as a value, though typeof calls it an object.
  for (const [key, value] of Object.entries(tree)) {
    if (typeof value === 'object' && value !== null) flattenSensorConfig(value, [...path, key], flat)
    else flat.set(camelCase([...path, key].join('.').toLowerCase(), { locale: false }), value)
  }
  return flat
}

/** The second sign is the Greek letter; the micro sign, which looks the same, stays. */
export function sanitizeMatText(text: string): string {
  // The last step works on single UTF-16 units, so both halves of an emoji go. What is left has
  // one unit for each character, and `textField` counts on that.
  return text
    .replaceAll('°', 'deg')
    .replaceAll('\u03bc', 'micro')
    .replaceAll('–', '-')
    .replace(/[\ud800-\udfff]/g, '')
}

type Group = ReturnType<typeof openGroup>

/**
 * Columns, fields and units are fixed here for the whole life of the group.
 */
function openGroup(opening: DataRecord[], job: Job, useStoredRows: boolean) {
  const columns = selectExportColumns(opening, job.cfg)
  const hasSurplus = createSurplusCheck(columns, job.cfg)
  const index = scalarField('idx', idx => idx)
  const layouts = columns.map(column => layOutColumn(column, job))
  const sources = layouts
    .map(layout => {
      // A field without rows would make `numericField` divide by zero when it works out the
      // columns.
      const fields = fieldsOf(layout).filter(field => field.dim1 > 0)
      const stored = useStoredRows ? createStoredRows(layout) : undefined
      // Matched by position: the stored fields must come in the order of the fields that are left.
      if (stored) fields.forEach((field, i) => field.valuesReal.beginWith(stored.fields[i]))
      return { read: layout.read, fields, stored }
    })
    .filter(source => source.fields.length > 0)
  return {
    units: unitEntriesOf(layouts),
    index,
    fields: sources.flatMap(source => source.fields),
    add(record: DataRecord, idx: number) {
      // Goes in for every record, so `idx` has as many columns as the fields beside it.
      index.add(idx)
      for (const { read, fields, stored } of sources) {
        // True means that the record's values are already taken; reading them as well would enter
        // the record twice.
        if (stored?.add(record)) continue
        const value = read(record)
        for (const field of fields) field.add(value)
      }
      // The record stays, with the columns the group knows; only the surplus is reported.
      if (hasSurplus(record)) job.onTrimmed?.(record)
    },
  }
}

function struct(name: string, data: MatStruct['data']): MatStruct {
  return { name, numElements: data.length, dimension: [1, 1], matClass: MatClass.mxSTRUCT_CLASS, data }
}

/**
 * Gives the exact length before a single value is converted, since the tag of the struct stands
 * ahead of its fields and counts them. Three records with two uint16 each: 12 bytes of values and
 * 4 of padding behind the header.
 */
function numericField(
  { name, dim1, complex, valuesReal, valuesImag }: MatFieldValues,
  fixedKind?: NumericKind,
): PiecewiseMatField {
  // Both parts of a complex array share one data type, so the pages of both are looked at.
  const kind = fixedKind ?? chooseKind([...valuesReal.pages(), ...(valuesImag?.pages() ?? [])], valuesReal.firstValues)
  const dataType = matDataTypeFor(kind)
  const count = valuesReal.getLength()
  // The columns follow from the count: 600 values in rows of 3 give [3, 200]. MAT-files store
  // arrays column by column, so the values of a record lie together just as they were added.
  const { matrixHeader, padding, imaginaryHeader } = buildNumericMatrixHeader(
    '',
    dataType,
    count,
    [dim1, count / dim1],
    complex,
  )

  // Runs only as far as the writer asks. The values may be cleared only after the last piece has
  // been taken, and the padding follows even though they are gone.
  function* part(header: Uint8Array, values: ValueAccumulator) {
    yield header
    for (const piece of values.toPieces(kind, pieceBytes / elementSize(dataType))) yield bytesOf(piece)
    values.clear()
    if (padding) yield padding
  }
  function* parts() {
    // The real part is written and cleared before the first imaginary value is converted.
    yield* part(matrixHeader, valuesReal)
    if (imaginaryHeader && valuesImag) yield* part(imaginaryHeader, valuesImag)
  }
  // The padding counts once for each part, just as `part` yields it; a difference would make the
  // length in the struct's tag wrong.
  const valueBytes = count * elementSize(dataType) + (padding?.length ?? 0)
  const byteCount = matrixHeader.length + valueBytes + (imaginaryHeader ? imaginaryHeader.length + valueBytes : 0)
  return { name, byteCount, pieces: parts() }
}

/**
 * A number becomes an array of one value in the kind that suits it. Everything else is written as
 * text, so false gives the text `false`.
 */
function configField(name: string, value: unknown): MatField | PiecewiseMatField {
  if (typeof value !== 'number') return textField(name, String(value))
  const field = scalarField(name, () => value)
  field.add(value)
  return numericField(field)
}

function textField(name: string, given: string): MatField {
  const codes = Array.from(sanitizeMatText(given), character => character.charCodeAt(0))
  // Dimensions count characters. Readers differ on UTF-8 whose characters take several bytes, but agree on UTF-16.
  const isAscii = codes.every(code => code < 128)
  // An empty text passes as ASCII and gets [0, 0], whose product matches its 0 elements. `degC`
  // takes 4 bytes with dimension [1, 4]; `µs` is not ASCII and takes 2 codes of 2 bytes.
  const array = {
    name,
    dataType: isAscii ? MatDataType.miUTF8 : MatDataType.miUTF16,
    numElements: codes.length,
    dimension: codes.length > 0 ? [1, codes.length] : [0, 0],
    realData: isAscii ? Uint8Array.from(codes) : bytesOf(Uint16Array.from(codes)),
    isComplex: false,
  }
  return { name, rawData: buildNumericMatrix(array, true) }
}
