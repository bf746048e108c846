/*
 * Keeps the state of a small file browser: the folder shown, the folders above it, the sorted
 * entries and the preview of one file. Choosing a folder starts a new walk, opening one moves a
 * step down or up, and both then list the folder shown. Listing and previewing are asynchronous
 * and may overlap, so each remembers what it was started for and drops its result if something
 * else has been asked for since.
 */
import { shallowRef } from 'vue'
import type { FileAccessMode, PickedFile } from '@/engine/files/file-access'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { InstrumentFilePreview } from './instrument-file-preview'

/** Handles as the platform gives them, of which its types know only a part. */
export interface PickedFolder {
  readonly kind: 'directory'
  readonly name: string
  requestPermission(options: { mode: FileAccessMode }): Promise<PermissionState>
  values(): AsyncIterable<PickedFolder | ListedFile>
}

export interface ListedFile extends PickedFile {
  readonly kind: 'file'
  readonly name: string
}

export type FolderEntry =
  | { type: 'file'; name: string; handle: ListedFile }
  /** ".." leads back to the folder above. */
  | { type: 'directory'; name: string; handle: PickedFolder }

declare global {
  interface Window {
    /**
     * Optional because not every browser has it. The call then gives `undefined`, which is handled
     * like a cancelled choice.
     */
    showDirectoryPicker?(options: { id?: string; mode?: FileAccessMode }): Promise<PickedFolder>
  }
}

/** Walks through the user's folders in search of an instrument file. */
export function useInstrumentFolder(readPreview: (file: PickedFile) => Promise<InstrumentFilePreview | undefined>) {
  const entries = shallowRef<FolderEntry[]>([])
  const preview = shallowRef<InstrumentFilePreview>()
  let shown: PickedFolder | undefined
  /** The folders above the shown one, the nearest last. */
  let stack: PickedFolder[] = []
  // The file asked for last, set before its preview is there. It is compared by identity, to tell
  // a late result from the wanted one.
  let previewed: PickedFile | undefined

  function clearPreview(): void {
    // Also makes a preview that is still being read come to nothing; emptying `preview` alone
    // would let it appear afterwards.
    previewed = undefined
    preview.value = undefined
  }

  async function listShown(): Promise<void> {
    // `shown` may change while the listing is awaited, so the folder is held here for the
    // comparison.
    const folder = shown
    if (!folder) return
    try {
      const listed = await listFolder(folder, stack.at(-1))
      // Left again meanwhile.
      if (folder === shown) entries.value = listed
    } catch (failure) {
      reportFailure(failure, LogMap.WEB_FILE_DIR_FAILED, 'Could not read directory content')
    }
  }

  return {
    entries,
    preview,
    clearPreview,

    async chooseFolder(): Promise<void> {
      let folder: PickedFolder | undefined
      try {
        folder = await window.showDirectoryPicker?.({ id: 'virtualDir', mode: 'read' })
      } catch {
        // The user thought better of it.
      }
      if (!folder) return
      // Set only after a folder was really picked, so a cancelled dialog leaves list, stack and
      // preview as they were.
      shown = folder
      stack = []
      entries.value = []
      clearPreview()
      await listShown()
    },

    async openFolder({ name, handle }: FolderEntry & { type: 'directory' }): Promise<void> {
      try {
        const state = await handle.requestPermission({ mode: 'read' })
        if (state !== 'granted') throw new Error(`The permission to read ${handle.name} is ${state}`)
      } catch (failure) {
        reportFailure(failure, LogMap.WEB_FILE_READ_DENIED, 'Could not get read access for directory')
      }
      // With `top` and `middle` on the stack and `inner` shown, ".." carries the handle of
      // `middle`: `middle` is popped and then shown, and `top` is left as its parent. Going down
      // pushes the folder that is being left.
      if (name === '..') stack.pop()
      else if (shown) stack.push(shown)
      shown = handle
      await listShown()
    },

    async previewFile(file: PickedFile): Promise<void> {
      previewed = file
      const result = await readPreview(file)
      if (file === previewed) preview.value = result
    },
  }
}

/**
 * Other files are left out, and the ending must be in small letters. Folders come before files,
 * each sorted by name. ".." is sorted along with the folders and, being punctuation, precedes
 * names that begin with a letter or digit.
 */
async function listFolder(folder: PickedFolder, parent: PickedFolder | undefined): Promise<FolderEntry[]> {
  const folders: FolderEntry[] = parent ? [{ type: 'directory', name: '..', handle: parent }] : []
  const files: FolderEntry[] = []
  for await (const handle of folder.values()) {
    const { name } = handle
    if (handle.kind === 'directory') folders.push({ type: 'directory', name, handle })
    else if (name.endsWith('.tavrel')) files.push({ type: 'file', name, handle })
  }
  const byName = (a: FolderEntry, b: FolderEntry) => a.name.localeCompare(b.name)
  return [...folders.sort(byName), ...files.sort(byName)]
}
