import { RecordFramer, type TakeRecord } from '@/records/framing'
import { DataRecord } from '@/records/kit'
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
    let batch: DatasetItem[] = []
    const take: TakeRecord = ({ id, version, header_size, data_checksum }, record) => {
      bytesRead += record.length
      const place = { idx: idx++, bytesRead }
      if (validIds.size > 0 && !validIds.has(id)) return DataRecord.calcCheckSum(record, header_size) === data_checksum
      const dataset = createDataset(id, version, record)
      batch.push({ dataset, ...place })
      return dataset.checkSumOk
    }
    const handOn = (controller: TransformStreamDefaultController<DatasetItem[]>) => {
      if (batch.length > 0) controller.enqueue(batch)
      batch = []
    }
    super(
      {
        transform(chunk, controller) {
          framer.append(chunk, take)
          handOn(controller)
        },
        flush(controller) {
          const bytesLeft = framer.finish(take)
          handOn(controller)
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
