import { crc16, wordChecksum } from '@/base/checksums'
import type { ResponseParser } from '@/engine/protocol/types'
import { ReplyLines, settleReply, type LineOptions } from './reply-lines'
import { createReplyStream } from './reply-stream'

interface DownloadOptions extends LineOptions {
  timeout?: number
  /** The number of bytes asked for: the instrument may announce fewer, not more. */
  byteLength?: number
  validate?: 'none' | 'crc' | 'cks'
}

const checksums = { none: undefined, crc: crc16, cks: wordChecksum }
const decoder = new TextDecoder()

/**
 * Reads a download: a line with the byte count, the bytes, a checksum line where one was asked for, the status line.
 * The bytes are passed on as they arrive; whatever stands among them, they are not looked at as lines.
 */
export function createDownloadParser(options: DownloadOptions = {}): ResponseParser {
  const { timeout, byteLength, validate = 'none' } = options
  const lines = new ReplyLines(options)
  const addToChecksum = checksums[validate]
  let state: 'WAITING_SIZE' | 'WAITING_BINARY' | 'WAITING_CHECKSUM' | 'WAITING_OK' = 'WAITING_SIZE'
  let missing = 0
  let checksum = addToChecksum?.(new Uint8Array(0))

  return createReplyStream({
    timeout,
    receive(chunk, output) {
      lines.append(chunk)
      while (!output.isFinished) {
        if (state === 'WAITING_BINARY') {
          const piece = lines.takePiece(missing)
          if (piece.length > 0) {
            checksum = addToChecksum?.(piece, checksum)
            missing -= piece.length
            output.push(piece)
          }
          if (missing > 0) return
          state = addToChecksum ? 'WAITING_CHECKSUM' : 'WAITING_OK'
        }
        const line = lines.next()
        if (line === undefined) return
        if (typeof line === 'string') {
          // The checksum line has then filled a gap in the data.
          if (line === 'OK' && state === 'WAITING_CHECKSUM') throw new Error('Invalid checksum of data')
          settleReply(output, line)
        } else if (state === 'WAITING_SIZE') {
          missing = readByteCount(line, byteLength)
          state = 'WAITING_BINARY'
        } else if (state === 'WAITING_CHECKSUM') {
          if (readDecimal(line) !== checksum) throw new Error('Invalid checksum of data')
          state = 'WAITING_OK'
        }
      }
    },
  })
}

function readByteCount(line: Uint8Array, requested: number | undefined): number {
  const count = readDecimal(line)
  if (Number.isNaN(count)) throw new Error(`Expected a number of bytes, got "${decoder.decode(line.subarray(0, 80))}"`)
  if (requested !== undefined && count > requested) {
    throw new Error(
      `Got invalid length. Asked for ${requested} bytes but got ${count} bytes. ` +
        'Download must return less than or equal to what is requested.',
    )
  }
  return count
}

function readDecimal(line: Uint8Array): number {
  const text = decoder.decode(line.subarray(0, 80)).trim()
  return /^\d+$/.test(text) ? Number(text) : NaN
}
