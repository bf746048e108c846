interface HexOptions {
  lowerCase?: boolean
  addPrefix?: boolean
}

export function toHex(value: number, { lowerCase = false, addPrefix = false }: HexOptions = {}): string {
  const digits = value.toString(16).padStart(2, '0')
  return (addPrefix ? '0x' : '') + (lowerCase ? digits : digits.toUpperCase())
}

/** 01:AB:FF */
export function toHexList(bytes: Uint8Array): string {
  return Array.from(bytes, byte => toHex(byte)).join(':')
}

/** Printable ASCII, line ends and the NUL that fills up fixed-length texts. TAB is not among them. */
export function isPrintable(byte: number): boolean {
  return (byte >= 32 && byte <= 126) || byte === 10 || byte === 13 || byte === 0
}

const byteUnits = [
  [2 ** 50, 'PB'],
  [2 ** 40, 'TB'],
  [2 ** 30, 'GB'],
  [2 ** 20, 'MB'],
  [2 ** 10, 'KB'],
] as const

/** A size with its unit; "-1" when the size is not a number. */
export function formatBytes(size: unknown, decimals = 0): string {
  if (typeof size !== 'number' || Number.isNaN(size)) return '-1'
  const unit = byteUnits.find(([bytes]) => size > bytes)
  return unit ? `${(size / unit[0]).toFixed(decimals)} ${unit[1]}` : `${Math.round(size)} B`
}

/** The text without all leading and trailing occurrences of one character. */
export function trimChar(text: string, char: string): string {
  let start = 0
  let end = text.length
  while (start < end && text[start] === char) start++
  while (end > start && text[end - 1] === char) end--
  return text.slice(start, end)
}

/** The number that a text spells, else the text. */
export function numberOrText(text: string): number | string {
  const number = Number(text)
  return Number.isNaN(number) ? text : number
}

/** Two digits for calendar fields; of longer numbers the last two. */
export function pad2(value: number): string {
  if (value >= 0) return `0${value}`.slice(-2)
  return value > -10 ? `-0${-value}` : String(value)
}

/** Fills up with zeros on the left. */
export function pad(text: string | number, width: number): string {
  return String(text).padStart(width, '0')
}

export function concatBytes(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  if (!Array.isArray(parts)) throw new Error('Input is not an array')
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let position = 0
  for (const part of parts) {
    joined.set(part, position)
    position += part.length
  }
  return joined
}

/** One byte per UTF-16 code unit, its low byte: for binary data that travelled as text. */
export function textToBytes(text: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return bytes
}
