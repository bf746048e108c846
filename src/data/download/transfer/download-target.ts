import type { FileWriter, PickedFile } from '@/engine/files/file-access'
import { chooseFileToSave, chooseFolderToSave, choosePathToSave, fileInFolder } from '@/engine/files/save-file'
import type { Translate } from '@/i18n/messages'
import { confirmDialog } from '@/shell/confirm-dialog'
import type { DownloadFileGroup, RecorderFile } from '../recorder-files'

/** Where all files of one download go. */
export type DownloadTarget = DesktopFolder | BrowserFolder

interface DesktopFolder {
  directoryPath: string
}

interface BrowserFolder {
  directory: FolderHandle
  /** Has the user approve one file whose name the browser doesn't allow in the folder. */
  requestFileHandle?(options: PickerOptions): Promise<PickedFile>
}

interface DownloadWriter extends FileWriter {
  /** Ends a file that is not whole, and keeps it without harm to an earlier one: under `partName`, where that can be. */
  keepPart(partName: string): Promise<void>
}

// The browser's pickers and handles, of which the types know nothing.
interface FolderHandle {
  getFileHandle(name: string, options: { create: true }): Promise<PickedFile>
}
interface PickerOptions {
  suggestedName: string
  types?: { description: string; accept: Record<string, string[]> }[]
}
interface Pickers {
  showDirectoryPicker(options: { mode: 'readwrite' }): Promise<FolderHandle>
  showSaveFilePicker(options: PickerOptions & { startIn: FolderHandle }): Promise<PickedFile>
}

const dataFiles = 'Data Files'
const saveTitle = 'Save file'

export const hasFolderPicker = () => 'showDirectoryPicker' in window

/** A cancelled dialog of the host gives undefined; the browser's picker fails with an AbortError then. */
export async function chooseDownloadTarget(t: Translate): Promise<DownloadTarget | undefined> {
  if (window.fileDialogBridge) {
    const directoryPath = await chooseFolderToSave(t('common.downloadData'))
    return directoryPath ? { directoryPath } : undefined
  }
  const pickers = window as unknown as Pickers
  const directory = await pickers.showDirectoryPicker({ mode: 'readwrite' })
  return {
    directory,
    async requestFileHandle(options) {
      // The browser opens its picker only on a fresh click.
      const [download, cancel] = [t('common.download'), t('common.cancel')]
      const message = t('content.browserFileApproval', { fileName: options.suggestedName })
      const isApproved = await confirmDialog(download, message, download, cancel, { isPersistent: true })
      if (!isApproved) throw saveCanceled()
      return pickers.showSaveFilePicker({ ...options, startIn: directory })
    },
  }
}

/** A part of a file has its place in its name: A.100-50.odl */
export function nameOfRange({ filename, fileExtension, size }: RecorderFile, start: number, length: number): string {
  const place = start === 0 && length === size ? '' : `.${start}-${length}`
  return `${filename}${place}${fileExtension && `.${fileExtension}`}`
}

export function openDownloadWriter(
  file: RecorderFile,
  start: number,
  length: number,
  target?: DownloadTarget,
): Promise<DownloadWriter> {
  return openWriter(nameOfRange(file, start, length), file.fileExtension, target)
}

export function openZipWriter(group: DownloadFileGroup, target?: DownloadTarget): Promise<DownloadWriter> {
  const withoutApproval = target && 'directory' in target ? { directory: target.directory } : target
  return openWriter(`${group.fullFilename}.zip`, 'zip', withoutApproval)
}

/** Empty when the user cancels; undefined outside the desktop shell. */
export async function chooseSavePath({ fullFilename, fileExtension }: RecorderFile): Promise<string | undefined> {
  if (!window.fileDialogBridge) return undefined
  const types = [...typesOf(fileExtension), { description: 'All Files', extensions: ['*'] }]
  const path = await choosePathToSave({ title: saveTitle, suggestedName: fullFilename, types })
  if (!path) return ''
  const ending = fileExtension && `.${fileExtension}`
  return path.toLowerCase().endsWith(ending.toLowerCase()) ? path : path + ending
}

async function openWriter(name: string, extension: string, target?: DownloadTarget): Promise<DownloadWriter> {
  if (!target) {
    const file = await chooseFileToSave({ title: saveTitle, suggestedName: name, types: typesOf(extension) })
    if (!file) throw saveCanceled()
    return writeTo(file)
  }
  if ('directoryPath' in target) return writeTo(fileInFolder(target.directoryPath, name))
  try {
    const file = await target.directory.getFileHandle(name, { create: true })
    return await writeTo(file)
  } catch (failure) {
    if (!target.requestFileHandle || !needsApproval(failure)) throw failure
    const types = [{ description: dataFiles, accept: { 'application/text-plain': [`.${extension}`] } }]
    return writeTo(await target.requestFileHandle({ suggestedName: name, ...(extension && { types }) }))
  }
}

async function writeTo(file: PickedFile): Promise<DownloadWriter> {
  const writer = await file.createWritable()
  async function keepPart(partName: string) {
    if (writer.closeAs) return writer.closeAs(partName)
    // A browser has made an empty file where there was none.
    return (await file.getFile()).size === 0 ? writer.close() : writer.abort()
  }
  return Object.assign(writer, { keepPart })
}

const typesOf = (extension: string) => (extension ? [{ description: dataFiles, extensions: [extension] }] : [])

const saveCanceled = () => new DOMException('File save canceled', 'AbortError')

/** Browsers take some endings, such as .cfg, for dangerous. */
function needsApproval(failure: unknown): boolean {
  const { name, message } = failure as Error
  if (name === 'TypeError') return /name is not allowed\.?$/i.test(message)
  return name === 'SecurityError' || name === 'NotAllowedError'
}
