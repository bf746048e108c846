import type { Ref } from 'vue'
import type { CopyReader } from '../connection'
import { publishCounters } from './counters'
import { createFanOut, type ByteQueuingStrategy } from './fan-out'

/** Pumps one readable stream and gives every copy reader all of its bytes. */
export interface StreamReader {
  start(): true
  /** The pump ends after its pending read; what that brings is still handed out. */
  pause(): true
  getCopyReader(strategy?: ByteQueuingStrategy): CopyReader
  deleteReader(uuid: string): void
  /** Ends every copy reader's stream; `cancelSource` also ends the source. */
  dispose(cancelSource?: boolean): true
  readonly bytesRead: Ref<number>
  /** Bytes that came while nobody listened. */
  readonly bytesDiscarded: Ref<number>
  readonly numListeners: Ref<number>
}

/** Line errors that a serial port survives, by a word of their message. */
const toleratedErrors = [
  { word: 'break', note: 'Ignoring the "Break detected" issue of the firmware:' },
  { word: 'buffer overrun', note: 'Ignoring "Buffer overrun":' },
]

/** So many tolerated errors, each within a second of the one before and no byte between, are no passing line error. */
const errorsInARowLimit = 100
const quietMs = 1000

export function createStreamReader(getSource: () => ReadableStream<Uint8Array>): StreamReader {
  const copies = createFanOut('read stream')
  let sourceReader: ReadableStreamDefaultReader<Uint8Array> | undefined
  let running = false
  let pumping = false
  let totalRead = 0
  let totalDiscarded = 0
  const counters = publishCounters(() => ({
    bytesRead: totalRead,
    bytesDiscarded: totalDiscarded,
    numListeners: copies.size,
  }))

  async function pump() {
    pumping = true
    let errorsInARow = 0
    let lastErrorAt = 0
    try {
      let source = getSource()
      sourceReader = source.getReader()
      while (running) {
        try {
          const { done, value } = await sourceReader.read()
          if (done) return
          errorsInARow = 0
          totalRead += value.length
          if (copies.size === 0) totalDiscarded += value.length
          copies.push(value)
        } catch (failure) {
          const message = describe(failure)
          const tolerated = toleratedErrors.find(({ word }) => message.toLowerCase().includes(word))
          if (!tolerated) throw failure
          console.error(tolerated.note, message)
          sourceReader.releaseLock()
          const failed = source
          source = getSource()
          // An errored stream fails every read at once: reading it again would never let go of the thread.
          if (source === failed) throw failure
          errorsInARow = Date.now() - lastErrorAt < quietMs ? errorsInARow + 1 : 1
          lastErrorAt = Date.now()
          if (errorsInARow > errorsInARowLimit) throw failure
          sourceReader = source.getReader()
        }
      }
    } catch (failure) {
      console.error('Got an error in _readDataStream', failure)
    } finally {
      sourceReader?.releaseLock()
      sourceReader = undefined
      pumping = false
    }
  }

  return {
    start() {
      if (running) throw new Error('Has already been started')
      running = true
      // After a pause the earlier pump may still wait for its chunk; it then simply goes on.
      if (!pumping) void pump()
      return true
    },
    pause() {
      running = false
      return true
    },
    getCopyReader: copies.open,
    deleteReader: copies.close,
    dispose(cancelSource = false) {
      running = false
      counters.stop()
      copies.closeAll()
      if (cancelSource) {
        sourceReader?.cancel().catch(failure => console.error('Could not cancel the source stream', failure))
      }
      return true
    },
    ...counters.values,
  }
}

/**
 * Ends one copy for good. A pipe with a blocked write keeps its source locked even after an abort, so that
 * cancelling fails; the copy is then closed from the reader's side.
 */
export async function endCopy(reader: StreamReader, copy: CopyReader, reason?: string): Promise<void> {
  try {
    await copy.readStream.cancel(reason)
  } catch {
    try {
      reader.deleteReader(copy.uuid)
    } catch {
      // gone with the link
    }
  }
}

function describe(failure: unknown): string {
  return failure instanceof Error ? failure.message : (JSON.stringify(failure) ?? String(failure))
}
