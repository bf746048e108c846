import camelCase from 'camelcase'
import { layOutColumn, type Job } from '@/data/workers/columns/column-layout'
import { createSurplusCheck, selectExportColumns, valueAtPath } from '@/data/workers/columns/export-columns'
import { createTableSet } from '@/data/workers/columns/table-set'
import type { DataRecord } from '@/records/kit'
import { EchosounderRawData } from '@/records/veyra/echosounder-raw-data'
import { buildNumericMatrix, bytesOf } from './mat-elements'
import { fieldsOf, scalarField, type MatFieldValues } from './mat-fields'
import { MatClass, MatDataType, type MatField, type MatStruct } from './mat-types'
import { matDataTypeFor, pickNumericType, widenKind, type NumericKind } from './numeric-kinds'

interface MatStructBuilder {
  addDataset(record: DataRecord, idx: number): void
  /** One for each group of records; lets go of their values. */
  getDataStructs(): MatStruct[]
  getUnitsStructs(): MatStruct[]
  /** One, or none for a configuration without a serial number. */
  getConfigStructs(): MatStruct[]
}

export function createMatStructBuilder(job: Job): MatStructBuilder {
  const groupSet = createTableSet((first, _label: string) => openGroup(first, job))
  const structsOf = (prefix: string, getFields: (group: Group) => MatField[]) =>
    [...groupSet.finish()].map(([label, group]) =>
      struct(camelCase(`${prefix} ${label}`, { preserveConsecutiveUppercase: true, locale: false }), getFields(group)),
    )

  return {
    addDataset: (record, idx) => groupSet.add(matDatasetLabel(record), record, idx),
    getDataStructs: () =>
      structsOf('data', ({ index, fields }) => [
        numericField(index, 'uint32'),
        ...fields.map(field => numericField(field)),
      ]),
    getUnitsStructs: () =>
      structsOf('units', ({ columns }) =>
        columns.flatMap(({ name, unit }) => (unit === undefined ? [] : [textField(name, unit)])),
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
  if (record instanceof EchosounderRawData) return `${label}${Number(valueAtPath(record, 'status.echoIndex') ?? 0) + 1}`
  return label.includes('(') ? label.replace(/[()]/g, '') : label || 'Unknown'
}

/** `{ ID: { SN: 7 } }` gives idSn; the positions in a list count as keys. */
export function flattenSensorConfig(
  tree: object,
  path: string[] = [],
  flat = new Map<string, unknown>(),
): Map<string, unknown> {
  for (const [key, value] of Object.entries(tree)) {
    if (typeof value === 'object' && value !== null) flattenSensorConfig(value, [...path, key], flat)
    else flat.set(camelCase([...path, key].join('.').toLowerCase(), { locale: false }), value)
  }
  return flat
}

/** The second sign is the Greek letter; the micro sign, which looks the same, stays. */
export function sanitizeMatText(text: string): string {
  return text
    .replaceAll('°', 'deg')
    .replaceAll('\u03bc', 'micro')
    .replaceAll('–', '-')
    .replace(/[\ud800-\udfff]/g, '')
}

type Group = ReturnType<typeof openGroup>

function openGroup(first: DataRecord, job: Job) {
  const columns = selectExportColumns(first, job.cfg)
  const hasSurplus = createSurplusCheck(first, job.cfg)
  const index = scalarField('idx', idx => idx)
  const sources = columns
    .map(column => layOutColumn(first, column, job))
    .map(layout => ({ read: layout.read, fields: fieldsOf(layout, first).filter(field => field.dim1 > 0) }))
    .filter(source => source.fields.length > 0)
  return {
    columns,
    index,
    fields: sources.flatMap(source => source.fields),
    add(record: DataRecord, idx: number) {
      index.add(idx)
      for (const { read, fields } of sources) {
        const value = read(record)
        for (const field of fields) field.add(value)
      }
      if (hasSurplus(record)) job.onTrimmed?.(record)
    },
  }
}

function struct(name: string, data: MatField[]): MatStruct {
  return { name, numElements: data.length, dimension: [1, 1], matClass: MatClass.mxSTRUCT_CLASS, data }
}

function numericField(
  { name, dim1, complex, valuesReal, valuesImag }: MatFieldValues,
  fixedKind?: NumericKind,
): MatField {
  const kind =
    fixedKind ??
    widenKind(pickNumericType(valuesReal.firstValues()), [...valuesReal.pages(), ...(valuesImag?.pages() ?? [])])
  const real = valuesReal.toTypedArray(kind)
  valuesReal.clear()
  const imaginary = valuesImag?.toTypedArray(kind)
  valuesImag?.clear()
  const array = {
    name,
    dataType: matDataTypeFor(kind),
    numElements: real.length,
    dimension: [dim1, real.length / dim1],
    realData: bytesOf(real),
    imaginaryData: imaginary && bytesOf(imaginary),
    isComplex: complex,
  }
  return { name, rawData: buildNumericMatrix(array, true) }
}

function configField(name: string, value: unknown): MatField {
  if (typeof value !== 'number') return textField(name, String(value))
  const field = scalarField(name, () => value)
  field.add(value)
  return numericField(field)
}

function textField(name: string, given: string): MatField {
  const codes = Array.from(sanitizeMatText(given), character => character.charCodeAt(0))
  // Dimensions count characters. Readers differ on UTF-8 whose characters take several bytes, but agree on UTF-16.
  const isAscii = codes.every(code => code < 128)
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
