/** A start bit, eight data bits from the lowest on, a stop bit. */
const frameBits = 10

/** What a receiver set to `rate` makes of bytes that were sent at `sentRate`, one right after the other. */
export function receiveAtOtherRate(bytes: Uint8Array, sentRate: number, rate: number): Uint8Array {
  /** The line's level: it rests high. */
  const levelAt = (bit: number) => {
    const byte = bytes[Math.floor(bit / frameBits)]
    return byte === undefined ? 1 : ((0x200 | (byte << 1)) >> (bit % frameBits)) & 1
  }
  const received: number[] = []
  const bitLength = sentRate / rate
  for (let bit = 0; bit < frameBits * bytes.length; bit++) {
    if (levelAt(bit) === 1 || levelAt(bit - 1) === 0) continue
    // It fell: from here on the receiver looks at the middle of each bit, as long as it takes them to be.
    const [startBit, ...rest] = Array.from({ length: frameBits }, (_, index) =>
      levelAt(Math.floor(bit + (index + 0.5) * bitLength)),
    )
    if (startBit === 1) continue
    const stopBit = rest.pop()
    if (stopBit === 1) received.push(rest.reduceRight((value, level) => 2 * value + level, 0))
    bit = Math.floor(bit + (frameBits - 0.5) * bitLength)
  }
  return Uint8Array.from(received)
}
