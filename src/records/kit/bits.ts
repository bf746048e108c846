import { label, type Field, type Inert, type Label, type StoredSamples, type View } from './fields'
import type { Described, Doc } from './schema'

/** One member of a word; `low` holds its bits 0 to 31, `high` bits 32 to 63. */
export interface Bits<T = unknown> extends Described {
  decode: (low: number, high: number) => T
}

type BitFields = { readonly [name: string]: Bits | Inert }

type BitValues<M> = { [K in keyof M as M[K] extends Inert ? never : K]: M[K] extends Bits<infer T> ? T : never }

/** True when the bit is set; bit 0 is the lowest of the first byte. */
export function flag(bit: number, doc?: Doc): Bits<boolean> {
  const mask = 1 << (bit & 31)
  const decode = bit < 32 ? (low: number) => (low & mask) !== 0 : (_low: number, high: number) => (high & mask) !== 0
  return { decode, doc, type: 'Bit' }
}

/** True when any bit of the word is set, the unnamed ones too. */
export const anyBit = (doc?: Doc): Bits<boolean> => ({ decode: (low, high) => (low | high) !== 0, doc, type: 'Bit' })

/** A number of `width` bits, up to 31, from bit `lowest` on. */
export function bits(lowest: number, width: number, doc?: Doc): Bits<number> {
  const mask = 2 ** width - 1
  return { decode: low => (low >>> lowest) & mask, doc }
}

/** A code of `width` bits as its text. */
export function code(
  lowest: number,
  width: number,
  texts: Label | readonly string[] | Readonly<Record<number, string>>,
  doc?: Doc,
): Bits<string> {
  const textOf = typeof texts === 'function' ? texts : label(texts)
  const mask = 2 ** width - 1
  return {
    decode: low => textOf((low >>> lowest) & mask),
    doc,
    storage: () => ({ data_type: 'uint8', attributes: { enum: textOf.texts } }),
  }
}

/** The members of a word of 1 to 8 bytes. Bytes beyond the end of the data count as 0. */
export function flags<M extends BitFields>(
  offset: number,
  size: number,
  members: M,
  doc?: Doc,
): Field<BitValues<M>, View> {
  const decode = decoderOf(members)
  const read = ({ _dataView: view }: View, at: number) => {
    const position = at + offset
    return decode(
      wordWithGaps(view, position, Math.min(size, 4)),
      size > 4 ? wordWithGaps(view, position + 4, size - 4) : 0,
    )
  }
  const stored = ({ _dataView: view }: View, at: number): StoredSamples | undefined => {
    if (size > 2 || at + offset + size > view.byteLength) return undefined
    return {
      type: size === 1 ? 'u8' : 'u16',
      start: at + offset,
      rows: 1,
      columns: 1,
      scale: 1,
      noValue: NaN,
      noValueAs: NaN,
      members: members as StoredSamples['members'],
    }
  }
  return { read, stored, doc, members }
}

/** As `flags`, but it fails as a whole when one of its bytes lies outside the data: for words that hold codes. */
export function word<M extends BitFields>(
  offset: number,
  size: number,
  members: M,
  doc?: Doc,
): Field<BitValues<M>, View> {
  const field = flags(offset, size, members, doc)
  const read = (record: View, at: number) => {
    record._dataView.getUint8(at + offset + size - 1)
    return field.read(record, at)
  }
  return { ...field, read }
}

function wordWithGaps(view: DataView, position: number, size: number): number {
  if (position + size <= view.byteLength) {
    if (size === 4) return view.getInt32(position, true)
    if (size === 2) return view.getUint16(position, true)
    if (size === 1) return view.getUint8(position)
  }
  let word = 0
  for (let i = 0; i < size && position + i < view.byteLength; i++) word |= view.getUint8(position + i) << (8 * i)
  return word
}

// Words seldom change from record to record: a copy of the last word's members costs a fraction of decoding them.
function decoderOf<M extends BitFields>(members: M): (low: number, high: number) => BitValues<M> {
  const names = Object.keys(members).filter(name => !members[name].inert)
  const decoders = names.map(name => (members[name] as Bits).decode)
  let last = Object.fromEntries(names.map(name => [name, undefined as unknown]))
  let lastLow = NaN
  let lastHigh = NaN
  return (low, high) => {
    if (low !== lastLow || high !== lastHigh) {
      const decoded = { ...last }
      for (let i = 0; i < names.length; i++) decoded[names[i]] = decoders[i](low, high)
      last = decoded
      lastLow = low
      lastHigh = high
    }
    return { ...last } as BitValues<M>
  }
}
