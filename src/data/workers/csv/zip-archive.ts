import { Zip, ZipDeflate, type ZipInputFile } from 'fflate'
import type { OutputWriter } from '@/data/workers/output-channel'

/** Sizes and offsets have 32 bits; what is left covers the headers and the directory. */
const mostBytes = 2 ** 32 - 2 ** 20

/** The content of one entry, compressed while it comes: a whole table as text would be more than a worker may hold. */
export class ZipEntry {
  // Three times as fast as the usual level, for a file that is a little larger.
  readonly #deflater = new ZipDeflate('', { level: 1 })
  readonly pieces: Uint8Array<ArrayBuffer>[] = []

  constructor() {
    this.#deflater.ondata = (error, piece) => {
      if (error) throw error
      this.pieces.push(piece as Uint8Array<ArrayBuffer>)
    }
  }

  add(bytes: Uint8Array, isLast = false): this {
    requireFit(this.#deflater.size + bytes.length)
    this.#deflater.push(bytes, isLast)
    return this
  }

  describe(filename: string): ZipInputFile {
    const { size, crc, compression, flag } = this.#deflater
    return { filename, size, crc, compression, flag }
  }
}

/** The entries in the order of the map, by their names. */
export async function writeArchive(entries: ReadonlyMap<string, ZipEntry>, output: OutputWriter): Promise<void> {
  requireFit([...entries.values()].flatMap(entry => entry.pieces).reduce((sum, piece) => sum + piece.length, 0))
  const pieces: Uint8Array[] = []
  const archive = new Zip((error, piece) => {
    if (error) throw error
    pieces.push(piece)
  })
  for (const [name, entry] of entries) {
    const file = entry.describe(name)
    archive.add(file)
    entry.pieces.forEach((piece, i) => file.ondata?.(null, piece, i === entry.pieces.length - 1))
  }
  archive.end()
  for (const piece of pieces) await output.write(piece)
}

function requireFit(bytes: number): void {
  if (bytes > mostBytes)
    throw new Error('A zip file holds at most 4 GB: export one data type as CSV, or a shorter range')
}
