import type { DeflatedPiece } from '@/host/protocol'
import type { FileWriter, PickedFile } from './file-access'

/**
 * Where a new file goes. The host writes beside it and renames on `close`: a file of that name, even the input of the
 * same job, stays whole until then, and for good after `abort`, a failure or the end of the page.
 *
 *     const target = await chooseFileToSave({ title, suggestedName: 'plan', types: [deployFiles] })
 *     if (target) await writeTextFile(target, text)
 */
export interface SaveTarget extends PickedFile {
  /** Without folders. */
  name: string
  createWritable(): Promise<SavedFileWriter>
}

interface SavedFileWriter extends FileWriter {
  /** The host compresses the bytes on their way; see its protocol. */
  writeDeflated(bytes: Uint8Array): Promise<DeflatedPiece>
}

interface FileType {
  description: string
  /** Without the dot; the first is added to a name that has none of them. */
  extensions: string[]
}

interface SaveOptions {
  title: string
  suggestedName?: string
  types?: FileType[]
}

/** Asks the user where to save; undefined when they cancel. Nothing is written yet. */
export async function chooseFileToSave(options: SaveOptions): Promise<SaveTarget | undefined> {
  const path = await choosePathToSave(options)
  return path === undefined ? undefined : fileAt(path)
}

/** The same question, for those whose file the host fetches itself or which write straight to the path. */
export async function choosePathToSave({ title, suggestedName, types = [] }: SaveOptions): Promise<string | undefined> {
  const filters = types.map(({ description, extensions }) => ({ name: description, extensions }))
  let defaultPath = suggestedName
  for (;;) {
    const { canceled, filePath } = await getBridge('fileDialogBridge').showSaveDialog({ title, defaultPath, filters })
    if (canceled || !filePath) return undefined
    const path = addExtension(filePath, types)
    if (path === filePath || !(await getBridge('fileWriterBridge').exists(path))) return path
    // The dialog warns only of the name as it was typed: it must see the whole one before that file is replaced.
    defaultPath = path
  }
}

export async function chooseFolderToSave(title: string): Promise<string | undefined> {
  const properties = ['openDirectory', 'createDirectory']
  const { canceled, filePaths } = await getBridge('fileDialogBridge').showOpenDialog({ title, properties })
  return canceled ? undefined : filePaths[0]
}

const fileAt = (path: string): SaveTarget =>
  createTarget(path, () => getBridge('fileWriterBridge').openReplacement(path))

/** Directly in the folder, whatever folders the name carries. */
export const fileInFolder = (folder: string, name: string): SaveTarget =>
  createTarget(name, () => getBridge('fileWriterBridge').openReplacementInDirectory(folder, name))

/** Whether `fileInFolder` would replace something. No dialog has seen such a name: the caller has to ask. */
export const existsInFolder = (folder: string, name: string): Promise<boolean> =>
  getBridge('fileWriterBridge').exists(`${folder}/${withoutFolders(name)}`)

const withoutFolders = (path: string) => path.replace(/^.*[\\/]/s, '')

function createTarget(path: string, open: () => Promise<number>): SaveTarget {
  const name = withoutFolders(path)
  return {
    name,
    queryPermission: async ({ mode }) => (mode === 'readwrite' ? 'granted' : 'denied'),
    getFile: () => Promise.reject(new Error(`"${name}" was chosen for saving and can't be read`)),
    createWritable: async () => createWriter(await open()),
  }
}

function createWriter(handle: number): SavedFileWriter {
  const bridge = getBridge('fileWriterBridge')
  return {
    write: data => bridge.write(handle, typeof data === 'string' ? new TextEncoder().encode(data) : data),
    writeDeflated: bytes => bridge.writeDeflated(handle, bytes),
    close: () => bridge.close(handle),
    namePart: (before, after) => bridge.namePart(handle, before, after),
    abort: () => bridge.abort(handle),
  }
}

function addExtension(path: string, types: FileType[]): string {
  const extensions = types.flatMap(type => type.extensions)
  const fits = (extension: string) => extension === '*' || path.toLowerCase().endsWith(`.${extension.toLowerCase()}`)
  return extensions.length === 0 || extensions.some(fits) ? path : `${path}.${extensions[0]}`
}

function getBridge<Name extends 'fileDialogBridge' | 'fileWriterBridge'>(name: Name): NonNullable<Window[Name]> {
  const bridge = window[name]
  if (!bridge) throw new Error('Files can be saved only in the desktop application')
  return bridge
}
