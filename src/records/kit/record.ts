import type { DataRecord } from './data-record'
import type { Field, Fields, Inert, StoredSamples, Values, View } from './fields'
import { exportSchemaOf, storageSchemaOf, type StorageSchema } from './schema'
import { perShape } from './shape'

/** Where a block begins: in front of the first one stands whatever `offsetOfData` says. */
interface WithBlocks extends View {
  readonly offsetOfData: number
}

/** The bytes of a block, or false when the record carries none. */
type BlockLength<R> = (record: R, start: number) => number | false

interface BlockField<T = unknown, R = never> extends Field<T, R> {
  blockLength: BlockLength<R>
  /** Bytes per unit of the length getter. */
  lengthUnit: number
  lenient: boolean
  byMember: boolean
}

type OrEmpty<T> = T extends readonly unknown[] ? T : Partial<T>

/**
 * A block of the variable part. Blocks follow one another without gaps in the order of the table, behind those of the
 * base class. An absent block reads as an empty list or group; one that runs past the end of the data fails with a
 * RangeError, unless `lenient` leaves the matter to its content. The record also gets the getter `_<name>Length`.
 * `byMember` lets exports read one member of a group without the others, in a fraction of the time: for records that come by
 * the million, and groups of which no member fails while the block lies within the data.
 */
export function block<T, R1, R2>(
  length: BlockLength<R1>,
  content: Field<T, R2>,
  options: { lengthUnit?: number; lenient?: boolean; byMember?: boolean } = {},
): BlockField<OrEmpty<T>, NoInfer<R1 & R2> & WithBlocks> {
  return {
    ...(content as Field<OrEmpty<T>, R2>),
    blockLength: length,
    lengthUnit: options.lengthUnit ?? 1,
    lenient: options.lenient ?? false,
    byMember: options.byMember ?? false,
  }
}

/** What a concrete class is; without it, a class made by `record` is an abstract base. */
interface Identity {
  className: string
  /** The display name for each record id. */
  idLabels: Readonly<Record<number, string>>
  /** The ids in another order than ascending. */
  validIds?: readonly number[]
  version?: number
  validStructSize?: number
}

type RecordBase = { [K in keyof typeof DataRecord]: (typeof DataRecord)[K] } & (abstract new (
  bytes: Uint8Array,
) => DataRecord)

type BlockLengths<F> = {
  readonly [K in keyof F as F[K] extends BlockField ? `_${K & string}Length` : never]: number
}

type Made<B extends RecordBase, F> = { [K in keyof B as K extends 'prototype' ? never : K]: B[K] } & (new (
  bytes: Uint8Array,
) => InstanceType<B> & Values<F> & BlockLengths<F>)

/** A table whose fields find everything that they need in the record. */
type Fitting<B extends RecordBase, F> = {
  [K in keyof F]: F[K] extends Inert ? F[K] : Field<unknown, InstanceType<B> & Values<F> & BlockLengths<F>>
}

/**
 * Makes the class of a record from one table: its getters, object form, export schema and storage schema. The order of
 * the table is the order of all four. A key that the base class has too keeps the base's place.
 *
 *     export class Battery extends record(
 *       OrvexDataRecord,
 *       { voltage: u16(4, basic('Battery voltage', { unit: 'V', precision: 1 }), raw => raw / 10) },
 *       { className: 'Battery', idLabels: { 7: 'Battery' } },
 *     ) {}
 */
export function record<B extends RecordBase, F extends Fields>(
  base: B,
  table: F & Fitting<B, F>,
  identity?: Identity,
): Made<B, F> {
  const fields = table as Fields
  const names = Object.keys(fields).filter(name => !fields[name].inert)
  const objectKeys = names.filter(name => !(fields[name] as Field).exportOnly)
  const parent = base as unknown as ConcreteBase
  const blocks = [...(parent._blocks ?? [])]

  class RecordOfTable extends parent {
    static override _blocks = blocks
    static override isAbstract = !identity
    static override className = identity?.className ?? ''
    static override idLabels = identity?.idLabels ?? {}
    static override validIds = identity?.validIds ?? Object.keys(identity?.idLabels ?? {}).map(Number)
    static override version = identity?.version
    static override validStructSize = identity?.validStructSize
    static override exportConfig = { ...parent.exportConfig, ...exportSchemaOf(fields) }
    static override objectKeys = [...new Set([...parent.objectKeys, ...objectKeys])]
    static override cacheSize = parent.cacheSize + names.filter(name => (fields[name] as Field).cached).length

    override toStorageSchema(length = 1000, chunk = 1000): StorageSchema {
      const schema = super.toStorageSchema(length, chunk)
      for (const [name, field] of Object.entries(fields)) {
        const isBlock = 'blockLength' in field
        // A block that the record does not carry has no entry.
        if (isBlock && !((this as unknown as Lengths)[`_${name}Length`] > 0)) continue
        const entry = storageSchemaOf(field, this, isBlock ? startOfBlock(this, name) : 0, length, chunk)
        if (entry) schema[name] = entry
      }
      return schema
    }
  }

  let slot = parent.cacheSize
  for (const name of names) {
    const field = fields[name] as Reading & Partial<BlockField>
    let read = field.read
    if (field.blockLength) {
      const index = blocks.push({ ...(field as unknown as LocatedBlock), name }) - 1
      read = blockReader(blocks, index)
      defineGetter(RecordOfTable.prototype, `_${name}Length`, lengthReader(blocks, index))
    }
    defineGetter(RecordOfTable.prototype, name, field.cached ? cachedReader(read, slot++) : read)
  }
  return RecordOfTable as unknown as Made<B, F>
}

