import type { ParameterType, TesselFieldType } from '@/commands/types'
import { formatUtcDate } from '@/base/dates'

/** Name of a value's kind in refusals. */
function kindOf(value: unknown): string {
  return value === null ? 'null' : typeof value
}

interface TextArgument {
  /** Name on the wire. */
  argument: string
  apiType: ParameterType
  value: unknown
  /** Begins the refusals: the function and the parameter. */
  subject: string
  /** Throws for a value outside the registered limit. */
  checkLimit: (value: unknown) => void
}

/** NAME, NAME=number or NAME="text"; undefined when there is nothing to send. */
export function encodeTextArgument({
  argument,
  apiType,
  value,
  subject,
  checkLimit,
}: TextArgument): string | undefined {
  if (value == null) return undefined
  if (apiType === 'void') return argument
  const sent = toTextValue(apiType, value, subject)
  if (typeof sent !== 'string' && typeof sent !== 'number') {
    throw new TypeError(`Unsupported parameter type: ${kindOf(sent)}`)
  }
  checkLimit(sent)
  if (typeof sent === 'number') {
    if (!Number.isFinite(sent)) throw new TypeError(`${subject} is not a number`)
    return `${argument}=${sent}`
  }
  // The wire has no escapes: a quote would add arguments, a line end would start a command of its own.
  if (/["\u0000-\u001f\u007f]/.test(sent)) throw new TypeError(`${subject} contains invalid characters`)
  return `${argument}="${sent}"`
}

function toTextValue(apiType: ParameterType, value: unknown, subject: string): unknown {
  // An object would always count as true, {enable: false} too.
  if (apiType === 'boolean') return typeof value === 'object' ? value : Number(Boolean(value))
  if (apiType !== 'Date') return value
  // Out of a saved file a date comes as the text that JSON made of it, which no instrument reads.
  const date = typeof value === 'string' && jsonDate.test(value) ? new Date(value) : value
  if (!(date instanceof Date)) return value
  if (Number.isNaN(date.getTime())) throw new TypeError(`${subject} is not a valid date`)
  return formatUtcDate(date, 'instrument')
}

const jsonDate = /^\d{4}-\d\d-\d\dT[\d:.]+Z$/

/** Largest value of each binary field, and its width in bytes. */
const tesselFields: Record<TesselFieldType, { max: number; width: number }> = {
  BYTE: { max: 255, width: 1 },
  WORD: { max: 65_535, width: 2 },
  DWORD: { max: 4_294_967_295, width: 4 },
  BCD: { max: 99, width: 1 },
}

interface BinaryArgument {
  apiType: ParameterType
  tesselType: TesselFieldType | undefined
  value: unknown
  checkLimit: (value: unknown) => void
}

/** The bytes of a first-generation argument, without separator or length. */
export function encodeBinaryArgument({ apiType, tesselType, value, checkLimit }: BinaryArgument): Uint8Array {
  if (apiType === 'Uint8Array' && value instanceof Uint8Array) {
    checkLimit(value)
    return value
  }
  if (typeof value !== 'string' && typeof value !== 'number') {
    throw new TypeError(`Unsupported parameter type: ${kindOf(value)} in tessel`)
  }
  checkLimit(value)
  return typeof value === 'string' ? new TextEncoder().encode(value) : encodeNumber(value, tesselType)
}

/** Least significant byte first; without a field type as few bytes as the value needs. */
function encodeNumber(value: number, tesselType: TesselFieldType | undefined): Uint8Array {
  const { max, width } = tesselType ? tesselFields[tesselType] : { max: tesselFields.DWORD.max, width: 1 }
  const whole = Math.trunc(value)
  // Cut to its width, a value that doesn't fit would go out as another one; so would a negative one.
  if (!(value >= 0 && whole <= max)) throw new RangeError(`Value is larger than ${max.toLocaleString('en-US')}.`)
  if (tesselType === 'BCD') return Uint8Array.of(Math.floor(whole / 10) * 16 + (whole % 10))
  const bytes: number[] = []
  for (let rest = whole; rest > 0 || bytes.length < width; rest = Math.floor(rest / 256)) bytes.push(rest % 256)
  return Uint8Array.from(bytes)
}
