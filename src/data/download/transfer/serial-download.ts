import { concatBytes } from '@/base/bytes'
import { fileName } from '@/commands/common-parameters'
import { skipUntilQuiet } from '@/engine/link/streams/timed-reader'
import type { CommandRequest } from '@/engine/protocol/types'
import { isRefusal } from '@/engine/replies/reply-lines'
import type { Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import type { RecorderFile } from '../recorder-files'
import { openDownloadWriter, type DownloadTarget } from './download-target'
import { failIfCanceled, runUnlessCanceled, type Transfer } from './transfer'

const attempts = 5
const replyTimeoutMs = 10_000
/** Five times a serial chunk's time on the line, on top of that. Stray bytes would break the silence for ever. */
const chunkLimitMs = replyTimeoutMs + 5000
/** After so long without a byte a spoiled reply is over. */
const quietMs = 300
const networkChunkSize = 1_048_576

/**
 * Instruments that may still owe the reply to a failed attempt. Replies name neither file nor address, so that one
 * would pass for whatever chunk is asked for next, checksum and all.
 */
const outOfStep = new WeakSet<OrvexInstrument>()

/**
 * Copies a file, or a part of it, over the command link; each chunk is on disk before the next is asked for. What came
 * before a failure or a cancel is kept, for it may have taken hours, but under the name of a part: it must neither
 * pass for the whole nor replace an earlier download.
 */
export async function downloadFileRange(
  file: RecorderFile,
  start: number,
  length: number,
  transfer: Transfer,
  target?: DownloadTarget,
): Promise<void> {
  transfer.progress.value = 0
  if (start + length > (file.size ?? 0)) throw new Error('Length is larger than file size')
  const instrument = requireDownloads(useInstrumentStore().instrument)
  const writer = await openDownloadWriter(file, start, length, target)
  try {
    for await (const chunk of readChunks(instrument, file, start, start + length, transfer)) await writer.write(chunk)
  } catch (failure) {
    console.error('Could not download file', failure)
    await (transfer.progress.value > 0 ? writer.keepPart() : writer.abort()).catch(() => undefined)
    throw failure
  }
  await writer.close()
}

/** A whole file in memory. The progress goes on from where it stands. */
export async function readFileChunks(
  instrument: Instrument,
  file: RecorderFile,
  transfer: Transfer,
): Promise<Uint8Array[]> {
  if (file.size === undefined) throw new Error('File length cannot be undefined')
  const chunks: Uint8Array[] = []
  try {
    for await (const chunk of readChunks(requireDownloads(instrument), file, 0, file.size, transfer)) chunks.push(chunk)
  } catch (failure) {
    console.error('Could not read file', failure)
    throw failure
  }
  return chunks
}

export async function executeDownloadCommand(instrument: OrvexInstrument, request: CommandRequest) {
  return concatBytes((await instrument.executeCommand(request, { timeout: replyTimeoutMs })) as Uint8Array[])
}

export function requireDownloads(instrument: Instrument | undefined): OrvexInstrument {
  if (!instrument) throw new Error('Instrument is undefined')
  if (instrument.isVirtual) throw new Error('File download virtual not supported.')
  if (instrument.family === 'TESSEL') throw new Error('Instrument is tessel')
  return instrument
}

/** Instruments give their files longer names than DOWNLOAD takes. An empty file is never asked for. */
export const isNameTooLong = ({ fullFilename, size }: RecorderFile): boolean =>
  size !== 0 && fullFilename.length > fileName.length!

/** Exactly the bytes from `start` to before `end`, or a failure. */
async function* readChunks(
  instrument: OrvexInstrument,
  { fullFilename }: RecorderFile,
  start: number,
  end: number,
  transfer: Transfer,
): AsyncGenerator<Uint8Array> {
  for (let address = start; address < end;) {
    const wanted = Math.min(getChunkSize(), end - address)
    // Instruments are asked for whole words; they may answer with less.
    const request = buildRequest(instrument, fullFilename, address, wanted + (wanted % 2))
    const chunk = (await readChunk(instrument, request, transfer)).subarray(0, end - address)
    yield chunk
    address += chunk.length
    transfer.progress.value += chunk.length
  }
  // For the sake of the next command; the file is whole either way.
  await passLateReplies(instrument, transfer).catch(() => undefined)
}

/** On a serial line about a second's worth. */
function getChunkSize(): number {
  const { onNetworkConnection, baudRate } = useConnectionStore()
  return onNetworkConnection ? networkChunkSize : Math.round((baudRate / 11_520) * 1024)
}

function buildRequest({ protocol }: OrvexInstrument, filename: string, startAddress: number, readLength: number) {
  const chunk = { filename, startAddress, readLength, useCyclicRedundancyCheck: false, useChecksum: true }
  const wholeTimeout = useConnectionStore().onNetworkConnection ? undefined : chunkLimitMs
  protocol.setNmea(false)
  try {
    return { ...protocol.download(chunk), wholeTimeout }
  } finally {
    protocol.setNmea(true)
  }
}

async function readChunk(instrument: OrvexInstrument, request: CommandRequest, transfer: Transfer) {
  failIfCanceled(transfer)
  await passLateReplies(instrument, transfer)
  let cause: unknown
  for (let attempt = 1; attempt <= attempts; attempt++) {
    try {
      const chunk = await ask(instrument, transfer, () => executeDownloadCommand(instrument, request))
      if (chunk.length === 0) throw new Error('The instrument sent no data')
      return chunk
    } catch (failure) {
      console.error(`Attempt ${attempt} to read data failed:`, failure)
      outOfStep.add(instrument)
      cause = failure
    }
    failIfCanceled(transfer)
  }
  throw unreadable(cause)
}

/** Replies come in order: once a harmless query has got its own, which no chunk resembles, none is owed any more. */
async function passLateReplies(instrument: OrvexInstrument, transfer: Transfer): Promise<void> {
  for (let query = 1; outOfStep.has(instrument); query++) {
    failIfCanceled(transfer)
    try {
      await ask(instrument, transfer, () => instrument.getError())
      outOfStep.delete(instrument)
    } catch (failure) {
      if (isRefusal(failure)) outOfStep.delete(instrument)
      // Each late reply spoils one query.
      else if (query > attempts) throw unreadable(failure)
    }
  }
}

/** Fails only when the line is quiet again, or the next request would get the rest of this one's reply. */
async function ask<T>(instrument: OrvexInstrument, transfer: Transfer, command: () => Promise<T>): Promise<T> {
  const end = Date.now() + chunkLimitMs
  try {
    return await runUnlessCanceled(transfer, command)
  } catch (failure) {
    const { device } = instrument
    // It is slow or disturbed, and not asleep: a break would get into the reply that may still come.
    instrument.timeLastCommand = Date.now()
    if (!isRefusal(failure) && device.isConnected) {
      await runUnlessCanceled(transfer, () => skipUntilQuiet(device.getMainReadStream(), quietMs, end - Date.now()))
    }
    throw failure
  }
}

const unreadable = (cause: unknown) => new Error(`Failed to read data. Retried ${attempts} times.`, { cause })
