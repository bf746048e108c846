import { open, type FileHandle } from 'node:fs/promises'
import { join } from 'node:path'
import type { ServiceFactory } from '@/host/services/service'

interface OpenFile {
  file: FileHandle
  /** Ends with the write that was asked for last, whether it failed or not. */
  lastWrite: Promise<void>
}

/** Files that a page writes, by handles that count from 1 for every page. */
export const createFileWriterService: ServiceFactory = () => {
  const files = new Map<number, OpenFile>()
  let nextHandle = 1
  let isDisposed = false

  async function openFile(path: string): Promise<number> {
    const file = await open(path, 'w')
    if (isDisposed) {
      await file.close()
      throw new Error('The page that opened the file is gone')
    }
    const handle = nextHandle++
    files.set(handle, { file, lastWrite: Promise.resolve() })
    return handle
  }

  async function close(handle: number): Promise<void> {
    const entry = files.get(handle)
    if (!entry) return
    files.delete(handle)
    await entry.lastWrite
    await entry.file.close()
  }

  return {
    operations: {
      open: openFile,
      openInDirectory: (directory: string, name: string) => openFile(joinFileName(directory, name)),
      async write(handle: number, bytes: Uint8Array) {
        const entry = files.get(handle)
        if (!entry) throw new Error('Recording file is not open')
        const write = entry.lastWrite.then(() => writeAll(entry.file, bytes))
        entry.lastWrite = write.catch(() => undefined)
        await write
      },
      close,
    },
    async dispose() {
      isDisposed = true
      const closing = [...files.keys()].map(close)
      for (const result of await Promise.allSettled(closing)) {
        if (result.status === 'rejected') console.error('A file did not close:', result.reason)
      }
    },
  }
}

/** A file directly in the directory, whatever folders the name carries: names come from instruments. */
export function joinFileName(directory: string, name: string): string {
  const lastComponent = name.replace(/[\\/]+$/, '').replace(/^.*[\\/]/s, '')
  if (['', '.', '..'].includes(lastComponent)) throw new Error(`"${name}" is not a file name`)
  return join(directory, lastComponent)
}

/** The system may take less than it was given, on a nearly full disk for one; the next write then says why. */
async function writeAll(file: FileHandle, bytes: Uint8Array): Promise<void> {
  let written = 0
  while (written < bytes.length) {
    const { bytesWritten } = await file.write(bytes, written, bytes.length - written)
    if (bytesWritten === 0) throw new Error('The system takes no more bytes for this file')
    written += bytesWritten
  }
}
