import { Deflate } from 'fflate'
import { crc32 } from '@/base/checksums'

/** A piece of a text, compressed without knowing the others. Their parts, one behind the other, make the whole. */
export interface DeflatedPiece {
  parts: Uint8Array<ArrayBuffer>[]
  textLength: number
  textCrc: number
}

/** What follows the last piece: an empty block that is marked as the last. */
export const deflateEnd = Uint8Array.of(3, 0)

let workBuffer = new Uint8Array(0)

export function deflatePiece(text: Uint8Array): DeflatedPiece {
  const parts: Uint8Array<ArrayBuffer>[] = []
  // Level 1 is three times as fast as the usual one, for a file that is a little larger. Each piece gets new tables:
  // `mem` keeps them small.
  const deflate = new Deflate({ level: 1, mem: 4 }, part => parts.push(part))
  // The compressor copies the text into its private buffer `b`, and would make a new one for each piece. Fresh memory
  // slows down every thread of the page, that of the rows too: so it is lent one that is large enough.
  if (workBuffer.length < text.length) workBuffer = new Uint8Array(2 * text.length)
  Object.assign(deflate, { b: workBuffer })
  deflate.push(text)
  // Ends on a whole byte, and leaves the stream open for the next piece.
  deflate.flush(true)
  return { parts, textLength: text.length, textCrc: crc32(text) }
}
