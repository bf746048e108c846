import type { FamilyId } from '@/commands/types'
import type { ListedFile } from '@/engine/replies/reply-listings'

export interface RecorderFile extends ListedFile {
  /** In bytes. */
  size?: number
  modified?: Date
}

/** A dataset: all files that one deployment left under one stem. */
export interface DownloadFileGroup {
  /** The stem, which also names the dataset's archive. */
  fullFilename: string
  files: RecorderFile[]
  /** One type label for each file. */
  extensions: string[]
  /** Of the newest file. */
  modified?: Date
  size?: number
  numberOfFiles: number
}

export type DownloadRow = RecorderFile | DownloadFileGroup

export const isGroup = (row: DownloadRow): row is DownloadFileGroup => 'files' in row

/** The type label of an instrument's recordings. */
export const mainLabelOf = (type: FamilyId) => (type === 'welm2' ? 'orvex' : 'odl')

const recorderFilePattern = /^[\w.]{0,36}(\.(orvex|prf|odl|cfg|deploy|hdr)|_avgd\.orvex|_(sys|deploy|inst)\.log)/
const averagedMark = '_avgd'
const memberMarks = [averagedMark, '_sys', '_deploy', '_inst']

/** The datasets of a listing. What has no recording, only averages, logs or settings, is none. */
export function groupRecorderFiles(listing: readonly RecorderFile[], mainLabel: string): DownloadFileGroup[] {
  const members = new Map<string, RecorderFile[]>()
  for (const file of listing) {
    if (file.filename === '' || !recorderFilePattern.test(file.fullFilename)) continue
    const stem = memberMarks.reduce((name, mark) => name.replace(mark, ''), file.filename)
    members.set(stem, [...(members.get(stem) ?? []), file])
  }
  const groups = Array.from(members, ([stem, files]) => ({
    fullFilename: stem,
    files,
    extensions: files.map(file => labelOf(file, mainLabel)),
    modified: files.every(file => file.modified)
      ? new Date(Math.max(...files.map(file => Number(file.modified))))
      : undefined,
    size: files.every(file => file.size !== undefined) ? sumSizes(files) : undefined,
    numberOfFiles: files.length,
  }))
  return groups.filter(({ extensions }) => extensions.includes(mainLabel))
}

/** The files without those raw ones of which the instrument has also kept the averages. */
export function hideAveragedRaw(files: readonly RecorderFile[]): RecorderFile[] {
  const rawNames = files
    .filter(({ filename }) => filename.includes(averagedMark))
    .map(({ filename, fileExtension }) => `${filename.split(averagedMark)[0]}.${fileExtension}`)
  const hidden = new Set(rawNames)
  return files.filter(({ fullFilename }) => !hidden.has(fullFilename))
}

export function collectDownloadFiles(
  rows: readonly DownloadRow[] | undefined,
  isRawDataIncluded: boolean,
): RecorderFile[] {
  const files = (rows ?? []).flatMap(row => (isGroup(row) ? row.files : [row]))
  return isRawDataIncluded ? files : hideAveragedRaw(files)
}

/** What a download of these rows fetches, one destination file each: files as they are, datasets with the wanted files. */
export function listDownloadItems(rows: readonly DownloadRow[], isRawDataIncluded: boolean): DownloadRow[] {
  if (!rows.some(isGroup)) return collectDownloadFiles(rows, isRawDataIncluded)
  return rows.filter(isGroup).flatMap(group => {
    const files = collectDownloadFiles([group], isRawDataIncluded)
    return files.length > 0 ? [{ ...group, files, size: sumSizes(files) }] : []
  })
}

export const sumSizes = (files: readonly { size?: number }[]) => files.reduce((sum, { size = 0 }) => sum + size, 0)

function labelOf({ fullFilename, fileExtension }: RecorderFile, mainLabel: string): string {
  if (fullFilename.includes(averagedMark)) return `avgd.${mainLabel}`
  if (['orvex', 'prf', 'odl'].includes(fileExtension)) return mainLabel
  return ['cfg', 'deploy', 'hdr'].includes(fileExtension) ? fileExtension : 'Unknown'
}
