/** Start value of the word checksum of Orvex records. */
const wordSeed = 0xb58c

// Records are checked one by one out of the same large buffer, and a view costs more than a short record's sum:
// so the view of the whole buffer is kept until another buffer comes.
let view: Int32Array = new Int32Array(0)

/**
 * 16-bit sum of little-endian words; an odd last byte counts as the high byte of a word.
 * A long stream may be summed in chunks of even length, each result being the next call's `running` value.
 */
export function wordChecksum(bytes: Uint8Array, running = wordSeed): number {
  const { length, byteOffset } = bytes
  const evenLength = length & ~1
  let sum = running
  let i = 0
  // Single bytes up to an address that four bytes can be read from at once, and after the last of these.
  for (const end = Math.min(-byteOffset & 3, evenLength); i < end; i++) sum += i & 1 ? bytes[i] << 8 : bytes[i]
  const quads = (evenLength - i) >> 2
  if (quads > 0) {
    if (view.buffer !== bytes.buffer) view = new Int32Array(bytes.buffer, 0, bytes.buffer.byteLength >> 2)
    const first = (byteOffset + i) >> 2
    sum += i & 1 ? sumSwapped(view, first, first + quads) : sumWords(view, first, first + quads)
    i += quads * 4
  }
  for (; i < evenLength; i++) sum += i & 1 ? bytes[i] << 8 : bytes[i]
  if (length & 1) sum += bytes[length - 1] << 8
  return sum & 0xffff
}

// Only the low 16 bits of these sums count, so each whole number is added as it is: its upper half falls away.
// Four sums side by side keep the processor from waiting for each addition.
function sumWords(numbers: Int32Array, first: number, end: number): number {
  let a = 0
  let b = 0
  let c = 0
  let d = 0
  let i = first
  for (const last = end - 1; i < last; i += 2) {
    const x = numbers[i]
    const y = numbers[i + 1]
    a = (a + x) | 0
    b = (b + (x >>> 16)) | 0
    c = (c + y) | 0
    d = (d + (y >>> 16)) | 0
  }
  if (i < end) {
    a = (a + numbers[i]) | 0
    b = (b + (numbers[i] >>> 16)) | 0
  }
  return (a + b + c + d) & 0xffff
}

/** At an odd address the first and third byte of each number are high bytes, the second and fourth low ones. */
function sumSwapped(numbers: Int32Array, first: number, end: number): number {
  let high = 0
  let low = 0
  for (let i = first; i < end; i++) {
    const x = numbers[i]
    high = (high + x + (x >>> 16)) | 0
    low = (low + ((x >>> 8) & 0xff) + (x >>> 24)) | 0
  }
  return (low + (high << 8)) & 0xffff
}

const crc16Table = Uint16Array.from({ length: 256 }, (_, byte) => {
  let crc = byte << 8
  for (let bit = 0; bit < 8; bit++) crc = crc & 0x8000 ? (crc << 1) ^ 0x1021 : crc << 1
  return crc
})

/** CRC-16/XMODEM; the result may be given back as `running` value for the next chunk. */
export function crc16(bytes: Uint8Array, running = 0): number {
  let crc = running
  for (let i = 0; i < bytes.length; i++) crc = ((crc << 8) & 0xffff) ^ crc16Table[(crc >>> 8) ^ bytes[i]]
  return crc
}

const crc32Polynomial = 0xedb88320

const crc32Table = Int32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ crc32Polynomial : crc >>> 1
  return crc
})

// What a byte does to the CRC when one, two or three others follow it: four bytes are then taken in one step.
const oneByteOn = (table: Int32Array) => table.map(crc => (crc >>> 8) ^ crc32Table[crc & 0xff])
const beforeOne = oneByteOn(crc32Table)
const beforeTwo = oneByteOn(beforeOne)
const beforeThree = oneByteOn(beforeTwo)

/** The CRC-32 that zlib computes. Texts count as UTF-8. */
export function crc32(data: string | Uint8Array | ArrayBuffer | readonly number[]): number {
  const bytes = toBytes(data)
  const words = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  let crc = ~0
  let i = 0
  for (; i + 4 <= bytes.length; i += 4) {
    const x = crc ^ words.getInt32(i, true)
    crc = beforeThree[x & 0xff] ^ beforeTwo[(x >>> 8) & 0xff] ^ beforeOne[(x >>> 16) & 0xff] ^ crc32Table[x >>> 24]
  }
  for (; i < bytes.length; i++) crc = (crc >>> 8) ^ crc32Table[(crc ^ bytes[i]) & 0xff]
  return (crc ^ 0xffffffff) >>> 0
}

/**
 * The CRC-32 of two texts in a row, from that of each. A CRC is the remainder of a polynomial, and each byte that
 * follows multiplies it by x⁸: so the first is multiplied by x⁸ to the power of the second's length.
 */
export function joinCrc32(first: number, second: number, secondLength: number): number {
  const xToThe8th = 0x80000000 >>> 8
  let shifted = first
  for (let power = xToThe8th, rest = secondLength; rest > 0; rest = Math.floor(rest / 2)) {
    if (rest % 2 === 1) shifted = multiplyRemainders(shifted, power)
    power = multiplyRemainders(power, power)
  }
  return (shifted ^ second) >>> 0
}

/** Long multiplication modulo the CRC's polynomial. The highest bit stands for x⁰. */
function multiplyRemainders(a: number, b: number): number {
  let product = 0
  for (let bit = 31, term = b; bit >= 0; bit--) {
    if ((a >>> bit) & 1) product ^= term
    term = term & 1 ? (term >>> 1) ^ crc32Polynomial : term >>> 1
  }
  return product
}

function toBytes(data: string | Uint8Array | ArrayBuffer | readonly number[]): Uint8Array {
  if (typeof data === 'string') return new TextEncoder().encode(data)
  return data instanceof Uint8Array ? data : new Uint8Array(data)
}

/** Depends on the order in which the object's members were added. */
export function crc32OfJson(object: object): number {
  return crc32(JSON.stringify(object))
}
