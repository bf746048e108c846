const slabSize = 1 << 16
const largestPooled = 1 << 12

let slab = new Uint8Array(0)
let used = 0

/**
 * A copy that belongs to the caller alone. Small copies share one allocation, for allocating costs several times as much
 * as copying: hence never use the `buffer` of a copy without its `byteOffset` and length.
 */
export function ownCopy(bytes: Uint8Array): Uint8Array {
  const { length } = bytes
  if (length > largestPooled) return new Uint8Array(bytes)
  if (used + length > slab.length) {
    slab = new Uint8Array(slabSize)
    used = 0
  }
  slab.set(bytes, used)
  const copy = slab.subarray(used, used + length)
  // Kept even, where checksums are summed fastest.
  used += length + (length & 1)
  return copy
}
