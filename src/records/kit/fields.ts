import type { Described, Doc, ExportValueType, StorageForm } from './schema'

/** What every field can read from: the data part of the record. */
export interface View {
  readonly _dataView: DataView
}

/**
 * One value of a record of type R. `at` is where the field's offset counts from: 0 in the fixed part, the block's
 * start in a block, the element's start in a list.
 */
export interface Field<T = unknown, R = never> extends Described {
  read: (record: R, at: number) => T
  /** The value of an absent block, where that is not an empty group. */
  empty?: () => T
  /** How the elements lie in the data, where they are whole numbers or flag words side by side. */
  stored?: (record: R, at: number) => StoredSamples | undefined
  cached?: boolean
  exportOnly?: boolean
}

export type RawType = 'u8' | 'i8' | 'u16' | 'i16' | 'u32' | 'i32' | 'f32'

/** A list or matrix as it is stored, row after row: for converters, which would spend most of their time on decoding it. */
export interface StoredSamples {
  type: RawType
  /** Offset of the first sample in the data; all samples lie within the data. */
  start: number
  rows: number
  columns: number
  /** A sample is the stored number times `scale`, or `noValueAs` when the stored number is `noValue`. */
  scale: number
  noValue: number
  noValueAs: number
  /** For flag words: how each member follows from the stored number. */
  members?: { readonly [name: string]: { decode: (low: number, high: number) => unknown } }
}

export interface Inert extends Described {
  inert: true
}

export type Fields = { readonly [name: string]: Field | Inert }

export type Values<F> = {
  readonly [K in keyof F as F[K] extends Inert ? never : K]: F[K] extends Field<infer T> ? T : never
}

/** What the fields need of their record, all together. */
type Needs<F> = {
  [K in keyof F]: F[K] extends Field<unknown, infer R> ? (record: R) => void : never
}[keyof F] extends (record: infer R) => void
  ? R
  : never

/** Turns a stored number into the value; `record` serves scales that stand elsewhere in the record. */
type Convert<T, R> = (raw: number, record: R) => T

interface NumberField {
  (offset: number, doc?: Doc): Field<number, View>
  // NoInfer: what a field needs follows from `convert` alone, not from the place where the field is used.
  <T, R>(offset: number, doc: Doc | undefined, convert: Convert<T, R>): Field<T, NoInfer<R> & View>
}

type ReadNumber = (record: View, at: number) => number

function numberField(readAt: (offset: number) => ReadNumber): NumberField {
  return ((offset: number, doc?: Doc, convert?: Convert<unknown, View> & Partial<Label>) => {
    const raw = readAt(offset)
    if (!convert) return { read: raw, doc }
    return { read: (record: View, at: number) => convert(raw(record, at), record), doc, storage: labelStorage(convert) }
  }) as NumberField
}

// One function literal for each type: the engine then knows what each call does.
export const u8 = numberField(offset => (record, at) => record._dataView.getUint8(at + offset))
export const i8 = numberField(offset => (record, at) => record._dataView.getInt8(at + offset))
export const u16 = numberField(offset => (record, at) => record._dataView.getUint16(at + offset, true))
export const i16 = numberField(offset => (record, at) => record._dataView.getInt16(at + offset, true))
export const u32 = numberField(offset => (record, at) => record._dataView.getUint32(at + offset, true))
export const i32 = numberField(offset => (record, at) => record._dataView.getInt32(at + offset, true))
export const f32 = numberField(offset => (record, at) => record._dataView.getFloat32(at + offset, true))
export const f64 = numberField(offset => (record, at) => record._dataView.getFloat64(at + offset, true))

/** The text of a code, usable as `convert` of a number and in `code()`. */
export interface Label {
  (code: number): string
  texts: string[]
}

