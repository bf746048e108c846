import { concatBytes } from '@/base/bytes'
import { wordChecksum } from '@/base/checksums'
import type { Device } from '@/engine/link/device'
import { underLock } from '@/engine/link/streams/locked-writer'
import { createTimedReader, skipUntilQuiet, type TimedReader } from '@/engine/link/streams/timed-reader'

/** The codes that the network board knows. */
export enum SecCommand {
  ModeMeasure = 'ST',
  SetCfg = 'CC',
  GetCfg = 'GC',
  GetAllCfg = 'GE',
  GetPtpStatus = 'GP',
  SetNetworkCfg = 'SN',
  GetNetworkCfg = 'GN',
  GetBoardInfo = 'GB',
  ModeCommand = 'MC',
  Upgrade = 'UG',
  GetId = 'ID',
  GetFile = 'GF',
  Reset = 'PR',
  SetPicture = 'sp',
  GetPicture = 'gp',
  LoadDisk = 'ld',
}

/** Stands in a reply where the request had its code. */
enum SecStatus {
  Success = 0x0606,
  Error = 0x1515,
}

const headerLength = 10
const syncByte = 0xa5

const replyLimitMs = 5000
const silenceMs = 100
/** A board that never falls silent must not keep a request waiting for ever. */
const drainLimitMs = 5000

export interface SecCommandOptions {
  /** False: no reply is awaited. */
  ack?: boolean
  /** Limit in ms for each read of the reply; the whole reply may take twice as long. */
  timeout?: number
  /** Waits first until the board is silent, so that nothing of an earlier exchange is taken for the reply. */
  clearBuf?: boolean
  existingLockId?: number
}

/**
 * Sends one request on the network board's own channel. Gives the reply's payload, or nothing when the board states
 * neither success nor error.
 */
export async function sendSecCommand(
  device: Device,
  command: SecCommand,
  payload: Uint8Array = new Uint8Array(0),
  { ack = true, timeout = replyLimitMs, clearBuf = true, existingLockId }: SecCommandOptions = {},
): Promise<Uint8Array | undefined> {
  if (clearBuf) await drainSecStream(device)
  const writer = device.getSecWriter()
  return underLock(writer, existingLockId, async lockId => {
    // The reply's reader comes first: the board may answer before the write is reported as done.
    const reply = ack ? readSecReply(device, timeout) : undefined
    const frame = concatBytes([buildSecHeader(command, payload), payload])
    const [answer] = await Promise.all([reply, writer.write(frame, lockId)])
    return answer
  })
}

function drainSecStream(device: Device): Promise<void> {
  return skipUntilQuiet(device.getSecReadStream(), silenceMs, drainLimitMs)
}

function buildSecHeader(command: SecCommand, payload: Uint8Array): Uint8Array {
  const header = new DataView(new ArrayBuffer(headerLength))
  const bytes = new Uint8Array(header.buffer)
  // The code is a little-endian word with its first character as the high byte.
  bytes.set([syncByte, headerLength, command.charCodeAt(1), command.charCodeAt(0)])
  header.setUint16(4, payload.length, true)
  header.setUint16(6, wordChecksum(payload), true)
  header.setUint16(8, wordChecksum(bytes.subarray(0, 8)), true)
  return bytes
}

async function readSecReply(device: Device, timeout: number): Promise<Uint8Array | undefined> {
  const reader = createTimedReader(device.getSecReadStream().readStream.getReader())
  const frame = await readSecFrame(reader, timeout).finally(reader.close)
  const payload = frame.slice(headerLength)
  const status: SecStatus = frame[2] + frame[3] * 256
  if (status === SecStatus.Error) throw new Error(`SEC Error: ${new TextDecoder().decode(payload)}`)
  return status === SecStatus.Success ? payload : undefined
}

async function readSecFrame(reader: TimedReader, timeout: number): Promise<Uint8Array> {
  let received: Uint8Array = new Uint8Array(0)
  const end = Date.now() + 2 * timeout
  while (!isCompleteSecFrame(received)) {
    // Stray bytes that keep coming would start the limit of the read anew for ever.
    if (Date.now() > end) throw new Error('Invalid SEC response')
    const chunk = await reader.read(timeout).catch(failure => {
      throw new Error('Invalid SEC response', { cause: failure })
    })
    if (!chunk) throw new Error('Invalid SEC response')
    received = concatBytes([received, chunk])
  }
  return received
}

/**
 * The length has to be compared besides the checksums: trailing zeros don't change a checksum, so that a record whose
 * end is still on its way could pass for a whole one.
 */
function isCompleteSecFrame(bytes: Uint8Array): boolean {
  if (bytes.length < headerLength) return false
  const header = new DataView(bytes.buffer, bytes.byteOffset, headerLength)
  if (header.getUint16(8, true) !== wordChecksum(bytes.subarray(0, 8))) return false
  const length = header.getUint16(4, true)
  if (bytes.length < headerLength + length) return false
  return length === 0 || header.getUint16(6, true) === wordChecksum(bytes.subarray(headerLength))
}
