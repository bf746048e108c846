import type { Ref } from 'vue'
import { endCopy, type StreamReader } from './streams/stream-reader'

/** A file being written. */
export interface RecorderSink {
  write(bytes: Uint8Array<ArrayBuffer>): Promise<unknown>
  close(): Promise<unknown>
}

interface Recorder {
  start(source: StreamReader, sink: RecorderSink, mayWrite: () => boolean): void
  /** Completes when everything received so far is in the closed file; fails when that could not be done. */
  end(): Promise<void>
  /** Completes, without failing, when the recording that was on has closed its file. */
  settled(): Promise<void>
}

interface Recording {
  stop(): void
  finished: Promise<void>
}

/**
 * Copies a stream into a file, one recording at a time. Each recording has its own copy reader and sink: one that
 * still writes its last chunks can't disturb the next. `report` tells whether a recording is on.
 */
export function createRecorder(isRecording: Ref<boolean>, report: (recording: boolean) => Promise<void>): Recorder {
  let current: Recording | undefined

  /** A listener's failure must not make a recording look lost. */
  function tell(recording: boolean): Promise<void> {
    return report(recording).catch(failure => console.error('A RECORDER handler failed', failure))
  }

  function setCurrent(recording: Recording | undefined) {
    current = recording
    isRecording.value = recording !== undefined
  }

  return {
    start(source, sink, mayWrite) {
      if (current) throw new Error('Is already recording')
      const { stop, finished } = copyIntoFile(source, sink, mayWrite)
      const settle = async () => {
        if (current === recording) setCurrent(undefined)
        if (!current) await tell(false)
      }
      const recording: Recording = { stop, finished: finished.finally(settle) }
      recording.finished.catch(failure => console.error('Recording failed', failure))
      setCurrent(recording)
      void tell(true)
    },
    async end() {
      if (!current) throw new Error('Is not recording')
      const { stop, finished } = current
      setCurrent(undefined)
      stop()
      await finished
    },
    async settled() {
      await current?.finished.catch(() => undefined)
    },
  }
}

function copyIntoFile(source: StreamReader, sink: RecorderSink, mayWrite: () => boolean): Recording {
  const copy = source.getCopyReader()

  async function copyChunks() {
    const reader = copy.readStream.getReader()
    try {
      for (;;) {
        const { done, value } = await reader.read()
        if (done) return
        if (value.length > 0 && mayWrite()) await sink.write(value as Uint8Array<ArrayBuffer>)
      }
    } finally {
      reader.releaseLock()
      await endCopy(source, copy, 'reader cancel in record stream')
    }
  }

  async function run() {
    try {
      await copyChunks()
    } catch (failure) {
      // What reached the file may be lost unless it is closed.
      await sink.close().catch(() => undefined)
      throw failure
    }
    await sink.close()
  }

  return {
    // Closing the copy, other than cancelling it, leaves the chunks that still wait for the disk.
    stop() {
      try {
        source.deleteReader(copy.uuid)
      } catch {
        // the link has ended, and the copy with it
      }
    },
    finished: run(),
  }
}
