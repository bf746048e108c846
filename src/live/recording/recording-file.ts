import { formatUtcDate } from '@/base/dates'
import type { FamilyId } from '@/commands/types'
import { choosePathToSave } from '@/engine/files/save-file'
import type { RecorderSink } from '@/engine/link/recorder'

export const recordingExtensions: Partial<Record<FamilyId, string>> = {
  ondrel2: '.odl',
  welm2: '.orvex',
  veyra: '.orvex',
  horizontalProfiler2D: '.orvex',
  pellix2: '.plx2',
}

/** Where a recording goes. */
export interface RecordingFileHandle {
  /** Without folders. */
  name: string
  /** Creates the file, or empties it. */
  createWritable(): Promise<RecorderSink>
  /** A file of that name in the same folder. */
  getSibling?(name: string): RecordingFileHandle
  exists?(): Promise<boolean>
}

/** Asks the user for the first file of a recording; fails with an `AbortError` when they cancel. */
export async function chooseRecordingFile(
  { id, type }: { id: string; type: FamilyId },
  appendTimestamp = true,
): Promise<RecordingFileHandle> {
  const extension = recordingExtensions[type]
  const timestamp = appendTimestamp ? `_${formatUtcDate(new Date(), 'compact')}` : ''
  const path = await choosePathToSave({
    title: 'Data recording to file',
    suggestedName: `${id}${timestamp}${extension ?? ''}`,
    types: extension ? [{ description: 'Data files', extensions: [extension.slice(1)] }] : [],
  })
  if (path === undefined) throw Object.assign(new Error('File selection canceled'), { name: 'AbortError' })
  return createPathFileHandle(path)
}

/** Writes straight to the path: whatever ends a recording of hours, the file holds what came until then. */
export function createPathFileHandle(path: string): RecordingFileHandle {
  const name = path.replace(/^.*[\\/]/s, '')
  const folder = path.slice(0, path.length - name.length)
  return {
    name,
    async createWritable() {
      const bridge = window.fileWriterBridge
      if (!bridge) throw new Error('Data can be recorded only in the desktop application')
      const handle = await bridge.open(path)
      return { write: bytes => bridge.write(handle, bytes), close: () => bridge.close(handle) }
    },
    getSibling: siblingName => createPathFileHandle(folder + siblingName),
    exists: async () => (await window.fileWriterBridge?.exists(path)) === true,
  }
}

/** "run.odl" goes on in "run_001.odl". */
export function nameSplitFile(firstName: string, type: FamilyId, number: number): string {
  const extension = recordingExtensions[type] ?? ''
  const base = firstName.endsWith(extension) ? firstName.slice(0, firstName.length - extension.length) : firstName
  return `${base}_${String(number).padStart(3, '0')}${extension}`
}
