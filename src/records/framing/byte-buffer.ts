const smallestRoom = 1 << 16
// A room that a large record left behind is given back, but not for a few bytes more or less.
const generousRoom = 1 << 20

/**
 * Bytes that wait for the rest of their record. Room grows by doubling and used bytes are only passed over, so that a
 * record of many chunks is copied a fixed number of times, not once for each chunk.
 */
export class ByteBuffer {
  #room = new Uint8Array(0)
  #start = 0
  #end = 0
  #bytes = this.#room

  /** The waiting bytes; valid until the next change. */
  get bytes(): Uint8Array {
    return this.#bytes
  }

  append(chunk: Uint8Array): void {
    const length = this.#end - this.#start
    if (this.#end + chunk.length > this.#room.length) this.#makeRoom(length, length + chunk.length)
    this.#room.set(chunk, this.#end)
    this.#end += chunk.length
    this.#bytes = this.#room.subarray(this.#start, this.#end)
  }

  /** Drops bytes from the front. */
  drop(count: number): void {
    this.#start += count
    this.#bytes = this.#room.subarray(this.#start, this.#end)
  }

  #makeRoom(length: number, needed: number): void {
    const { length: size } = this.#room
    // Moving costs no more than one copy of each byte, as long as more was used up than is moved.
    const canMove = needed <= size && length <= this.#start && size <= Math.max(8 * needed, generousRoom)
    const room = canMove ? this.#room : new Uint8Array(Math.max(2 * needed, smallestRoom))
    room.set(this.#bytes)
    this.#room = room
    this.#start = 0
    this.#end = length
  }
}
