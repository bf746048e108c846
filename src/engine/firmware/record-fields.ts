/** One field of a record with fixed widths, at a position of its bytes; numbers are little-endian. */
interface Field<Value> {
  readonly width: number
  read(bytes: DataView<ArrayBuffer>, position: number): Value
  write(bytes: DataView<ArrayBuffer>, position: number, value: Value): void
}

/** The fields of a record in the order of its bytes, without gaps. */
export type RecordFields<Content> = { readonly [Name in keyof Content]: Field<Content[Name]> }

export const u8: Field<number> = {
  width: 1,
  read: (bytes, position) => bytes.getUint8(position),
  write: (bytes, position, value) => bytes.setUint8(position, value),
}

export const u16: Field<number> = {
  width: 2,
  read: (bytes, position) => bytes.getUint16(position, true),
  write: (bytes, position, value) => bytes.setUint16(position, value, true),
}

export const u32: Field<number> = {
  width: 4,
  read: (bytes, position) => bytes.getUint32(position, true),
  write: (bytes, position, value) => bytes.setUint32(position, value, true),
}

export const f32: Field<number> = {
  width: 4,
  read: (bytes, position) => bytes.getFloat32(position, true),
  write: (bytes, position, value) => bytes.setFloat32(position, value, true),
}

/** What doesn't fit is cut off, missing bytes are zero. */
export const rawBytes = (width: number): Field<Uint8Array> => ({
  width,
  read: (bytes, position) => new Uint8Array(bytes.buffer.slice(position, position + width)),
  write: (bytes, position, value) => new Uint8Array(bytes.buffer, position, width).set(value.subarray(0, width)),
})

/** UTF-8, filled up with NUL characters; the width counts bytes. */
export const text = (width: number): Field<string> => ({
  width,
  read: ({ buffer }, position) =>
    new TextDecoder().decode(new Uint8Array(buffer, position, width)).replaceAll('\0', ''),
  write: (bytes, position, value) => rawBytes(width).write(bytes, position, new TextEncoder().encode(value)),
})

/** Undefined when the bytes are too few. */
export function decodeRecord<Content>(fields: RecordFields<Content>, record: Uint8Array): Content | undefined {
  if (record.length < widthOf(fields)) return undefined
  const bytes = new DataView(new Uint8Array(record).buffer)
  const content: Partial<Content> = {}
  forEachField(fields, (name, field, position) => (content[name] = field.read(bytes, position)))
  return content as Content
}

export function encodeRecord<Content>(fields: RecordFields<Content>, content: Content): Uint8Array {
  const bytes = new DataView(new ArrayBuffer(widthOf(fields)))
  forEachField(fields, (name, field, position) => field.write(bytes, position, content[name]))
  return new Uint8Array(bytes.buffer)
}

function widthOf<Content>(fields: RecordFields<Content>): number {
  return Object.values<Field<unknown>>(fields).reduce((sum, { width }) => sum + width, 0)
}

function forEachField<Content>(
  fields: RecordFields<Content>,
  visit: <Name extends keyof Content>(name: Name, field: Field<Content[Name]>, position: number) => void,
) {
  let position = 0
  for (const name of Object.keys(fields) as (keyof Content)[]) {
    visit(name, fields[name], position)
    position += fields[name].width
  }
}