/** `unknown` is the text of every other code; a function may make it from the code, or throw a RangeError. */
export function label(
  texts: readonly string[] | Readonly<Record<number, string>>,
  unknown: string | ((code: number) => string) = 'Unknown',
): Label {
  const known: Readonly<Record<number, string | undefined>> = texts
  const other = typeof unknown === 'string' ? () => unknown : unknown
  const all = [...new Set(Object.values(texts)), ...(typeof unknown === 'string' ? [unknown] : [])]
  return Object.assign((code: number) => known[code] ?? other(code), { texts: all })
}

const labelStorage = ({ texts }: Partial<Label>) =>
  texts && ((): StorageForm => ({ data_type: 'uint8', attributes: { enum: texts } }))

/** Anything worked out from the record. */
export function value<T, R>(
  read: (record: R, at: number) => T,
  doc?: Doc,
  type?: ExportValueType,
  storage?: (record: R) => StorageForm,
): Field<T, R> {
  return { read, doc, type, storage }
}

const decoder = new TextDecoder()

/** UTF-8 without the zero bytes, wherever they stand, and without white space at the ends. */
export function decodeText(bytes: Uint8Array): string {
  return decoder.decode(bytes.includes(0) ? bytes.filter(byte => byte !== 0) : bytes).trim()
}

/** A text of a fixed number of bytes; of a short record, as much of it as is there. */
export function text(offset: number, length: number, doc?: Doc): Field<string, View> {
  return { read: (record, at) => decodeText(bytesOf(record._dataView, at + offset, length)), doc, type: 'Text' }
}

/** A copy of the bytes, up to the end of the data when no length is given. */
export function bytes(offset: number, length?: number, doc?: Doc): Field<Uint8Array, View> {
  return { read: (record, at) => bytesOf(record._dataView, at + offset, length), doc, type: 'RawBytes' }
}

function bytesOf(view: DataView, position: number, length = Infinity): Uint8Array {
  const start = Math.min(position, view.byteLength)
  const count = Math.min(length, view.byteLength - start)
  return new Uint8Array(view.buffer, view.byteOffset + start, count).slice()
}

/** An object of several values, read as a whole: it fails when one of them lies outside the data. */
export function group<M extends Fields>(members: M, doc?: Doc): Field<Values<M>, Needs<M>> {
  const names = Object.keys(members).filter(name => !members[name].inert)
  const reads = names.map(name => (members[name] as Field).read as (record: unknown, at: number) => unknown)
  const blank = Object.fromEntries(names.map(name => [name, undefined as unknown]))
  const read = (record: unknown, at: number) => {
    const values = { ...blank }
    for (let i = 0; i < names.length; i++) values[names[i]] = reads[i](record, at)
    return values as Values<M>
  }
  return { read, doc, members }
}

/** Computed at the first read of a record and kept: the same object then comes back each time. */
export const cached = <F extends Field>(field: F): F => ({ ...field, cached: true })

/** A field that converters write, but that the object form leaves out. */
export const exportOnly = <F extends Field>(field: F): F => ({ ...field, exportOnly: true })

/** An entry of the export schema that never has a value. */
export const inert = (doc: Doc, type?: ExportValueType): Inert => ({ doc, type, inert: true })

/** The same field some bytes later; a function serves layouts that shift with the record. */
export function moved<T, R1, R2>(
  by: number | ((record: R1) => number),
  field: Field<T, R2>,
): Field<T, NoInfer<R1 & R2>> {
  const { read, stored, storage } = field
  const shift = typeof by === 'number' ? () => by : by
  return {
    ...field,
    read: (record, at) => read(record, at + shift(record)),
    stored: stored && ((record, at) => stored(record, at + shift(record))),
    storage: storage && ((record, at) => storage(record, at + shift(record as R1))),
  }
}

/** The fields of a table in another order; keys that are not named are left out. */
export function inOrder<F, K extends keyof F>(table: F, keys: readonly K[]): Pick<F, K> {
  return Object.fromEntries(keys.map(key => [key, table[key]])) as unknown as Pick<F, K>
}
