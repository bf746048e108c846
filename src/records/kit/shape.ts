import type { DataRecord } from './data-record'

/** For what follows from a record's shape alone, such as where a block begins: it is worked out anew for a new shape only. */
export function perShape<T>(workOut: (record: DataRecord) => T): (record: DataRecord) => T {
  let shape: object | undefined
  let result: T
  return record => {
    if (!shape || shape !== record.shape) {
      result = workOut(record)
      shape = record.shape
    }
    return result
  }
}
