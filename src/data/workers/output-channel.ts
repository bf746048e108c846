import { toError } from '@/base/failures'
import { createQueue } from '@/base/timing'
import type { DeflatedPiece } from '@/host/protocol'

// A worker has no bridge to the host: the page writes its file for it. Both ends of that channel stand here.

/** The worker's end. */
export interface OutputWriter {
  /** Once it has completed, the caller may change the bytes. A failure may show only at a later call. */
  write(bytes: Uint8Array): Promise<void>
  /** The same for bytes that the host compresses, in pieces that make one raw deflate stream without its end. */
  writeDeflated(bytes: Uint8Array): Promise<void>
  /** Completes when all is written, and tells of each compressed piece since the last call. */
  flush(): Promise<DeflatedPiece[]>
  close(): Promise<void>
}

/** The page's end: a file that the host writes. Its writes may overlap, and keep their order. */
interface OutputFile {
  write(bytes: Uint8Array): Promise<void>
  writeDeflated(bytes: Uint8Array): Promise<DeflatedPiece>
  close(): Promise<void>
  /** Drops what was written; a file that stood there stays as it was. */
  abort(): Promise<void>
}

export interface Output {
  createWritable(): Promise<OutputFile>
}

type Request = { type: 'open' | 'close' } | { type: 'write' | 'writeDeflated'; bytes: Uint8Array<ArrayBuffer> }

/** One for each request, in their order. */
interface Reply {
  error?: Error
  deflatedPiece?: DeflatedPiece
  /** Of a write, for a later one: fresh memory costs the worker more than making the text that fills it. */
  buffer?: ArrayBuffer
}

const pieceBytes = 512 * 1024
/** The next text is made while so many are on their way to the disk; then the worker waits. */
const mostPiecesUnderWay = 16

/** Opens the file. */
export async function connectOutput(port: MessagePort): Promise<OutputWriter> {
  const waiting: ((reply: Reply) => void)[] = []
  port.onmessage = ({ data }: MessageEvent<Reply>) => waiting.shift()?.(data)
  const send = (request: Request, transfer: Transferable[] = []) =>
    new Promise<Reply>(resolve => {
      waiting.push(resolve)
      port.postMessage(request, transfer)
    })

  const underWay: Promise<Reply>[] = []
  const deflatedPieces: DeflatedPiece[] = []

  async function finishOldest(): Promise<Reply> {
    const reply = await succeed(underWay.shift()!)
    if (reply.deflatedPiece) deflatedPieces.push(reply.deflatedPiece)
    return reply
  }
  async function flush(): Promise<DeflatedPiece[]> {
    while (underWay.length > 0) await finishOldest()
    return deflatedPieces.splice(0)
  }
  async function writePieces(type: 'write' | 'writeDeflated', bytes: Uint8Array): Promise<void> {
    for (let start = 0; start < bytes.length; start += pieceBytes) {
      const spare = underWay.length === mostPiecesUnderWay ? (await finishOldest()).buffer : undefined
      const buffer = spare ?? new ArrayBuffer(pieceBytes)
      const piece = new Uint8Array(buffer, 0, Math.min(pieceBytes, bytes.length - start))
      piece.set(bytes.subarray(start, start + piece.length))
      underWay.push(send({ type, bytes: piece }, [buffer]))
    }
  }

  await succeed(send({ type: 'open' }))
  return {
    write: bytes => writePieces('write', bytes),
    writeDeflated: bytes => writePieces('writeDeflated', bytes),
    flush,
    async close() {
      await flush()
      await succeed(send({ type: 'close' }))
    },
  }
}

async function succeed(coming: Promise<Reply>): Promise<Reply> {
  const reply = await coming
  if (reply.error) throw reply.error
  return reply
}

interface ServedOutput {
  /** When the job is over, however it ended: drops a file that was not closed. True when the file was saved. */
  end(): Promise<boolean>
}

/** Carries out what the worker asks for. */
export function serveOutput(port: MessagePort, output: Output): ServedOutput {
  let opening: Promise<OutputFile> | undefined
  let closing: Promise<void> | undefined
  const takeTurn = createQueue()

  async function carryOut(request: Request): Promise<Reply> {
    const file = await (opening ??= output.createWritable())
    if (request.type === 'write') await file.write(request.bytes)
    else if (request.type === 'writeDeflated') return { deflatedPiece: await file.writeDeflated(request.bytes) }
    else if (request.type === 'close') await (closing = file.close())
    return {}
  }

  port.onmessage = ({ data }: MessageEvent<Request>) => {
    // Begun at once, answered in turn: the host keeps the order of the writes, and works while the next ones travel.
    const buffer = 'bytes' in data ? data.bytes.buffer : undefined
    const reply = carryOut(data).catch((failure): Reply => ({ error: toError(failure) }))
    void takeTurn(async () => port.postMessage({ ...(await reply), buffer }, buffer ? [buffer] : []))
  }

  return {
    async end() {
      port.onmessage = null
      await takeTurn(() => undefined)
      port.close()
      const isSaved = await closing?.then(
        () => true,
        () => false,
      )
      if (!isSaved) await opening?.then(file => file.abort()).catch(() => undefined)
      return isSaved ?? false
    },
  }
}
