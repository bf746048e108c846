import { exportedValue, type DataRecord } from '@/records/kit'
import { DatasetTransformStream, type DatasetItem } from './dataset-transform'

export interface ReadOptions {
  /** Length of the stream, for the progress. */
  size?: number
  /** Aborting it ends the reading with an "AbortError". */
  abortController: AbortController
  /** What becomes of a record with a wrong checksum: it is yielded, dropped, yielded and logged, or ends the reading. */
  invalidAction: 'ignore' | 'skip' | 'log' | 'error'
  /** Only these ids are read; none: all. */
  validDatasetIds: readonly number[]
  /** Start and end. Records without a date are always within. */
  dateRange: readonly Date[]
}

/** A new set of them each time: an abort controller serves one reading. */
export const defaultReadOptions = (): ReadOptions => ({
  size: undefined,
  abortController: new AbortController(),
  invalidAction: 'ignore',
  validDatasetIds: [],
  dateRange: [],
})

/**
 * The records of a recorded file. Leaving the loop early stops the reading of the file.
 *
 *     for await (const { dataset, progress } of readDatasets(file.stream(), { size: file.size })) …
 */
export async function* readDatasets(stream: ReadableStream<Uint8Array>, options: Partial<ReadOptions> = {}): AsyncGenerator<DatasetItem & { progress: number }, void, undefined> {
  const given = Object.fromEntries(Object.entries(options).filter(([, option]) => option !== undefined))
  const { size, abortController, invalidAction, validDatasetIds, dateRange }: ReadOptions = { ...defaultReadOptions(), ...given }
  const { signal } = abortController
  const reader = stream.pipeThrough(new DatasetTransformStream(new Set(validDatasetIds))).getReader()
  // Not the pipe's own signal: a pipe that waits for its reader neither ends nor lets go of the file on an abort.
  const stop = () => reader.cancel().catch(() => undefined)
  signal.addEventListener('abort', stop)
  try {
    for (;;) {
      signal.throwIfAborted()
      const { done, value: batch } = await reader.read()
      if (done) break
      for (const item of batch) {
        // Batches that were ready before the abort must not keep the consumer busy.
        signal.throwIfAborted()
        const { dataset } = item
        if (!isWithin(dataset, dateRange)) continue
        if (!dataset.checkSumOk) {
          if (invalidAction === 'skip') continue
          if (invalidAction === 'log') console.warn('Checksum error for dataset:', dataset)
          if (invalidAction === 'error') throw new Error(`Checksum error for dataset: ${dataset.className}`)
        }
        yield { ...item, progress: size ? Math.min(item.bytesRead / size, 1) : 0 }
      }
    }
    signal.throwIfAborted()
  } finally {
    signal.removeEventListener('abort', stop)
    // Without it the pipe would read on to the end of the file.
    await stop()
    reader.releaseLock()
  }
}

function isWithin(dataset: DataRecord, [start, end]: readonly Date[]): boolean {
  if (!start || !end) return true
  // A record too short for its date has none.
  const date = exportedValue(dataset, 'dateTime')
  return !(date instanceof Date) || (start <= date && date <= end)
}
