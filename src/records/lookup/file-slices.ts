import { recordHeaderAt } from '@/records/framing'
import { syncByte, type DataRecord } from '@/records/kit'
import { createDataset } from './record-lookup'

/** A file that is read region by region. */
export interface FileSource {
  /** In bytes. */
  size: number
  /** The bytes of a region, clamped to the file; none outside it. */
  read: (offset: number, length: number) => Promise<Uint8Array>
}

/** The records in a buffer that holds the file's bytes from `fileOffset` on; one that runs past it is read whole. */
export async function* scanFileRecords(
  file: FileSource,
  fileOffset: number,
  buffer: Uint8Array,
  signal?: AbortSignal,
): AsyncGenerator<DataRecord, void, undefined> {
  let start = 0
  while (start <= buffer.length - 11) {
    failIfCancelled(signal)
    const header = recordHeaderAt(buffer, start)
    if (!header) {
      const sync = buffer.indexOf(syncByte, start + 1)
      if (sync < 0) return
      start = sync
      continue
    }
    const length = header.header_size + header.data_size
    if (fileOffset + start + length > file.size) return
    const isWhole = start + length <= buffer.length
    const bytes = isWhole
      ? buffer.subarray(start, start + length)
      : await readFileSlice(file, fileOffset + start, length, signal)
    if (bytes.length < length) return
    yield createDataset(header.id, header.version, bytes)
    start += length
  }
}

/** The bytes of a region, clamped to the file. */
export async function readFileSlice(
  file: FileSource,
  offset: number,
  length: number,
  signal?: AbortSignal,
): Promise<Uint8Array> {
  if (file.size <= 0 || length <= 0 || offset >= file.size) return new Uint8Array(0)
  failIfCancelled(signal)
  const start = Math.max(offset, 0)
  return file.read(start, Math.min(length, file.size - start))
}

function failIfCancelled(signal?: AbortSignal): void {
  if (signal?.aborted) throw new Error('Cancelled')
}
