import { Deflate } from 'fflate'
import { concatBytes } from '@/base/bytes'
import { crc32 } from '@/base/checksums'

/** A piece of a text, compressed without knowing the others. Their bytes, one behind the other, are those of the whole. */
export interface DeflatedPiece {
  bytes: Uint8Array<ArrayBuffer>
  textLength: number
  textCrc: number
}

/** What follows the last piece: an empty block that is marked as the last. */
export const deflateEnd = Uint8Array.of(3, 0)

export function deflatePiece(text: Uint8Array): DeflatedPiece {
  const parts: Uint8Array[] = []
  // Level 1 is three times as fast as the usual one, for a file that is a little larger. Each piece gets new tables:
  // `mem` keeps them small.
  const deflate = new Deflate({ level: 1, mem: 4 }, part => parts.push(part))
  deflate.push(text)
  // Ends on a whole byte, and leaves the stream open for the next piece.
  deflate.flush(true)
  return { bytes: concatBytes(parts), textLength: text.length, textCrc: crc32(text) }
}