interface ConcreteBase extends Omit<typeof DataRecord, 'prototype'> {
  new (bytes: Uint8Array): DataRecord & { headerSize: number; dataSize: number; checkSumOk: boolean }
  _blocks?: LocatedBlock[]
}

type Lengths = Record<string, number>
type Read = (record: DataRecord, at: number) => unknown
type Reading = { read: Read; cached?: boolean }
type LocatedBlock = BlockField<unknown, DataRecord> & { name: string }

function defineGetter(prototype: object, name: string, read: Read): void {
  Object.defineProperty(prototype, name, {
    configurable: true,
    get(this: DataRecord) {
      return read(this, 0)
    },
  })
}

function cachedReader(read: Read, slot: number): Read {
  return record => {
    const kept = record._cache[slot]
    return kept !== undefined ? kept : (record._cache[slot] = read(record, 0))
  }
}

const absent = -1

function blockReader(blocks: LocatedBlock[], index: number): Read {
  const { read, empty, lenient } = blocks[index]
  return record => {
    const length = lengthOf(record, blocks, index)
    if (length === absent) return empty ? empty() : {}
    const start = layoutUpTo(record, blocks, index)[2 * index]
    if (!lenient && start + length > record._dataView.byteLength) {
      throw new RangeError('Offset is outside the bounds of the data')
    }
    return read(record, start)
  }
}

function lengthReader(blocks: LocatedBlock[], index: number): Read {
  const { lengthUnit } = blocks[index]
  return record => Math.max(lengthOf(record, blocks, index), 0) / lengthUnit
}

/** Behind a damaged block no other can be found, but one that the record does not carry is still known to be absent. */
function lengthOf(record: DataRecord, blocks: LocatedBlock[], index: number): number {
  try {
    return layoutUpTo(record, blocks, index)[2 * index + 1]
  } catch (error) {
    if (blocks[index].blockLength(record, 0) === false) return absent
    throw error
  }
}

/** Start and length of the blocks up to `index`, in turn. Later ones may be out of reach in a damaged record. */
function layoutUpTo(record: DataRecord, blocks: LocatedBlock[], index: number): number[] {
  const layout = (record._layout ??= [])
  for (let i = layout.length / 2; i <= index; i++) {
    const start =
      i === 0 ? (record as unknown as WithBlocks).offsetOfData : layout[2 * i - 2] + Math.max(layout[2 * i - 1], 0)
    const length = blocks[i].blockLength(record, start)
    layout.push(start, length === false ? absent : length)
  }
  return layout
}

/** Undefined for a block that is absent or runs past the end of the data. */
function startOfWholeBlock(record: DataRecord, blocks: LocatedBlock[], index: number): number | undefined {
  const layout = layoutUpTo(record, blocks, index)
  const start = layout[2 * index]
  const length = layout[2 * index + 1]
  return length === absent || start + length > record._dataView.byteLength ? undefined : start
}

const blocksOf = (record: DataRecord) => (record.constructor as unknown as ConcreteBase)._blocks ?? []

/** The offset in the data part at which a block begins, for those who change recorded data in place. */
export function startOfBlock(record: DataRecord, name: string): number {
  const blocks = blocksOf(record)
  const index = blocks.findIndex(located => located.name === name)
  if (index < 0) throw new Error(`${record.className} has no block ${name}`)
  return layoutUpTo(record, blocks, index)[2 * index]
}

type BlockMember = Partial<Pick<LocatedBlock, 'read' | 'stored'>>

/** Reads one member of the block `name` in records of the class of `example`; undefined unless that block is `byMember`. */
export function blockMemberReader(
  example: DataRecord,
  name: string,
  member: string,
): ((record: DataRecord) => unknown) | undefined {
  const blocks = blocksOf(example)
  const index = blocks.findLastIndex(located => located.name === name)
  const read = blocks[index]?.byMember && (blocks[index].members?.[member] as BlockMember | undefined)?.read
  if (!read) return undefined
  const startIn = perShape(record => startOfWholeBlock(record, blocks, index))
  return record => {
    const start = startIn(record)
    return start === undefined ? undefined : read(record, start)
  }
}

/**
 * Finds the stored samples at an export path, a block or a member of one that is `byMember`, in records of the class of
 * `example`; undefined when the class has no samples there. The finder gives nothing for a record whose block is absent or
 * damaged, or that is of another class.
 */
export function storedSamplesFinder(
  example: DataRecord,
  path: string,
): ((record: DataRecord) => StoredSamples | undefined) | undefined {
  const type = example.constructor
  const blocks = blocksOf(example)
  const [name, ...members] = path.split('.')
  const index = blocks.findLastIndex(located => located.name === name)
  const block = blocks[index]
  const member = block?.byMember ? (block.members?.[members.join('.')] as BlockMember | undefined) : undefined
  const stored = (members.length === 0 ? block : member)?.stored
  if (!stored) return undefined
  return record => {
    if (record.constructor !== type) return undefined
    try {
      const start = startOfWholeBlock(record, blocks, index)
      return start === undefined ? undefined : stored(record, start)
    } catch (error) {
      if (error instanceof RangeError) return undefined
      throw error
    }
  }
}
