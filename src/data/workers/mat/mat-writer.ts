/*
 * Writes the file header, then for each struct its head and its fields in order. All heads are
 * built before the first write, which is why a struct that is too large leaves the stream
 * untouched. Fields made in pieces are converted only as the loop reaches them.
 */
import { buildStructHeader, encodeUtf8Into } from './mat-elements'
import type { MatStruct } from './mat-types'

interface MatWriter {
  /** Neither opens nor closes the stream. What can't be written is refused before the first byte. */
  writeMatFile(stream: { write(bytes: Uint8Array): Promise<void> }, structs: MatStruct[]): Promise<true>
}

export function createMatWriter(): MatWriter {
  return {
    async writeMatFile(stream, structs) {
      const parts = structs.flatMap(struct => [
        [headOf(struct)],
        ...struct.data.map(field => ('rawData' in field ? [field.rawData] : field.pieces)),
      ])
      await stream.write(createMatHeader())
      // Each write is awaited before the next piece is asked for, because that may overwrite the
      // current one.
      for (const pieces of parts) for (const piece of pieces) await stream.write(piece)
      return true
    },
  }
}

/**
 * Of the 128 bytes, 116 are text, 8 stay zero, and version and byte order mark take 2 each.
 */
const headerTextBytes = 116

export function createMatHeader(
  text = `MATLAB 5.0 MAT-file, written by Quorvane matWriter, ${new Date().toISOString()}`,
  version = 1,
): Uint8Array {
  if (text.length > headerTextBytes) {
    throw new Error(`Header string length can be max ${headerTextBytes} characters, is now ${text.length}`)
  }
  const header = new Uint8Array(128)
  encodeUtf8Into(text, header, 0, headerTextBytes)
  // Written high byte first, as 00 01, which a little-endian reader takes for 0x0100.
  new DataView(header.buffer).setUint16(124, version)
  encodeUtf8Into('IM', header, 126, 2)
  return header
}

/**
 * The sum relies on `byteCount` being exactly what the pieces will yield, as they have not run
 * yet.
 */
function headOf({ name, numElements, dimension, matClass, className, data }: MatStruct): Uint8Array {
  const fieldBytes = data.reduce((sum, field) => sum + ('rawData' in field ? field.rawData.length : field.byteCount), 0)
  const fieldNames = data.map(field => field.name)
  return buildStructHeader(name, numElements, fieldBytes, dimension, fieldNames, matClass, className).matrixHeader
}
