import { isPrintable } from '@/base/bytes'

/** The text of a script file; undefined when it holds a byte that is not for an instrument, a tab for example. */
export async function readScript(file: Blob): Promise<string | undefined> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  return bytes.every(isPrintable) ? new TextDecoder().decode(bytes) : undefined
}
