import type { RecordTypes } from '@/records/framing'
import type { DataRecord, RecordType } from '@/records/kit'
import { recordSetsOfFiles } from './record-sets'
import { Unknown } from './unknown'

// Both are built at their first use: this module may be imported while the record classes are still loading.
let union: RecordTypes | undefined
let classes: Map<string, RecordType> | undefined

/** The classes of all recorded files by name: each name has its first place and its last class. */
export function allRecordTypes(): RecordTypes {
  union ??= Object.assign({}, ...recordSetsOfFiles) as RecordTypes
  return union
}

/** The class for a record of a file. `version` is its first data byte. */
export function recordClassLookup(id: number, version = 0): RecordType {
  classes ??= classesByKey(Object.values(allRecordTypes()))
  return classes.get(`${id}_${version}`) ?? classes.get(`${id}`) ?? Unknown
}

/** The record object for the bytes of one whole record. */
export function createDataset(id: number, version: number | undefined, bytes: Uint8Array): DataRecord {
  return new (recordClassLookup(id, version))(bytes)
}

function classesByKey(types: RecordType[]): Map<string, RecordType> {
  const byKey = new Map<string, RecordType>()
  const enter = (key: string, type: RecordType) => byKey.has(key) || byKey.set(key, type)
  for (const type of types) {
    for (const id of type.validIds) enter(type.version === undefined ? `${id}` : `${id}_${type.version}`, type)
  }
  // A version without a class of its own is read by the first class of the id.
  for (const type of types) for (const id of type.validIds) enter(`${id}`, type)
  return byKey
}
