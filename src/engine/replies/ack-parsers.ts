/*
 * Collects binary replies of known length, checks the acknowledgement behind the payload and turns
 * the payload into a value. `createAckParser` does the collecting, and the entries of `ackParsers`
 * supply only a length and a conversion. Buffer, count and refusal timer belong to one parser, so
 * each reply needs a new one.
 */
import { toHex } from '@/base/bytes'
import type { ResponseParser } from '@/engine/protocol/types'
import { createRefusal } from './reply-lines'
import { createReplyStream } from './reply-stream'

const acknowledge = 0x06
const refusal = 0x15
/** Far more than lies between two bytes of one reply. */
const untilRefusedMs = 100

interface AckParserOptions {
  /** Payload length; two bytes of acknowledgement follow. */
  bytesExpected: number
  /**
   * Without it, or when it returns undefined, the reply ends without a value; if it throws, the
   * reply fails.
   */
  convert?: (payload: Uint8Array) => unknown
  timeout?: number
}

/** Reads a first-generation reply: a payload of known length and the acknowledgement. */
export function createAckParser({ bytesExpected, convert, timeout }: AckParserOptions): ResponseParser {
  const reply = new Uint8Array(bytesExpected + 2)
  let received = 0
  let refusalTimer: ReturnType<typeof setTimeout> | undefined

  return createReplyStream({
    timeout,
    receive(chunk, output) {
      // Bytes beyond the expected reply are dropped; `reply.set` would throw on them.
      const part = chunk.subarray(0, reply.length - received)
      reply.set(part, received)
      received += part.length
      // Another chunk may show that the pair was payload, so a pending refusal is withdrawn.
      clearTimeout(refusalTimer)

      if (received === reply.length) {
        if (!isPair(reply, bytesExpected, acknowledge)) {
          console.warn('Missing ACK ACK on end')
          // With no payload, a refusal is exactly as long as the acknowledgement and is recognised
          // here without waiting.
          output.fail(bytesExpected === 0 && isPair(reply, 0, refusal) ? createRefusal('ERROR') : new Error('ERROR'))
          return
        }
        try {
          const value = convert?.(reply.subarray(0, bytesExpected))
          if (value !== undefined) output.push(value)
          output.end()
        } catch (error) {
          output.fail(error)
        }
        return
      }
      // A payload may begin like a refusal, but a refusal has nothing behind it.
      if (received !== 2 || !isPair(reply, 0, refusal)) return
      // A `wordACK` payload of 15 15 hex is the valid number 5397 if its acknowledgement comes
      // within this time.
      refusalTimer = setTimeout(() => {
        console.warn('NACK NACK present at start')
        output.fail(createRefusal('ERROR'))
      }, untilRefusedMs)
    },
  })
}

function isPair(bytes: Uint8Array, position: number, value: number): boolean {
  return bytes[position] === value && bytes[position + 1] === value
}

interface Timeout {
  timeout?: number
}

interface FixedLength extends Timeout {
  byteLength: number
}

function littleEndian(payload: Uint8Array): number {
  // Starts at the last byte: 01 02 gives 2 * 256 + 1 = 513. Multiplying keeps FF FF FF FF at
  // 4294967295, where 32-bit shifts would turn negative.
  return payload.reduceRight((value, byte) => value * 256 + byte, 0)
}

function readBcdDate(payload: Uint8Array): Date {
  if (payload.length !== 6) throw new Error('Received wrong length for date object in dateAck')
  // The hex digits of each byte are read as decimal, so 24 hex means 24. The bytes 05 00 09 14 24
  // 03 are 2024-03-09 14:05:00 UTC. A digit above 9 gives NaN, which the check below refuses.
  const [minute, second, day, hour, year, month] = Array.from(payload, byte => Number(toHex(byte)))
  const date = new Date(Date.UTC(2000 + year, month - 1, day, hour, minute, second))
  if (Number.isNaN(date.getTime())) throw new Error('Returned a invalid date string')
  return date
}

export const ackParsers = {
  /** Kept for callers that choose a kind by name; it has no sentences. */
  voidAck: ({ timeout, useNMEA, nameNMEA }: Timeout & { useNMEA?: boolean; nameNMEA?: string } = {}) => {
    // Thrown when the parser is made, before any reply is read.
    if (useNMEA || nameNMEA) throw new Error('ACK parser does not support NMEA')
    return createAckParser({ bytesExpected: 0, timeout })
  },
  voidACK: ({ timeout }: Timeout = {}) => createAckParser({ bytesExpected: 0, timeout }),
  byteACK: ({ timeout }: Timeout = {}) => createAckParser({ bytesExpected: 1, convert: littleEndian, timeout }),
  wordACK: ({ timeout }: Timeout = {}) => createAckParser({ bytesExpected: 2, convert: littleEndian, timeout }),
  dwordACK: ({ timeout }: Timeout = {}) => createAckParser({ bytesExpected: 4, convert: littleEndian, timeout }),
  dateACK: ({ timeout }: Timeout = {}) => createAckParser({ bytesExpected: 6, convert: readBcdDate, timeout }),
  Uint8ArrayACK: ({ timeout, byteLength }: FixedLength) =>
    createAckParser({ bytesExpected: byteLength, convert: payload => payload, timeout }),
  stringACK: ({ timeout, byteLength }: FixedLength) =>
    createAckParser({
      bytesExpected: byteLength,
      // Trimming removes blanks that fill the fixed length, but not zero bytes.
      convert: payload => new TextDecoder().decode(payload).trim(),
      timeout,
    }),
}
