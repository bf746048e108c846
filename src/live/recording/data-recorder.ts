import { concatBytes } from '@/base/bytes'
import { toError } from '@/base/failures'
import { createQueue } from '@/base/timing'
import type { FamilyId } from '@/commands/types'
import type { RecorderSink } from '@/engine/link/recorder'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import { nameSplitFile, type RecordingFileHandle } from './recording-file'

export interface RecordingOptions {
  /** The size of one file: a number of records, or seconds. */
  limit?: { mode: 'samples' | 'duration'; value: number }
  onLimit?: 'stopRecording' | 'createNewFile'
  /** Begins every file after the first with the instrument's configuration text. */
  includeHeader?: boolean
}

/** The recording that a recorder writes the files of. */
interface RecorderOwner {
  type: FamilyId
  /** Has the device end the copying and close the recorder. */
  end(): void
  closed(): void
}

type Bytes = Uint8Array<ArrayBuffer>

/** Minutes of the fastest stream. A disk that is further behind hangs. */
const largestBacklog = 64 * 2 ** 20

/**
 * The file, or the series of files, that the device copies its data stream into. Writes, changes of file and the close
 * run strictly one after another, so that the files, joined, are the stream. The first failure is told to the
 * user and ends the recording: a file never goes on behind a hole.
 */
export class DataRecorder implements RecorderSink {
  readonly #owner: RecorderOwner
  readonly #firstFile: RecordingFileHandle
  readonly #options: RecordingOptions
  /** Undefined after a change of file that failed. */
  #file: { name: string; writable: RecorderSink } | undefined
  #splitCount = 0
  #sampleCount = 0
  #durationTimer: ReturnType<typeof setTimeout> | undefined
  readonly #takeTurn = createQueue()
  /** The chunks of the last write in the queue, until it begins. */
  #gathered: Bytes[] | undefined
  #backlogBytes = 0
  #hasHole = false
  #isAtLimit = false
  #isClosed = false
  #stringHeader: Bytes | undefined
  #failure: unknown

  /** `writable` is the first file, already open. */
  constructor(owner: RecorderOwner, writable: RecorderSink, handle: RecordingFileHandle, options: RecordingOptions) {
    this.#owner = owner
    this.#firstFile = handle
    this.#options = options
    this.#file = { name: handle.name, writable }
    this.#startDurationTimer()
  }

  /**
   * Doesn't wait for the disk. A page that draws charts gets one answer of the host per frame, fewer than chunks come:
   * they would pile up in the device, which drops what it has no room for.
   */
  async write(bytes: Bytes): Promise<void> {
    if (this.#backlogBytes > largestBacklog) this.#fail(new Error('the disk takes no more data'))
    if (this.#failure) throw this.#failure
    this.#backlogBytes += bytes.length
    if (!this.#gathered) {
      const chunks = (this.#gathered = [])
      void this.#queue(() => this.#writeChunks(chunks))
    }
    this.#gathered.push(bytes)
  }

  /** Fails when anything of the stream is missing in the files. */
  async close(): Promise<void> {
    this.#isClosed = true
    clearTimeout(this.#durationTimer)
    this.#owner.closed()
    await this.#queue(() => this.#closeFile())
    if (this.#failure) throw this.#failure
  }

  recordSamples(count: number): void {
    const { limit } = this.#options
    if (limit?.mode !== 'samples' || this.#isAtLimit) return
    this.#sampleCount += count
    if (this.#sampleCount >= limit.value) void this.#handleLimit()
  }

  /** Only the first is kept: later texts are comments and the like. */
  retainStringHeader(bytes: Uint8Array): void {
    if (this.#options.includeHeader) this.#stringHeader ??= bytes.slice()
  }

  async #handleLimit(): Promise<void> {
    if (this.#isAtLimit || this.#isClosed) return
    this.#isAtLimit = true
    clearTimeout(this.#durationTimer)
    const { getSibling } = this.#firstFile
    if (this.#options.onLimit !== 'createNewFile' || !getSibling) return this.#owner.end()
    this.#gathered = undefined
    await this.#queue(() => this.#switchFile(getSibling))
    this.#sampleCount = 0
    this.#isAtLimit = false
    this.#startDurationTimer()
  }

  async #writeChunks(chunks: Bytes[]): Promise<void> {
    if (this.#gathered === chunks) this.#gathered = undefined
    if (this.#hasHole) return
    const bytes = concatBytes(chunks)
    await this.#file?.writable.write(bytes)
    this.#backlogBytes -= bytes.length
  }

  async #switchFile(getSibling: (name: string) => RecordingFileHandle): Promise<void> {
    if (this.#hasHole) return
    await this.#closeFile()
    // The user was asked about the first name only, and is not there to be asked now: a number that is taken is passed.
    let next: RecordingFileHandle
    do next = getSibling(nameSplitFile(this.#firstFile.name, this.#owner.type, ++this.#splitCount))
    while (await next.exists?.())
    this.#file = { name: next.name, writable: await next.createWritable() }
    if (this.#stringHeader) await this.#file.writable.write(this.#stringHeader)
    logRecordingFileCreated(next.name)
  }

  async #closeFile(): Promise<void> {
    const file = this.#file
    this.#file = undefined
    if (!file) return
    await file.writable.close()
    logRecordingFileClosed(file.name)
  }

  #startDurationTimer(): void {
    const { limit } = this.#options
    if (limit?.mode !== 'duration' || this.#isClosed) return
    this.#durationTimer = setTimeout(() => void this.#handleLimit(), limit.value * 1000)
  }

  /** Completes when the operation is over, however it went. */
  #queue(operation: () => Promise<void>): Promise<void> {
    return this.#takeTurn(() =>
      operation().catch(failure => {
        this.#hasHole = true
        this.#fail(failure)
      }),
    )
  }

  #fail(failure: unknown): void {
    if (this.#failure) return
    this.#failure = failure
    reportFailure(failure, LogMap.RECORDING_DATA_FAILED, `The recording has ended: ${toError(failure).message}`)
    this.#owner.end()
  }
}

export function logRecordingFileCreated(name: string): void {
  reportSuccess(`Recording file created: ${name}`, LogMap.RECORDING_FILE_CREATED)
}

export function logRecordingFileClosed(name: string): void {
  reportSuccess(`Recording file closed: ${name}`, LogMap.RECORDING_FILE_CLOSED)
}
