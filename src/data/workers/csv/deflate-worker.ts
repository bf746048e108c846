/*
 * Compresses each posted text and sends back the piece with the text's buffer, moved rather than
 * copied. Answers wait until 'alive' is posted, which follows the lock that the pool then watches.
 */
import { holdOwnLock } from '@/data/workers/worker-life'
import type { DeflateReply } from './deflate-pool'
import { deflatePiece } from './deflated-piece'

const reply = (message: DeflateReply, transfer: Transferable[] = []) => self.postMessage(message, { transfer })

const introduced = holdOwnLock().then(() => reply('alive'))

// What is thrown here reaches the pool as this worker's error.
self.onmessage = ({ data: text }: MessageEvent<Uint8Array<ArrayBuffer>>) => {
  const piece = deflatePiece(text)
  void introduced.then(() =>
    reply({ piece, buffer: text.buffer }, [text.buffer, ...piece.parts.map(part => part.buffer)]),
  )
}
