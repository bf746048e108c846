import { existsSync } from 'node:fs'
import { promisify } from 'node:util'
import { constants, crc32, deflateRaw } from 'node:zlib'
import type { DeflatedPiece } from '@/host/protocol'
import { joinFileName, openInPlace, openReplacement, writeAll } from '@/host/services/output-file'
import type { OutputFile, PartName } from '@/host/services/output-file'
import type { ServiceFactory } from '@/host/services/service'

interface OpenFile {
  output: OutputFile
  isReplacement: boolean
  partName?: PartName
  /** Ends with the write that was asked for last, whether it failed or not. */
  lastWrite: Promise<void>
  /** Of the first write that failed. */
  failure?: unknown
}

const compress = promisify(deflateRaw)
/**
 * The fastest level. A full flush ends the piece on a whole byte and leaves the stream open for the next one. Output in
 * large chunks spares the thread its stops.
 */
const pieceOptions = { level: 1, finishFlush: constants.Z_FULL_FLUSH, chunkSize: 256 * 1024 }

/** Files that a page writes, by handles that count from 1 for every page. */
export const createFileWriterService: ServiceFactory = () => {
  const files = new Map<number, OpenFile>()
  /** The host must not end between the close of a file and its renaming. */
  let endings: Promise<unknown> = Promise.resolve()
  let nextHandle = 1
  let isDisposed = false

  async function openFile(path: string, isReplacement: boolean): Promise<number> {
    const output = await (isReplacement ? openReplacement(path) : openInPlace(path))
    if (isDisposed) {
      await output.drop()
      throw new Error('The page that opened the file is gone')
    }
    const handle = nextHandle++
    files.set(handle, { output, isReplacement, lastWrite: Promise.resolve() })
    return handle
  }

  function requireFile(handle: number): OpenFile {
    const entry = files.get(handle)
    if (!entry) throw new Error('Recording file is not open')
    return entry
  }

  async function append(handle: number, bytes: Uint8Array | Promise<Uint8Array>): Promise<void> {
    const entry = requireFile(handle)
    const write = entry.lastWrite.then(async () => {
      // What stays of a replacement must be its beginning, without a hole.
      if (entry.isReplacement && entry.failure) throw entry.failure
      await writeAll(entry.output.file, await bytes)
    })
    entry.lastWrite = write.catch(failure => void (entry.failure ??= failure))
    await write
  }

  async function appendDeflated(handle: number, bytes: Uint8Array): Promise<DeflatedPiece> {
    // Begins at once, on a thread beside this one: only the writing waits for its turn.
    const compressing = compress(bytes, pieceOptions)
    const [deflated] = await Promise.all([compressing, append(handle, compressing)])
    return { size: bytes.length, crc32: crc32(bytes), deflatedSize: deflated.length }
  }

  async function endFile(handle: number, end: (entry: OpenFile) => Promise<void>): Promise<void> {
    const entry = files.get(handle)
    files.delete(handle)
    const ending = entry?.lastWrite.then(() => end(entry))
    endings = Promise.allSettled([endings, ending]).then(() => undefined)
    await ending
  }

  return {
    operations: {
      open: (path: string) => openFile(path, false),
      openInDirectory: (directory: string, name: string) => openFile(joinFileName(directory, name), false),
      openReplacement: (path: string) => openFile(path, true),
      openReplacementInDirectory: (directory: string, name: string) => openFile(joinFileName(directory, name), true),
      exists: (path: string) => existsSync(path),
      write: (handle: number, bytes: Uint8Array) => append(handle, bytes),
      writeDeflated: appendDeflated,
      namePart: (handle: number, ...partName: PartName) => void (requireFile(handle).partName = partName),
      close: (handle: number) => endFile(handle, close),
      abort: (handle: number) => endFile(handle, abort),
    },
    async dispose() {
      isDisposed = true
      for (const result of await Promise.allSettled([...files.keys()].map(handle => endFile(handle, abort)))) {
        if (result.status === 'rejected') console.error('A file did not close:', result.reason)
      }
      await endings
    },
  }
}

async function close(entry: OpenFile): Promise<void> {
  if (!entry.isReplacement || !entry.failure) return entry.output.keep()
  // A cut file must not take the place of a whole one, even if the page overlooked the failed write.
  await abort(entry)
  throw entry.failure
}

const abort = ({ output, partName }: OpenFile) => output.drop(partName)
