import { existsSync } from 'node:fs'
import { joinFileName, openInPlace, openReplacement, writeAll, type OutputFile } from '@/host/services/output-file'
import type { ServiceFactory } from '@/host/services/service'

interface OpenFile {
  output: OutputFile
  isReplacement: boolean
  /** Ends with the write that was asked for last, whether it failed or not. */
  lastWrite: Promise<void>
  /** Of the first write that failed. */
  failure?: unknown
}

/** Files that a page writes, by handles that count from 1 for every page. */
export const createFileWriterService: ServiceFactory = () => {
  const files = new Map<number, OpenFile>()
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

  async function finishWrites(handle: number): Promise<OpenFile | undefined> {
    const entry = files.get(handle)
    files.delete(handle)
    await entry?.lastWrite
    return entry
  }

  async function close(handle: number, otherName?: string): Promise<void> {
    const entry = await finishWrites(handle)
    if (!entry?.isReplacement || !entry.failure) return entry?.output.keep(otherName)
    // A file with a hole must not take the place of a whole one, even if the page overlooked the failed write.
    await entry.output.drop()
    throw entry.failure
  }

  async function abort(handle: number): Promise<void> {
    await (await finishWrites(handle))?.output.drop()
  }

  return {
    operations: {
      open: (path: string) => openFile(path, false),
      openInDirectory: (directory: string, name: string) => openFile(joinFileName(directory, name), false),
      openReplacement: (path: string) => openFile(path, true),
      openReplacementInDirectory: (directory: string, name: string) => openFile(joinFileName(directory, name), true),
      exists: (path: string) => existsSync(path),
      async write(handle: number, bytes: Uint8Array) {
        const entry = files.get(handle)
        if (!entry) throw new Error('Recording file is not open')
        const write = entry.lastWrite.then(() => writeAll(entry.output.file, bytes))
        entry.lastWrite = write.catch(failure => void (entry.failure ??= failure))
        await write
      },
      close: (handle: number) => close(handle),
      closeAs: close,
      abort,
    },
    async dispose() {
      isDisposed = true
      for (const result of await Promise.allSettled([...files.keys()].map(abort))) {
        if (result.status === 'rejected') console.error('A file did not close:', result.reason)
      }
    },
  }
}
