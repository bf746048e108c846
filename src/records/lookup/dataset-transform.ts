import { RecordFramer } from '@/records/framing'
import type { DataRecord } from '@/records/kit'
import { createDataset } from './record-lookup'

export interface DatasetItem {
  dataset: DataRecord
  /** Records framed before this one, those that the id filter left out too. */
  idx: number
  /** Length of all records framed so far, this one included; garbage does not count. */
  bytesRead: number
}

// Room for some chunks, not for the file: reading ahead of the consumer would only fill the memory.
const inputQueueBytes = 4 * 1024 * 1024
const outputQueueBatches = 2

/** Chunks of a recorded file in, lists of records out; an empty filter lets every id through. */
export class DatasetTransformStream extends TransformStream<Uint8Array, DatasetItem[]> {
  constructor(validIds: ReadonlySet<number> = new Set()) {
    const framer = new RecordFramer()
    let bytesRead = 0
    let idx = 0
    super(
      {
        transform(chunk, controller) {
          const batch: DatasetItem[] = []
          framer.append(chunk, ({ id, version }, record) => {
            bytesRead += record.length
            if (validIds.size === 0 || validIds.has(id)) {
              batch.push({ dataset: createDataset(id, version, record), idx, bytesRead })
            }
            idx++
          })
          if (batch.length > 0) controller.enqueue(batch)
        },
        flush() {
          const { bytesLeft } = framer
          if (bytesLeft > 0) {
            console.warn('transformer buffer unexpectedly not empty at flush, buffer length:', bytesLeft)
          }
        },
      },
      new ByteLengthQueuingStrategy({ highWaterMark: inputQueueBytes }),
      new CountQueuingStrategy({ highWaterMark: outputQueueBatches }),
    )
  }
}
