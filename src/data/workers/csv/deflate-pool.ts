import { waitForWorkerEnd } from '@/data/workers/worker-life'
import type { DeflatedPiece } from './deflated-piece'

/** Whoever compresses the pieces of an archive. */
export interface Deflater {
  /** The caller may change the text at once. */
  deflate(text: Uint8Array): Promise<DeflatedPiece>
  /** Completes when more text is welcome: who waits for it keeps the memory level. */
  waitForRoom(): Promise<void>
}

/** A worker first says that it is alive, and then answers each text in its turn. The text's buffer comes back for a later one. */
export type DeflateReply = 'alive' | { piece: DeflatedPiece; buffer: ArrayBuffer }

interface Member {
  worker: Worker
  /** One for each text that it has not answered yet. */
  waiting: { resolve(piece: DeflatedPiece): void; reject(failure: Error): void }[]
}

/** So many keep up with the one thread that makes the rows. */
const mostWorkers = 4
/** The next text is at hand when a worker has finished one. */
const textsPerWorker = 3

const startDeflateWorker = (name: string): Worker =>
  new Worker(new URL('./deflate-worker.ts', import.meta.url), { type: 'module', name })

/**
 * Compresses in further workers, beside the thread that calls it. They are started as they are needed, and end with the
 * worker that started them. When one of them fails or dies, all that is and will be asked of the pool fails.
 */
export function createDeflatePool(cores = navigator.hardwareConcurrency, startWorker = startDeflateWorker): Deflater {
  const size = Math.min(cores, mostWorkers)
  const members: Member[] = []
  const underWay = new Set<Promise<unknown>>()
  /** Fresh memory costs more than making the text that fills it. */
  const spareBuffers: ArrayBuffer[] = []
  let failure: Error | undefined

  function chooseMember(): Member {
    const [leastBusy] = members.toSorted((a, b) => a.waiting.length - b.waiting.length)
    return members.length === size || leastBusy?.waiting.length === 0 ? leastBusy : addMember()
  }

  function addMember(): Member {
    const name = `deflate-${crypto.randomUUID()}`
    const member: Member = { worker: startWorker(name), waiting: [] }
    member.worker.onmessage = ({ data: reply }: MessageEvent<DeflateReply>) => {
      if (reply === 'alive') return void waitForWorkerEnd(name).then(() => fail('The compression ended unexpectedly'))
      spareBuffers.push(reply.buffer)
      member.waiting.shift()?.resolve(reply.piece)
    }
    member.worker.onerror = event => {
      event.preventDefault()
      fail(event.message || 'The compression could not be started')
    }
    members.push(member)
    return member
  }

  function fail(message: string): void {
    failure ??= new Error(message)
    for (const { reject } of members.flatMap(member => member.waiting.splice(0))) reject(failure)
  }

  function copyOf(text: Uint8Array): Uint8Array<ArrayBuffer> {
    const spare = spareBuffers.pop()
    // With room to spare, for the pieces differ by a row.
    const buffer = spare && spare.byteLength >= text.length ? spare : new ArrayBuffer(2 * text.length)
    const copy = new Uint8Array(buffer, 0, text.length)
    copy.set(text)
    return copy
  }

  return {
    deflate(text) {
      const piece = new Promise<DeflatedPiece>((resolve, reject) => {
        if (failure) throw failure
        const { worker, waiting } = chooseMember()
        const copy = copyOf(text)
        worker.postMessage(copy, [copy.buffer])
        waiting.push({ resolve, reject })
      })
      const forget = () => underWay.delete(settled)
      const settled: Promise<unknown> = piece.then(forget, forget)
      underWay.add(settled)
      return piece
    },
    async waitForRoom() {
      while (underWay.size >= size * textsPerWorker) await Promise.race(underWay)
      if (failure) throw failure
    },
  }
}
