import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { access, constants, open, realpath, rename, rm, stat, type FileHandle } from 'node:fs/promises'
import { basename, dirname, join, parse } from 'node:path'
import { sleep } from '@/base/timing'

/** What stands before and after the length in the name of an unfinished file: "A.0-" and ".odl". */
export type PartName = [before: string, after: string]

/** A file that is being written, and the two ways in which that ends. */
export interface OutputFile {
  file: FileHandle
  /** Closes the file as finished. */
  keep(): Promise<void>
  /** Closes the file as unfinished. A replacement is deleted, unless it holds something and has a name as a part. */
  drop(partName?: PartName): Promise<void>
}

/** Writes to the path itself, emptying what stood there. What was written stays, however the writing ends. */
export async function openInPlace(path: string): Promise<OutputFile> {
  const file = await open(path, 'w')
  return { file, keep: () => file.close(), drop: () => file.close() }
}

/** Writes beside the path: whatever stands there stays whole until `keep` puts the new file in its place. */
export async function openReplacement(path: string): Promise<OutputFile> {
  // A link stays a link: the file that it leads to is replaced.
  const target = await realpath(path).catch(() => path)
  const present = await stat(target).catch(() => undefined)
  // A device or a pipe has no content to protect, and a rename would remove it.
  if (present && !present.isFile()) return openInPlace(target)
  // A rename asks only for the folder's permission, and would pass a write protection by.
  if (present) await access(target, constants.W_OK)

  const temporary = join(dirname(target), `.quorvane-${randomBytes(6).toString('hex')}.part`)
  const file = await open(temporary, 'wx', present?.mode).catch((error: Error) => {
    error.message = error.message.replace(temporary, path)
    throw error
  })
  // Opening takes away what the user's mask forbids. Some file systems have no modes to set.
  if (present) await file.chmod(present.mode).catch(() => undefined)

  async function drop(partName?: PartName) {
    await file.close().catch(() => undefined)
    const length = partName && (await stat(temporary)).size
    // An earlier part of the same name and length may be of another recording.
    if (length) await renamePatiently(temporary, findFreePath(dirname(target), `${partName[0]}${length}`, partName[1]))
    else await rm(temporary, { force: true })
  }
  async function keep() {
    try {
      // Users erase the instrument's recorder once a download says that it is done.
      await file.datasync()
      await file.close()
    } catch (error) {
      await drop()
      throw error
    }
    await renamePatiently(temporary, target).catch(keepBeside)
  }
  /** What is finished is not given up for the sake of its name. */
  async function keepBeside() {
    const { dir, name, ext, base } = parse(target)
    const free = findFreePath(dir, name, ext)
    await renamePatiently(temporary, free)
    if (free === target) return
    const reason = 'another program seems to have it open'
    throw new Error(`"${base}" is still the old file, for ${reason}. The new one is "${basename(free)}" beside it`)
  }
  return { file, keep, drop }
}

/** "A.odl", "A (2).odl" ... */
function findFreePath(directory: string, name: string, extension: string): string {
  for (let count = 1; ; count++) {
    const path = joinFileName(directory, `${name}${count > 1 ? ` (${count})` : ''}${extension}`)
    if (!existsSync(path)) return path
  }
}

const renameLimitMs = 5000
const renameIntervalMs = 200

/** Windows renames no file that a virus scanner, an indexer or a spreadsheet has open; most let go of it soon. */
async function renamePatiently(from: string, to: string): Promise<void> {
  for (let waitedMs = 0; ; waitedMs += renameIntervalMs) {
    try {
      return await rename(from, to)
    } catch (error) {
      const isHeld = ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '')
      if (!isHeld || waitedMs >= renameLimitMs) throw error
      await sleep(renameIntervalMs)
    }
  }
}

/** The system may take less than it was given, on a nearly full disk for one; the next write then says why. */
export async function writeAll(file: FileHandle, bytes: Uint8Array): Promise<void> {
  let written = 0
  while (written < bytes.length) {
    const { bytesWritten } = await file.write(bytes, written, bytes.length - written)
    if (bytesWritten === 0) throw new Error('The system takes no more bytes for this file')
    written += bytesWritten
  }
}

/** A file directly in the directory, whatever folders the name carries: names come from instruments. */
export function joinFileName(directory: string, name: string): string {
  const lastComponent = name.replace(/[\\/]+$/, '').replace(/^.*[\\/]/s, '')
  if (['', '.', '..'].includes(lastComponent)) throw new Error(`"${name}" is not a file name`)
  return join(directory, lastComponent)
}
