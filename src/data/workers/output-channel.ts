import { toError } from '@/base/failures'

// A worker has no bridge to the host: the page writes its file for it. Both ends of that channel stand here.

export interface OutputWriter {
  /** Once it has completed, the caller may change the bytes. A failure may show only at a later write, or at `close`. */
  write(bytes: Uint8Array): Promise<void>
  close(): Promise<void>
  /** Drops what was written; a file that stood there stays as it was. */
  abort(): Promise<void>
}

export interface Output {
  createWritable(): Promise<OutputWriter>
}

type Request = { type: 'open' | 'close' | 'abort' } | { type: 'write'; bytes: Uint8Array<ArrayBuffer> }

/** One for each request, in their order. */
interface Reply {
  error?: Error
  /** Of a write, for a later one: fresh memory costs the worker more than making the text that fills it. */
  buffer?: ArrayBuffer
}

const pieceBytes = 512 * 1024
/** The next text is made while so many are on their way to the disk; then the worker waits. */
const mostPiecesUnderWay = 16

/** The worker's end. */
export function connectOutput(port: MessagePort): Output {
  const waiting: ((reply: Reply) => void)[] = []
  port.onmessage = ({ data }: MessageEvent<Reply>) => waiting.shift()?.(data)
  const send = (request: Request, transfer: Transferable[] = []) =>
    new Promise<Reply>(resolve => {
      waiting.push(resolve)
      port.postMessage(request, transfer)
    })

  const underWay: Promise<Reply>[] = []
  const writer: OutputWriter = {
    async write(bytes) {
      for (let start = 0; start < bytes.length; start += pieceBytes) {
        const oldest = underWay.length === mostPiecesUnderWay ? underWay.shift() : undefined
        const buffer = (oldest && (await succeed(oldest)).buffer) ?? new ArrayBuffer(pieceBytes)
        const piece = new Uint8Array(buffer, 0, Math.min(pieceBytes, bytes.length - start))
        piece.set(bytes.subarray(start, start + piece.length))
        underWay.push(send({ type: 'write', bytes: piece }, [buffer]))
      }
    },
    async close() {
      await Promise.all(underWay.map(succeed))
      await succeed(send({ type: 'close' }))
    },
    abort: async () => void (await succeed(send({ type: 'abort' }))),
  }
  return { createWritable: () => succeed(send({ type: 'open' })).then(() => writer) }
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

/** The page's end. */
export function serveOutput(port: MessagePort, output: Output): ServedOutput {
  let opening: Promise<OutputWriter> | undefined
  let closing: Promise<void> | undefined
  let lastReply = Promise.resolve()

  async function carryOut(request: Request): Promise<void> {
    const writer = await (opening ??= output.createWritable())
    if (request.type === 'write') await writer.write(request.bytes)
    else if (request.type === 'close') await (closing = writer.close())
    else if (request.type === 'abort') await writer.abort()
  }

  port.onmessage = ({ data }: MessageEvent<Request>) => {
    // Begun at once, answered in turn: the host keeps the order of the writes, and works while the next ones travel.
    const buffer = data.type === 'write' ? data.bytes.buffer : undefined
    const reply = carryOut(data).then(
      (): Reply => ({}),
      (failure): Reply => ({ error: toError(failure) }),
    )
    lastReply = lastReply.then(async () => port.postMessage({ ...(await reply), buffer }, buffer ? [buffer] : []))
  }

  return {
    async end() {
      port.onmessage = null
      await lastReply
      port.close()
      const isSaved = await closing?.then(
        () => true,
        () => false,
      )
      if (!isSaved) await opening?.then(writer => writer.abort()).catch(() => undefined)
      return isSaved ?? false
    },
  }
}
