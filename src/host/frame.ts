/**
 * One message as bytes: its JSON text with the byte arrays behind it, so that no data is ever turned into text.
 *
 *   u32 length of the JSON text | u32 number of byte arrays | u32 length of each | JSON text | byte arrays
 *
 * All numbers are little-endian. Inside the JSON text an object with the one key `marker` stands for what JSON can't
 * carry: a byte array (its index), `undefined` in a list, or an Error.
 */
const marker = '\0'
const markerInText = '{"\\u0000":'

type Special = number | 'undefined' | { name: string; message: string; code?: string }

const encoder = new TextEncoder()
const decoder = new TextDecoder('utf-8', { fatal: true })

export class MalformedFrame extends Error {
  override name = 'MalformedFrame'
}

/** Writes into `room` if that is given and large enough; the frame then lasts until `room` is used again. */
export function encodeFrame(message: unknown, room?: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const parts: Uint8Array[] = []
  const text = JSON.stringify(replaceSpecials(message, parts))
  const textBytes = encoder.encode(text)
  const headerSize = 8 + 4 * parts.length
  const size = parts.reduce((sum, part) => sum + part.length, headerSize + textBytes.length)
  const frame = room && room.length >= size ? room.subarray(0, size) : new Uint8Array(size)
  const header = new DataView(frame.buffer, frame.byteOffset)
  header.setUint32(0, textBytes.length, true)
  header.setUint32(4, parts.length, true)
  frame.set(textBytes, headerSize)
  let offset = headerSize + textBytes.length
  parts.forEach((part, index) => {
    header.setUint32(8 + 4 * index, part.length, true)
    frame.set(part, offset)
    offset += part.length
  })
  return frame
}

/**
 * The messages of one or more frames in a row. Their byte arrays have memory of their own, so that whoever gets one may
 * keep, transfer or change it; with `isBorrowing` they are views of `bytes`, for those who only pass them on.
 */
export function decodeFrames(bytes: Uint8Array, { isBorrowing = false } = {}): unknown[] {
  const messages: unknown[] = []
  for (let offset = 0; offset < bytes.length;) {
    const { message, size } = decodeFrame(bytes.subarray(offset), isBorrowing)
    messages.push(message)
    offset += size
  }
  return messages
}

function decodeFrame(frame: Uint8Array, isBorrowing: boolean): { message: unknown; size: number } {
  if (frame.length < 8) throw new MalformedFrame('Frame is shorter than its header')
  const header = new DataView(frame.buffer, frame.byteOffset, frame.length)
  const textLength = header.getUint32(0, true)
  const partCount = header.getUint32(4, true)
  const textStart = 8 + 4 * partCount
  if (textStart + textLength > frame.length) throw new MalformedFrame('Frame is shorter than it says')

  const parts: Uint8Array[] = []
  let offset = textStart + textLength
  for (let index = 0; index < partCount; index++) {
    const end = offset + header.getUint32(8 + 4 * index, true)
    if (end > frame.length) throw new MalformedFrame('Byte array reaches beyond its frame')
    const part = frame.subarray(offset, end)
    parts.push(isBorrowing ? part : new Uint8Array(part))
    offset = end
  }

  try {
    const text = decoder.decode(frame.subarray(textStart, textStart + textLength))
    const value: unknown = JSON.parse(text)
    return { message: text.includes(markerInText) ? restore(value, parts) : value, size: offset }
  } catch (error) {
    if (error instanceof MalformedFrame) throw error
    throw new MalformedFrame('Frame holds no valid message')
  }
}

export function describeError(error: unknown): { name: string; message: string; code?: string } {
  if (!(error instanceof Error)) return { name: 'Error', message: String(error) }
  const code = (error as { code?: unknown }).code
  return { name: error.name, message: error.message, ...(code === undefined ? {} : { code: String(code) }) }
}

export function buildError(description: { name: string; message: string; code?: string }): Error {
  const error = new Error(description.message)
  error.name = description.name
  return description.code === undefined ? error : Object.assign(error, { code: description.code })
}

// A replacer of JSON.stringify can't do this: a Buffer would be turned into a list of numbers before the replacer sees it.
function replaceSpecials(value: unknown, parts: Uint8Array[]): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (value instanceof Uint8Array) return { [marker]: parts.push(value) - 1 }
  if (value instanceof ArrayBuffer) return { [marker]: parts.push(new Uint8Array(value)) - 1 }
  if (value instanceof Error) return { [marker]: describeError(value) }
  if (Array.isArray(value)) {
    return value.map(item => (item === undefined ? { [marker]: 'undefined' } : replaceSpecials(item, parts)))
  }
  if (value instanceof Date) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, replaceSpecials(item, parts)]))
}

// A reviver of JSON.parse can't do this: it would drop list elements that become undefined.
function restore(value: unknown, parts: Uint8Array[]): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(item => restore(item, parts))
  if (marker in value) return restoreSpecial((value as Record<string, Special>)[marker], parts)
  const record = value as Record<string, unknown>
  for (const key of Object.keys(record)) record[key] = restore(record[key], parts)
  return record
}

function restoreSpecial(special: Special, parts: Uint8Array[]): unknown {
  if (special === 'undefined') return undefined
  if (typeof special === 'object' && special !== null) return buildError(special)
  const part = parts[special]
  if (!part) throw new MalformedFrame('Frame names a byte array that it does not hold')
  return part
}
