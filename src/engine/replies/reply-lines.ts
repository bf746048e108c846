import { toHex } from '@/base/bytes'
import type { ReplyOutput } from './reply-stream'

export interface LineOptions {
  /** Every line is a proprietary NMEA sentence. */
  useNMEA?: boolean
  /** The command's keyword, which then has to open every data line. */
  nameNMEA?: string
}

const encoder = new TextEncoder()
const banner = encoder.encode('$PQVL,')
const statusWords = (['OK', 'ERROR', 'CONFIRM', 'CRITICAL SYSTEM ERROR'] as const).map(word => ({
  word,
  bytes: encoder.encode(word),
}))

type StatusWord = (typeof statusWords)[number]['word']

const lineFeed = 0x0a
const carriageReturn = 0x0d
const dollar = 0x24
const asterisk = 0x2a

/** An instrument that measures instead of answering may never send a line end. */
const maxLineBytes = 256 * 1024

/**
 * Cuts arriving chunks into lines, and into raw pieces where a reply has a binary part.
 * What it returns are views that stay valid: bytes once received are never moved or overwritten.
 */
export class ReplyBytes {
  #bytes = new Uint8Array(0)
  #start = 0
  #end = 0
  /** No line end lies before this position. */
  #searched = 0

  append(chunk: Uint8Array) {
    const waiting = this.#end - this.#start
    if (waiting === 0) {
      this.#bytes = chunk as Uint8Array<ArrayBuffer>
      this.#start = this.#searched = 0
      this.#end = chunk.length
      return
    }
    // The received chunks themselves have no room behind them; our own copies grow by doubling.
    if (this.#end + chunk.length > this.#bytes.length) {
      const grown = new Uint8Array(waiting + Math.max(chunk.length, waiting))
      grown.set(this.#bytes.subarray(this.#start, this.#end))
      this.#bytes = grown
      this.#searched -= this.#start
      this.#start = 0
      this.#end = waiting
    }
    this.#bytes.set(chunk, this.#end)
    this.#end += chunk.length
  }

  /** The next complete line with its CR LF. */
  takeLine(): Uint8Array | undefined {
    for (;;) {
      const offset = this.#bytes.subarray(this.#searched, this.#end).indexOf(lineFeed)
      if (offset < 0) {
        this.#searched = this.#end
        if (this.#end - this.#start > maxLineBytes) throw new Error('Reply has a line without end')
        return undefined
      }
      const position = this.#searched + offset
      this.#searched = position + 1
      if (position > this.#start && this.#bytes[position - 1] === carriageReturn) {
        return this.#take(position + 1 - this.#start)
      }
    }
  }

  /** Up to `wanted` bytes; an even number unless they are the last of them, so that word sums can go on. */
  takePiece(wanted: number): Uint8Array {
    const waiting = this.#end - this.#start
    return this.#take(waiting >= wanted ? wanted : waiting & ~1)
  }

  #take(length: number): Uint8Array {
    const taken = this.#bytes.subarray(this.#start, this.#start + length)
    this.#start += length
    this.#searched = this.#start
    return taken
  }
}

/** The lines of a text reply, unwrapped and checked. */
export class ReplyLines extends ReplyBytes {
  readonly #useNMEA: boolean
  readonly #name: Uint8Array | undefined

  constructor({ useNMEA = false, nameNMEA }: LineOptions) {
    super()
    this.#useNMEA = useNMEA
    this.#name = useNMEA && nameNMEA ? encoder.encode(`${nameNMEA},`) : undefined
  }

  /** A data line's content as bytes, or the word of the status line that ends the reply. */
  next(): Uint8Array | StatusWord | undefined {
    const line = this.takeLine()?.subarray(0, -2)
    if (!line) return undefined
    let content = this.#useNMEA ? unwrapSentence(line) : line
    const hasName = this.#name !== undefined && startsWith(content, this.#name)
    if (this.#name && hasName) content = content.subarray(this.#name.length)
    const status = findStatus(content)
    if (status) return status
    if (this.#name && !hasName) throw new Error('Invalid NMEA parameter')
    return content
  }
}

export function findStatus(line: Uint8Array): StatusWord | undefined {
  return statusWords.find(({ bytes }) => startsWith(line, bytes))?.word
}

const refusals = new WeakSet<object>()

/** The instrument's own "no". Other failures may have the same text. */
export function createRefusal(message: string): Error {
  const refusal = new Error(message)
  refusals.add(refusal)
  return refusal
}

/** Whether a reply failed by its own status: then nothing more of it will come. */
export function isRefusal(failure: unknown): boolean {
  return failure instanceof Error && refusals.has(failure)
}

export function settleReply(output: ReplyOutput, status: StatusWord) {
  if (status === 'OK') output.end()
  else output.fail(createRefusal(status))
}

function unwrapSentence(line: Uint8Array): Uint8Array {
  const contentEnd = line.length - 3
  if (line[0] !== dollar) throw new Error('Invalid NMEA line start (missing $)')
  if (line[contentEnd] !== asterisk) throw new Error('Invalid NMEA checksum character (missing *)')
  if (!startsWith(line, banner)) throw new Error('Invalid NMEA banner')
  let checksum = 0
  for (let i = 1; i < contentEnd; i++) checksum ^= line[i]
  const stated = String.fromCharCode(line[contentEnd + 1], line[contentEnd + 2])
  if (stated.toUpperCase() !== toHex(checksum)) {
    throw new Error('Invalid NMEA checksum')
  }
  return line.subarray(banner.length, contentEnd)
}

function startsWith(line: Uint8Array, start: Uint8Array): boolean {
  if (line.length < start.length) return false
  for (let i = 0; i < start.length; i++) if (line[i] !== start[i]) return false
  return true
}
