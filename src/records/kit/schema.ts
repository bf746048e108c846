import { ExportLevel } from '@/records/export-level'

/** The shape of an exported value; a date and time is recognised by itself, whatever its entry announces. */
export type ExportValueType =
  'Num' | 'Bit' | 'Text' | 'RawBytes' | 'NumArray' | 'Matrix' | 'ObjectArray' | 'ObjectMatrix'

/** One value that a converter can write. */
export interface ExportConfigEntry {
  /** The value is a list of [real, imaginary] pairs. */
  complex: boolean
  level: ExportLevel
  /** Columns are sorted by it, stably: entries of equal order keep their place in the schema. */
  order: number
  name: string
  /** Names of getters and members from the record on, joined by dots. */
  path: string
  type: ExportValueType
  description: string[]
  unit?: string
  /** Decimals of a value that is not whole. */
  precision?: number
}

/** The key is the path with each dot as an underscore. */
export type ExportSchema = Record<string, ExportConfigEntry>

export interface StorageSchemaEntry {
  data_type: 'float32' | 'float64' | 'uint8' | 'uint16' | 'bool'
  shape: number[]
  chunk_shape: number[]
  attributes: { dimensions: string[]; level: ExportLevel; [name: string]: unknown }
}

export interface StorageSchema {
  [key: string]: StorageSchemaEntry | StorageSchema
}

/** What a field's storage entry departs in from one float per record. `sizes` are those of the axes beside time. */
export interface StorageForm {
  data_type?: StorageSchemaEntry['data_type']
  dimensions?: string[]
  sizes?: number[]
  chunkSizes?: number[]
  attributes?: Record<string, unknown>
}

/** What the converters' users read about a value. Without it a value is in the object form, but not exported. */
export interface Doc {
  level: ExportLevel
  description: string[]
  name?: string
  unit?: string
  precision?: number
  order?: number
  type?: ExportValueType
  complex?: boolean
  storage?: (record: never, at: number) => StorageForm
}

type Extras = Omit<Doc, 'level' | 'description'>
export type Describe = (description: string | string[], extras?: Extras) => Doc

const describeAt =
  (level: ExportLevel): Describe =>
  (description, extras) => ({ level, description: [description].flat(), ...extras })

/** Exported at every level. */
export const basic = describeAt(ExportLevel.basic)
/** Exported at level "all" only. */
export const all = describeAt(ExportLevel.all)
/** Never exported. */
export const hidden = describeAt(ExportLevel.hide)

/** Anything with a place in the schemas: a field of a record, a bit of a word, a member of a group. */
export interface Described {
  doc?: Doc
  type?: ExportValueType
  members?: { readonly [name: string]: Described }
  storage?: (record: never, at: number) => StorageForm
  /** Stands in the export schema, but has no value: its column is never written. */
  inert?: boolean
}

export function exportSchemaOf(members: { readonly [name: string]: Described }, parents: string[] = []): ExportSchema {
  const schema: ExportSchema = {}
  for (const [key, described] of Object.entries(members)) {
    const path = [...parents, key]
    if (described.doc) schema[path.join('_')] = exportEntry(path, described, described.doc)
    else if (described.members) Object.assign(schema, exportSchemaOf(described.members, path))
  }
  return schema
}

function exportEntry(path: string[], described: Described, doc: Doc): ExportConfigEntry {
  return {
    complex: doc.complex ?? false,
    level: doc.level,
    order: doc.order ?? 9999,
    name: doc.name ?? path.map((part, i) => (i === 0 ? part : part[0].toUpperCase() + part.slice(1))).join(''),
    path: path.join('.'),
    type: doc.type ?? described.type ?? 'Num',
    description: doc.description,
    ...(doc.unit !== undefined && { unit: doc.unit }),
    ...(doc.precision !== undefined && { precision: doc.precision }),
  }
}

/** The storage entry of a field, or of each member of a group; texts and undocumented values have none. */
export function storageSchemaOf(
  described: Described,
  record: object,
  at: number,
  length: number,
  chunk: number,
): StorageSchemaEntry | StorageSchema | undefined {
  const { doc, members, type, inert } = described
  if (inert) return undefined
  if (doc) {
    const isText = type === 'Text' || type === 'RawBytes'
    return isText && !doc.storage ? undefined : storageEntry(described, doc, record, at, length, chunk)
  }
  if (!members) return undefined
  const schema: StorageSchema = {}
  for (const [name, member] of Object.entries(members)) {
    const entry = storageSchemaOf(member, record, at, length, chunk)
    if (entry) schema[name] = entry
  }
  return schema
}

function storageEntry(
  { type, storage }: Described,
  doc: Doc,
  record: object,
  at: number,
  length: number,
  chunk: number,
): StorageSchemaEntry {
  const own = storage?.(record as never, at)
  const stated = doc.storage?.(record as never, at)
  const { data_type, dimensions = ['time'], sizes = [], chunkSizes = sizes } = { ...own, ...stated }
  const shape = (time: number, others: number[]) => {
    const rest = others.values()
    return dimensions.map(dimension => (dimension === 'time' ? time : (rest.next().value ?? 0)))
  }
  return {
    data_type: data_type ?? (type === 'Bit' ? 'bool' : 'float32'),
    shape: shape(length, sizes),
    chunk_shape: shape(chunk, chunkSizes),
    attributes: {
      ...(doc.name !== undefined && { exportName: doc.name }),
      ...(doc.unit !== undefined && { unit: doc.unit }),
      ...own?.attributes,
      ...stated?.attributes,
      dimensions,
      level: doc.level,
    },
  }
}
