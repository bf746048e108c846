import { formatNumber } from '@/data/workers/columns/export-columns'

const encoder = new TextEncoder()
const powersOfTen = [1, 10, 100, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9]
const largestQuickCount = 2 ** 31 - 2
const dayMs = 86_400_000
const [zero, minus, point, colon] = encoder.encode('0-.:')

/**
 * A text that grows as UTF-8. A recording makes several times its size in text, and making strings of its numbers would
 * take most of a conversion's time: digits go straight into the bytes.
 */
export class TextBuffer {
  /** Both are replaced when the buffer grows. */
  bytes = new Uint8Array(1 << 16)
  view = new DataView(this.bytes.buffer)
  length = 0
  #day = NaN
  #dayText = ''

  /** The text so far, valid until the next is added; the buffer is empty afterwards. */
  take(): Uint8Array {
    const text = this.bytes.subarray(0, this.length)
    this.length = 0
    return text
  }

  /** Drops bytes from the front. */
  drop(count: number): void {
    this.bytes.copyWithin(0, count, this.length)
    this.length -= count
  }

  /** Room for so many more bytes. */
  reserve(count: number): void {
    if (this.length + count <= this.bytes.length) return
    const bytes = new Uint8Array(2 * (this.length + count))
    bytes.set(this.bytes.subarray(0, this.length))
    this.bytes = bytes
    this.view = new DataView(bytes.buffer)
  }

  addText(text: string): void {
    this.reserve(3 * text.length)
    const { bytes } = this
    let end = this.length
    for (let i = 0; i < text.length; i++) {
      const code = text.charCodeAt(i)
      if (code > 127) {
        end += encoder.encodeInto(text.slice(i), bytes.subarray(end)).written
        break
      }
      bytes[end++] = code
    }
    this.length = end
  }

  /** The same text as `formatNumber` gives. */
  addNumber(value: number, decimals: number | undefined): void {
    const size = Math.abs(value)
    const isWhole = size === Math.floor(size)
    const places = isWhole ? 0 : (decimals ?? Infinity)
    const scaled = places < powersOfTen.length ? size * powersOfTen[places] : Infinity
    // Near a tie the product's own rounding may decide, where the exact value must.
    if (!(scaled < largestQuickCount) || Math.abs(scaled - Math.floor(scaled) - 0.5) < 1e-5) {
      return this.addText(formatNumber(value, decimals))
    }
    const count = (scaled + 0.5) | 0
    let digits = places + 1
    while (digits < powersOfTen.length && count >= powersOfTen[digits]) digits++
    this.reserve(digits + 2)
    if (value < 0) this.bytes[this.length++] = minus
    if (places === 0) return this.#addDigits(count, digits)
    const whole = (count / powersOfTen[places]) | 0
    this.#addDigits(whole, digits - places)
    this.bytes[this.length++] = point
    this.#addDigits((count - whole * powersOfTen[places]) | 0, places)
  }

  /** ISO 8601 in UTC with milliseconds, without the zone mark. */
  addDate(timeMs: number): void {
    const day = Math.floor(timeMs / dayMs)
    if (day !== this.#day) {
      this.#dayText = new Date(timeMs).toISOString().slice(0, -'00:00:00.000Z'.length)
      this.#day = day
    }
    this.addText(this.#dayText)
    this.reserve(12)
    const ms = (timeMs - day * dayMs) | 0
    this.#addDigits((ms / 3_600_000) | 0, 2)
    this.bytes[this.length++] = colon
    this.#addDigits(((ms / 60_000) | 0) % 60, 2)
    this.bytes[this.length++] = colon
    this.#addDigits(((ms / 1000) | 0) % 60, 2)
    this.bytes[this.length++] = point
    this.#addDigits(ms % 1000, 3)
  }

  #addDigits(count: number, digits: number): void {
    const { bytes, length } = this
    let rest = count
    for (let i = length + digits - 1; i >= length; i--) {
      const next = (rest / 10) | 0
      bytes[i] = zero + rest - 10 * next
      rest = next
    }
    this.length = length + digits
  }
}
