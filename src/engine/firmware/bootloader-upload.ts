import { concatBytes, toHexList } from '@/base/bytes'
import { crc32 } from '@/base/checksums'
import { sleep } from '@/base/timing'
import type { CopyReader } from '@/engine/link/connection'
import { createTimedReader, type TimedReader } from '@/engine/link/streams/timed-reader'
import type { FirmwareUpdate } from './firmware-update'
import type { HexBlock } from './intel-hex'

const acknowledge = 0x06
const headerLength = 10
const chunkLength = 1010
const pieceLength = 256
const triesPerPacket = 10

// The bootloader has no flow control: this pace is what it keeps up with.
const pieceIntervalMs = 8
const packetIntervalMs = 36
const answerLimitMs = 10_000
const silenceMs = 500
const silencesAfterRejection = 3
/** A bootloader that never falls silent must not keep the upload, and the lock, for ever. */
const discardLimitMs = 10_000
const pauseBeforeRetryMs = 2000
const progressIntervalMs = 100

interface BootloaderLink {
  /** A copy of the command stream that is opened for this upload. */
  replies: CopyReader
  write(bytes: Uint8Array): Promise<void>
}

/** Sends an image packet by packet, each acknowledged before the next. Ends early, without a failure, on `abort`. */
export async function uploadHexImage(
  { replies, write }: BootloaderLink,
  blocks: readonly HexBlock[],
  { progress, abort }: Pick<FirmwareUpdate, 'progress' | 'abort'>,
): Promise<void> {
  const reader = createTimedReader(replies.readStream.getReader())
  const carry: number[] = []
  const imageSize = blocks.reduce((size, { data }) => size + data.length, 0)
  let sent = 0
  try {
    for (const { address, data } of blocks.map(alignToWords)) {
      for (let start = 0; start < data.length; start += chunkLength) {
        const chunk = data.subarray(start, start + chunkLength)
        const packet = buildUbPacket(address + start, chunk)
        for (let attempt = 1; ; attempt++) {
          // Only between packets: the bootloader would take whatever follows half a packet for more of it.
          if (abort.value) return
          await writePacket(packet, write, written => {
            progress.value = (sent + written) / imageSize
          })
          const answer = await readAckPair(reader, carry)
          if (answer.every(byte => byte === acknowledge)) break
          console.warn(`Packet rejected with 0x${toHexList(answer)}, attempt ${attempt}`)
          if (attempt === triesPerPacket) throw new Error(`Did not get ACK, got 0x${toHexList(answer)}`)
          carry.length = 0
          await discardUntilSilent(reader, abort)
          await sleep(pauseBeforeRetryMs)
        }
        sent += chunk.length
        await sleep(packetIntervalMs)
      }
    }
  } finally {
    await reader.close()
  }
}

/** Exactly two bytes. What a chunk holds beyond them stays in `carry` for the next answer. */
export async function readAckPair(reader: TimedReader, carry: number[]): Promise<Uint8Array> {
  while (carry.length < 2) {
    const chunk = await reader.read(answerLimitMs)
    if (!chunk) throw new Error('Firmware response ended before both ACK bytes arrived')
    carry.push(...chunk)
  }
  return Uint8Array.from(carry.splice(0, 2))
}

/** The bootloader writes whole 16-bit words: erased bytes fill up the first and the last one. */
function alignToWords({ address, data }: HexBlock): HexBlock {
  const before = address % 2
  const after = (before + data.length) % 2
  if (before + after === 0) return { address, data }
  const fill = (count: number) => new Uint8Array(count).fill(0xff)
  return { address: address - before, data: concatBytes([fill(before), data, fill(after)]) }
}

/** "UB", address (4 bytes), number of words (4), data, CRC-32 of all that; little-endian. */
function buildUbPacket(address: number, data: Uint8Array): Uint8Array {
  const packet = new Uint8Array(headerLength + data.length + 4)
  const view = new DataView(packet.buffer)
  packet.set([0x55, 0x42])
  view.setUint32(2, address, true)
  view.setUint32(6, data.length / 2, true)
  packet.set(data, headerLength)
  view.setUint32(headerLength + data.length, crc32(packet.subarray(0, -4)), true)
  return packet
}

async function writePacket(
  packet: Uint8Array,
  write: BootloaderLink['write'],
  report: (written: number) => void,
): Promise<void> {
  let written = 0
  let reportedAt = -Infinity
  await sleep(pieceIntervalMs)
  while (written < packet.length) {
    const end = written === 0 ? headerLength : Math.min(written + pieceLength, packet.length)
    await write(packet.subarray(written, end))
    written = end
    if (written === packet.length || Date.now() - reportedAt > progressIntervalMs) {
      report(written)
      reportedAt = Date.now()
    }
    await sleep(pieceIntervalMs)
  }
}

async function discardUntilSilent(reader: TimedReader, abort: FirmwareUpdate['abort']): Promise<void> {
  const end = Date.now() + discardLimitMs
  for (let silences = 0; silences < silencesAfterRejection && Date.now() < end && !abort.value;) {
    try {
      if (!(await reader.read(silenceMs))) return
      silences = 0
    } catch {
      silences++
    }
  }
}
