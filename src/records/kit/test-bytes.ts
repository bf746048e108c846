type NumberArray = new (values: number[]) => { buffer: ArrayBufferLike }

const bytesOf =
  (type: NumberArray) =>
  (...values: number[]) => [...new Uint8Array(new type(values).buffer)]

/** For tests: numbers as their little-endian bytes. */
export const f32s = bytesOf(Float32Array)
export const f64s = bytesOf(Float64Array)
export const u32s = bytesOf(Uint32Array)
export const i32s = bytesOf(Int32Array)
export const u16s = bytesOf(Uint16Array)
export const i16s = bytesOf(Int16Array)

/** For tests: data of the given length, zero but for the bytes at the given offsets. */
export function layOut(length: number, pieces: Readonly<Record<number, readonly number[]>>): Uint8Array {
  const data = new Uint8Array(length)
  for (const [offset, bytes] of Object.entries(pieces)) data.set(bytes, Number(offset))
  return data
}

/** For tests: the names of the flags that are set. */
export const setFlags = (flags: object): string[] =>
  Object.entries(flags)
    .filter(([, value]) => value === true)
    .map(([name]) => name)
