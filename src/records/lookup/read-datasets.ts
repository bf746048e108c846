import { sleep } from '@/base/timing'
import { RecordFramer, type TakeRecord } from '@/records/framing'
import { DataRecord, exportedValue } from '@/records/kit'
import { recordClassLookup } from './record-lookup'

export interface DatasetItem {
  dataset: DataRecord
  /** Records framed before this one, those that the id filter left out too. */
  idx: number
  /** Length of all records framed so far, this one included; garbage does not count. */
  bytesRead: number
  /** From 0 to 1; always 0 when the size of the stream is not known. */
  progress: number
}

export interface ReadOptions {
  /** Length of the stream, for the progress. A stream that ends before it fails the reading. */
  size?: number
  /** Aborting it ends the reading with an "AbortError". */
  abortController: AbortController
  /** What becomes of a record with a wrong checksum: it is yielded, dropped, yielded and logged, or ends the reading. */
  invalidAction: 'ignore' | 'skip' | 'log' | 'error'
  /** Only these ids are read; none: all. */
  validDatasetIds: readonly number[]
  /** Start and end. Records without a date are always within. */
  dateRange: readonly Date[]
  /** Gets the bytes between the sound records, piece by piece, but for sync bytes and the headers of damaged records. */
  onSkipped?: (bytes: Uint8Array) => void
}

/** A new set of them each time: an abort controller serves one reading. */
export const defaultReadOptions = (): ReadOptions => ({
  size: undefined,
  abortController: new AbortController(),
  invalidAction: 'ignore',
  validDatasetIds: [],
  dateRange: [],
})

// Small enough to stay in the processor's cache from the reading to the last of its records.
const chunkBytes = 256 * 1024
// A file's bytes may always be ready: without a pause no message, click or redraw would get in until its end.
const longestTurnMs = 25

/**
 * The records of a recorded file. Leaving the loop early stops the reading of the file.
 *
 *     for await (const { dataset, progress } of readDatasets(file.stream(), { size: file.size })) …
 */
export async function* readDatasets(
  stream: ReadableStream<Uint8Array>,
  options: Partial<ReadOptions> = {},
): AsyncGenerator<DatasetItem, void, undefined> {
  const found: DatasetItem[] = []
  function* handOn() {
    for (const item of found.splice(0)) {
      // Records that were ready before the abort must not keep the consumer busy.
      options.abortController?.signal.throwIfAborted()
      yield item
    }
  }
  try {
    for await (const _ of visitDatasets(stream, options, item =>
      found.push({ ...item, dataset: item.dataset.toKept() }),
    ))
      yield* handOn()
  } catch (failure) {
    yield* handOn()
    throw failure
  }
}

/**
 * The same for whole recordings, several times faster: `visit` gets each record as it is found, and the loop gets the
 * progress after each chunk of the file, where it may wait for whatever the visits have left to do.
 * A record is valid during its visit only, for fresh memory for copies would take half of the time: keep its `toKept()`.
 *
 *     for await (const progress of visitDatasets(file.stream(), { size: file.size }, addRow)) await writeRows()
 */
export async function* visitDatasets(
  stream: ReadableStream<Uint8Array>,
  options: Partial<ReadOptions>,
  visit: (item: DatasetItem) => void,
): AsyncGenerator<number, void, undefined> {
  const given = Object.fromEntries(Object.entries(options).filter(([, option]) => option !== undefined))
  const { size, abortController, invalidAction, validDatasetIds, dateRange }: ReadOptions = {
    ...defaultReadOptions(),
    ...given,
  }
  const validIds = new Set(validDatasetIds)
  let bytesRead = 0
  let count = 0
  const getProgress = () => (size ? Math.min(bytesRead / size, 1) : 0)

  const take: TakeRecord = ({ id, version, header_size, data_checksum }, record) => {
    bytesRead += record.length
    const idx = count++
    if (validIds.size > 0 && !validIds.has(id)) return DataRecord.calcCheckSum(record, header_size) === data_checksum
    const dataset = recordClassLookup(id, version).borrowing(record)
    const { checkSumOk } = dataset
    if (isWithin(dataset, dateRange) && (checkSumOk || admitDamaged(dataset, invalidAction)))
      visit({ dataset, idx, bytesRead, progress: getProgress() })
    return checkSumOk
  }

  const framer = new RecordFramer(options.onSkipped)
  let received = 0
  for await (const chunk of readChunks(stream, abortController.signal)) {
    received += chunk.length
    framer.append(chunk, take)
    yield getProgress()
  }
  // The stream of a file that shrinks while it is read just ends, as if it were whole.
  if (size && received < size) throw new Error(`The recording ended after ${received} of its ${size} bytes`)
  const bytesLeft = framer.finish(take)
  if (bytesLeft > 0) console.warn('transformer buffer unexpectedly not empty at flush, buffer length:', bytesLeft)
  yield getProgress()
  abortController.signal.throwIfAborted()
}

function admitDamaged(dataset: DataRecord, invalidAction: ReadOptions['invalidAction']): boolean {
  if (invalidAction === 'error') throw new Error(`Checksum error for dataset: ${dataset.className}`)
  if (invalidAction === 'log') console.warn('Checksum error for dataset:', dataset.toKept())
  return invalidAction !== 'skip'
}

function isWithin(dataset: DataRecord, dateRange: readonly Date[]): boolean {
  if (dateRange.length < 2) return true
  // A record too short for its date has none.
  const date = exportedValue(dataset, 'dateTime')
  return (
    !(date instanceof Date) || (dateRange[0].getTime() <= date.getTime() && date.getTime() <= dateRange[1].getTime())
  )
}

/** Each chunk is valid until the next one is asked for. */
async function* readChunks(
  stream: ReadableStream<Uint8Array>,
  signal: AbortSignal,
): AsyncGenerator<Uint8Array, void, undefined> {
  const { reader, read } = openReader(stream)
  // Ends a read that waits, too.
  const stop = () => reader.cancel().catch(() => undefined)
  signal.addEventListener('abort', stop)
  try {
    let turnStart = performance.now()
    for (;;) {
      signal.throwIfAborted()
      const chunk = await read()
      signal.throwIfAborted()
      if (!chunk) return
      for (let start = 0; start < chunk.length; start += chunkBytes) {
        yield chunk.subarray(start, start + chunkBytes)
        if (performance.now() - turnStart < longestTurnMs) continue
        await sleep(0)
        signal.throwIfAborted()
        turnStart = performance.now()
      }
    }
  } finally {
    signal.removeEventListener('abort', stop)
    await stop()
    reader.releaseLock()
  }
}

/** A file's stream fills one buffer again and again; other streams bring chunks of their own. */
function openReader(stream: ReadableStream<Uint8Array>) {
  try {
    const reader = stream.getReader({ mode: 'byob' })
    let buffer = new ArrayBuffer(chunkBytes)
    const read = async () => {
      const { done, value } = await reader.read(new Uint8Array(buffer))
      if (done) return undefined
      buffer = value.buffer
      return value
    }
    return { reader, read }
  } catch {
    const reader = stream.getReader()
    return { reader, read: async () => (await reader.read()).value }
  }
}
