import { confirmDialog } from '@/components/confirm-dialog'
import type { FileWriter, PickedFile } from '@/engine/files/file-access'
import {
  chooseFileToSave,
  chooseFolderToSave,
  choosePathToSave,
  existsInFolder,
  fileInFolder,
} from '@/engine/files/save-file'
import type { Translate } from '@/i18n/messages'
import { isGroup, type DownloadFileGroup, type DownloadRow, type RecorderFile } from '../recorder-files'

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
  /** Ends a file that is not whole, and keeps it without harm to an earlier one: named as a part, where that can be. */
  keepPart(): Promise<void>
}

// The browser's pickers and handles, of which the types know nothing.
interface FolderHandle {
  getFileHandle(name: string, options?: { create: true }): Promise<PickedFile>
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

/** Asks once if the folder holds files of these items' names, which may be the only copy of an earlier deployment. */
export async function confirmReplacing(items: readonly DownloadRow[], target: DownloadTarget, t: Translate) {
  const taken: string[] = []
  for (const name of items.map(nameOfItem)) if (await holds(target, name)) taken.push(name)
  if (taken.length === 0) return true
  const message = [t('replacing.question'), '', ...taken].join('\n')
  return confirmDialog(t('replacing.title'), message, t('replacing.replace'), t('common.cancel'), {
    isDestructive: true,
  })
}

/** A part of a file has its place in its name: A.100-50.odl */
export async function openDownloadWriter(
  file: RecorderFile,
  start: number,
  length: number,
  target?: DownloadTarget,
): Promise<DownloadWriter> {
  const { fullFilename, filename, fileExtension, size } = file
  const [before, after] = [`${filename}.${start}-`, fileExtension && `.${fileExtension}`]
  const name = start === 0 && length === size ? fullFilename : `${before}${length}${after}`
  const writer = await openWriter(name, fileExtension, target)
  await writer.namePart?.(before, after)
  return writer
}

export function openZipWriter(group: DownloadFileGroup, target?: DownloadTarget): Promise<DownloadWriter> {
  const withoutApproval = target && 'directory' in target ? { directory: target.directory } : target
  return openWriter(nameOfItem(group), 'zip', withoutApproval)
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

const nameOfItem = (item: DownloadRow) => (isGroup(item) ? `${item.fullFilename}.zip` : item.fullFilename)

async function holds(target: DownloadTarget, name: string): Promise<boolean> {
  if ('directoryPath' in target) return existsInFolder(target.directoryPath, name)
  // A name that the browser refuses goes through its save picker, which asks by itself.
  return (await target.directory.getFileHandle(name).catch(() => undefined)) !== undefined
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
  async function keepPart() {
    if (writer.namePart) return writer.abort()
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
