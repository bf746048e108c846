/** A file that the user picked: the platform's file handle, of which the types know only a part. */
export interface PickedFile {
  queryPermission(options: { mode: FileAccessMode }): Promise<PermissionState>
  requestPermission?(options: { mode: FileAccessMode }): Promise<PermissionState>
  getFile(): Promise<Blob>
  createWritable(): Promise<TextFileWriter>
}

export type FileAccessMode = 'read' | 'readwrite'

interface TextFileWriter {
  write(text: string): Promise<void>
  close(): Promise<void>
  /** Drops what was written; the file stays as it was. */
  abort(reason?: unknown): Promise<void>
}

/** Whether the file may be used so; the user is asked where that is still open. */
export async function isPermitted(file: PickedFile, mode: FileAccessMode): Promise<boolean> {
  const state = await file.queryPermission({ mode })
  if (state !== 'prompt' || !file.requestPermission) return state === 'granted'
  return (await file.requestPermission({ mode })) === 'granted'
}

export async function writeTextFile(file: PickedFile, text: string): Promise<void> {
  const writer = await file.createWritable()
  try {
    await writer.write(text)
    await writer.close()
  } catch (failure) {
    await writer.abort(failure).catch(() => {})
    throw failure
  }
}
