/** A file that the user picked: the platform's file handle, of which the types know only a part. */
export interface PickedFile {
  queryPermission(options: { mode: FileAccessMode }): Promise<PermissionState>
  requestPermission?(options: { mode: FileAccessMode }): Promise<PermissionState>
  getFile(): Promise<Blob>
  createWritable(): Promise<FileWriter>
}

export type FileAccessMode = 'read' | 'readwrite'

export interface FileWriter {
  /** Text is written as UTF-8. Writes keep their order, so several may be under way. */
  write(data: string | Uint8Array): Promise<void>
  close(): Promise<void>
  /**
   * From now on what was written outlasts `abort` and the end of the page: beside the file, under a name that has its
   * length between these two texts. A browser can't.
   */
  namePart?(before: string, after: string): Promise<void>
  /** Drops what was written, unless it is a named part; the file stays as it was. */
  abort(reason?: unknown): Promise<void>
}

/** Whether the file may be used so; the user is asked where that is still open. */
export async function isPermitted(file: PickedFile, mode: FileAccessMode): Promise<boolean> {
  const state = await file.queryPermission({ mode })
  if (state !== 'prompt' || !file.requestPermission) return state === 'granted'
  return (await file.requestPermission({ mode })) === 'granted'
}

export const writeTextFile = (file: PickedFile, text: string): Promise<void> => writeWholeFile(file, text)

/** All or nothing: after a failure the file is as it was. */
export async function writeWholeFile(
  file: Pick<PickedFile, 'createWritable'>,
  content: string | Uint8Array,
): Promise<void> {
  const writer = await file.createWritable()
  try {
    await writer.write(content)
    await writer.close()
  } catch (failure) {
    await writer.abort(failure).catch(() => {})
    throw failure
  }
}
