import { readDatasets } from '@/records/lookup'
import type { StringData } from '@/records/orvex/string-data'
import { STRING_DATA_ID } from './conversion-config'

/** The files as one recording: records may cross the seams. */
export function concatFileStreams(files: readonly Blob[]): { stream: ReadableStream<Uint8Array>; size: number } {
  const size = files.reduce((sum, file) => sum + file.size, 0)
  // A file's own stream can be read into one reused buffer.
  if (files.length === 1) return { stream: files[0].stream(), size }

  const waiting = [...files]
  let reader: ReadableStreamDefaultReader<Uint8Array> | undefined
  const stream = new ReadableStream<Uint8Array>({
    async pull(controller) {
      while ((reader ??= waiting.shift()?.stream().getReader())) {
        const { done, value } = await reader.read()
        if (!done) return controller.enqueue(value)
        reader = undefined
      }
      controller.close()
    },
    cancel(reason) {
      waiting.length = 0
      return reader?.cancel(reason)
    },
  })
  return { stream, size }
}

/** The string records of the files; with a limit, those among so many records of any kind at the start. */
export async function readStringDataRecords(files: readonly Blob[], limit = Infinity): Promise<StringData[]> {
  const { stream, size } = concatFileStreams(files)
  const records: StringData[] = []
  for await (const { dataset, idx } of readDatasets(stream, { size, invalidAction: 'log' })) {
    if (dataset.id === STRING_DATA_ID) records.push(dataset as StringData)
    if (idx + 1 >= limit) break
  }
  return records
}
