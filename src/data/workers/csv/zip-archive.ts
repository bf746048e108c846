import { Zip, type ZipInputFile } from 'fflate'
import { joinCrc32 } from '@/base/checksums'
import type { OutputWriter } from '@/data/workers/output-channel'
import type { Deflater } from './deflate-pool'
import { deflateEnd, type DeflatedPiece } from './deflated-piece'

/** Sizes and offsets have 32 bits; what is left is a margin. */
const mostBytes = 2 ** 32 - 2 ** 20
const deflateMethod = 8

/** The content of one entry, compressed while it comes: a whole table as text would be more than a worker may hold. */
export class ZipEntry {
  readonly #deflater: Deflater
  /** In the order of the text, whichever is ready first. */
  readonly #pieces: Promise<DeflatedPiece>[] = []
  #size = 0

  constructor(deflater: Deflater) {
    this.#deflater = deflater
  }

  add(text: Uint8Array): this {
    this.#size += text.length
    requireFit(this.#size)
    this.#pieces.push(this.#deflater.deflate(text))
    return this
  }

  async finish(): Promise<{ size: number; crc: number; parts: Uint8Array<ArrayBuffer>[] }> {
    const pieces = await Promise.all(this.#pieces)
    return {
      size: this.#size,
      crc: pieces.reduce((crc, { textCrc, textLength }) => joinCrc32(crc, textCrc, textLength), 0),
      parts: [...pieces.map(piece => piece.bytes), deflateEnd],
    }
  }
}

/** The entries in the order of the map, by their names. */
export async function writeArchive(entries: ReadonlyMap<string, ZipEntry>, output: OutputWriter): Promise<void> {
  const archiveParts: Uint8Array[] = []
  const archive = new Zip((error, part) => {
    if (error) throw error
    archiveParts.push(part)
  })
  for (const [filename, entry] of entries) {
    const { size, crc, parts } = await entry.finish()
    const file: ZipInputFile = { filename, size, crc, compression: deflateMethod }
    archive.add(file)
    parts.forEach((part, i) => file.ondata?.(null, part, i === parts.length - 1))
  }
  archive.end()
  requireFit(archiveParts.reduce((sum, part) => sum + part.length, 0))
  for (const part of archiveParts) await output.write(part)
}

function requireFit(bytes: number): void {
  if (bytes > mostBytes)
    throw new Error('A zip file holds at most 4 GB: export one data type as CSV, or a shorter range')
}
