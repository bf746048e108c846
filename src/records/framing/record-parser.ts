import type { RecordType } from '@/records/kit'
import { createDatasetStream, type DatasetStream } from './dataset-stream'
import { longestRecord } from './record-header'

/** The record classes of a family by class name. The order decides between classes that share an id. */
export type RecordTypes = Readonly<Record<string, RecordType>>

export interface RecordFrame {
  /** The class for the record's id and version, or "Unknown" when its version has none. */
  className: string
  classId: number
  /** The whole record, header included. */
  data: Uint8Array
}

interface NamedRecordType {
  className: string
  dataClass: RecordType
}

export interface RecordParser {
  id2dataClass: (id: number, version?: number) => NamedRecordType | undefined
  /** A new stream pair: one for each run. */
  parser: (options?: { timeout?: number }) => DatasetStream<RecordFrame>
}

// Sync byte, id, size and checksum of a first-generation structure without data.
const shortestRecord = 6

/**
 * The parser of a family's live stream.
 *
 *     const { parser } = createRecordParser({ validHeaderLength: [10, 12], dataTypes: veyraDataTypes })
 *     const { readable, writable } = parser()
 */
export function createRecordParser({ validHeaderLength, dataTypes }: { validHeaderLength: number | readonly number[]; dataTypes: RecordTypes }): RecordParser {
  const classesById = new Map<number, NamedRecordType[]>()
  for (const [className, dataClass] of Object.entries(dataTypes)) {
    if (dataClass.isAbstract) continue
    for (const id of dataClass.validIds) {
      classesById.set(id, [...(classesById.get(id) ?? []), { className, dataClass }])
    }
  }
  // The classes of a family are all of one platform, and so have their id at one place.
  const [anyClass] = Object.values(dataTypes)
  const idPosition = anyClass?.idPosition ?? 2

  const id2dataClass = (id: number, version?: number) => {
    const classes = classesById.get(id)
    if (!classes) return undefined
    if (version === undefined) return classes[0]
    const unversioned = classes.find(({ dataClass }) => dataClass.version === undefined)
    if (unversioned) return unversioned
    return classes.length === 1 ? classes[0] : classes.find(({ dataClass }) => dataClass.version === version)
  }

  const validator = (bytes: Uint8Array) => {
    const dataClass = id2dataClass(bytes[idPosition])?.dataClass
    if (!dataClass?.validateHeader(bytes)) return -1
    const headerSize = dataClass.getHeaderSize(bytes)
    const length = headerSize + dataClass.getDataSize(bytes)
    // Noise can pass for a first-generation structure of no length at all, where the search would stand still.
    return length >= Math.max(headerSize, shortestRecord) && length <= longestRecord ? length : -1
  }

  const dataParser = (data: Uint8Array): RecordFrame => {
    const classId = data[idPosition]
    const version = anyClass?.getVersion(data)
    return { className: id2dataClass(classId, version)?.className ?? 'Unknown', classId, data }
  }

  return {
    id2dataClass,
    parser: ({ timeout } = {}) => createDatasetStream({ dataParser, validator, validHeaderLength, timeout }),
  }
}
