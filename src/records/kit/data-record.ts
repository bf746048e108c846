import { wordChecksum } from '@/base/checksums'
import { flattenGetters } from './getters'
import type { ExportSchema, StorageSchema } from './schema'

/** The class-level side of a record class, as readers and converters use it. */
interface RecordStatics {
  validIds: readonly number[]
  /** The data-layout version by which a reader chooses among classes of one id; none for most. */
  version: number | undefined
  /** Fixed total size of a structure; none for records of variable size. */
  validStructSize: number | undefined
  isAbstract: boolean
  className: string
  idLabels: Readonly<Record<number, string>>
  exportConfig: ExportSchema
  /** Where in the record its id stands: the platforms differ. */
  idPosition: number
  /** Names of the getters that make up the object form, in order. */
  objectKeys: readonly string[]
  cacheSize: number
  /** True when the bytes, from the sync byte on, begin with a sound header of this class. */
  validateHeader(bytes: Uint8Array): boolean
  getHeaderSize(bytes: Uint8Array): number
  getDataSize(bytes: Uint8Array): number
  /** The byte that tells the version of the data layout, where records have one. */
  getVersion(bytes: Uint8Array): number | undefined
  /** A record that may do without a copy of its bytes, and so is valid only as long as they are. */
  borrowing(bytes: Uint8Array): DataRecord
}

/** A record class that can be constructed from the bytes of one whole record. */
export type RecordType = RecordStatics & (new (bytes: Uint8Array) => DataRecord)

const emptyChecksum = wordChecksum(new Uint8Array(0))
const longestHeaderSum = 16

/** The root of all records of both platforms. It owns copies of its bytes, unless made by `borrowing`, and decodes values when they are read. */
export abstract class DataRecord {
  static validIds: readonly number[] = []
  static version: number | undefined
  static validStructSize: number | undefined
  static isAbstract = true
  static className = ''
  static idLabels: Readonly<Record<number, string>> = {}
  static exportConfig: ExportSchema = {}
  static idPosition = 1
  static objectKeys: readonly string[] = ['isValid', 'checkSumOk']
  static cacheSize = 0
  static flattenGetters = flattenGetters

  /** The 16-bit word checksum of the bytes from `start` up to `end`. */
  static calcCheckSum(bytes: Uint8Array, start = 0, end = bytes.length): number {
    const length = end - start
    if (length > longestHeaderSum || length % 2 !== 0) return wordChecksum(bytes.subarray(start, end))
    // A view of the few bytes of a header would cost more than their sum.
    let sum = emptyChecksum
    for (let i = start; i < end; i += 2) sum += bytes[i] + bytes[i + 1] * 256
    return sum & 0xffff
  }

  static getVersion(_bytes: Uint8Array): number | undefined {
    return undefined
  }

  static borrowing(bytes: Uint8Array): DataRecord {
    return new (this as unknown as RecordType)(bytes)
  }

  readonly rawHeader: Uint8Array
  readonly rawData: Uint8Array
  /** Offset 0 is the first data byte. */
  readonly _dataView: DataView
  protected _isValid = false
  /** Values of cached fields, by the slot that the class gave them. */
  readonly _cache: unknown[]
  /** Start and length of each data block found so far. */
  _layout: number[] | undefined = undefined
  /** The group that `exportedValue` read last. */
  _lastGroup: unknown = undefined
  _lastGroupName = ''

  constructor(header: Uint8Array, data: Uint8Array) {
    this.rawHeader = header
    this.rawData = data
    this._dataView = new DataView(data.buffer, data.byteOffset, data.length)
    this._cache = new Array(new.target.cacheSize)
  }

  abstract get headerSize(): number
  abstract get dataSize(): number
  abstract get checkSumOk(): boolean

  get isValid(): boolean {
    return this._isValid
  }

  get id(): number {
    return this.rawHeader[this._statics.idPosition]
  }

  get size(): number {
    return this.dataSize + this.headerSize
  }

  get isValidHeader(): boolean {
    return this._statics.validateHeader(this.rawHeader)
  }

  get className(): string {
    return this._statics.className
  }

  /** The display name of this kind of record. */
  get label(): string {
    return this._statics.idLabels[this.id] ?? this.className
  }

  get _statics(): RecordStatics {
    return this.constructor as unknown as RecordStatics
  }

  /**
   * Records that have the same values, each at the same place, share one object here. Only a class whose records come by
   * the million needs it.
   */
  get shape(): object | undefined {
    return undefined
  }

  /** A record that outlasts the bytes that this one may have borrowed. */
  toKept(): DataRecord {
    return this
  }

  /** All values as one new object; fails with a RangeError when a value lies outside the data. */
  _toObject(): Record<string, unknown> {
    const { blank, keys, getters } = objectFormOf(this._statics)
    const object = { ...blank }
    for (let i = 0; i < keys.length; i++) object[keys[i]] = getters[i].call(this)
    return object
  }

  /** As `_toObject`, which holds plain values only: there is nothing left to flatten. */
  toObject(): Record<string, unknown> {
    return this._toObject()
  }

  toStorageSchema(_length = 1000, _chunk = 1000): StorageSchema {
    return {}
  }
}

interface ObjectForm {
  /** Copying an object that has all keys is several times faster than adding them one by one. */
  blank: Record<string, unknown>
  keys: readonly string[]
  getters: (() => unknown)[]
}

const objectForms = new WeakMap<RecordStatics, ObjectForm>()

function objectFormOf(statics: RecordStatics): ObjectForm {
  const known = objectForms.get(statics)
  if (known) return known
  const keys = statics.objectKeys
  const { prototype } = statics as unknown as { prototype: object }
  const form = {
    keys,
    blank: Object.fromEntries(keys.map(key => [key, undefined])),
    getters: keys.map(key => getterOf(prototype, key)),
  }
  objectForms.set(statics, form)
  return form
}

// The most derived getter, so that one written in a class body takes the place of the table's.
function getterOf(prototype: object, key: string): () => unknown {
  for (let owner: object | null = prototype; owner; owner = Object.getPrototypeOf(owner) as object | null) {
    const getter = Object.getOwnPropertyDescriptor(owner, key)?.get
    if (getter) return getter as () => unknown
  }
  return function (this: Record<string, unknown>) {
    return this[key]
  }
}
