/** Random access to a file without loading it. */
interface BlobReader {
  readonly size: number
  /** Fewer bytes at the end of the file, none behind it; an offset before the start counts as 0. */
  read(offset: number, length: number): Promise<Uint8Array<ArrayBuffer>>
}

export function createBlobReader(blob: Blob): BlobReader {
  const { size } = blob
  return {
    size,
    async read(offset, length) {
      if (length <= 0 || offset >= size) return new Uint8Array(0)
      const start = Math.max(0, offset)
      return new Uint8Array(await blob.slice(start, Math.min(size, start + length)).arrayBuffer())
    },
  }
}
