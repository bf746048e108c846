import { ConversionState, type OutputFormat } from '@/data/workers/conversion-config'
import type { PageMessage, StartData, WorkerMessage } from '@/data/workers/converter'
import { serveOutput, type Output } from '@/data/workers/output-channel'
import { waitForWorkerEnd } from '@/data/workers/worker-life'

// Spelled out, so that the bundler finds the three programs.
export const startCsvWorker = (name?: string): Worker =>
  new Worker(new URL('../../workers/csv/csv-worker.ts', import.meta.url), { type: 'module', name })
export const startCsvZipWorker = (name?: string): Worker =>
  new Worker(new URL('../../workers/csv/csv-zip-worker.ts', import.meta.url), { type: 'module', name })
export const startMatlabWorker = (name?: string): Worker =>
  new Worker(new URL('../../workers/mat/mat-worker.ts', import.meta.url), { type: 'module', name })

const workerStarters = { CSV: startCsvWorker, Zip: startCsvZipWorker, Matlab: startMatlabWorker }

interface JobListener {
  onProgress(fraction: number): void
  onSaving(): void
}

/** What a saved file lacks. */
export interface Shortfall {
  /** Records with values for which their table had no place. */
  trimmedCount: number
  isEmpty: boolean
}

type JobResult =
  | { state: ConversionState.done; shortfall: Shortfall }
  | { state: ConversionState.canceled }
  | { state: ConversionState.failed; error: unknown }

export interface ConversionJob {
  /** Comes whatever becomes of the worker, and only when the file is in its place or dropped. */
  result: Promise<JobResult>
  cancel(): void
}

/** A worker hears nothing while it assembles a MAT-file. */
const cancelPatienceMs = 1000
/** The last message of a worker may come after the news of its end. */
const lastWordsMs = 1000

/** One conversion in a worker of its own. */
export function startConversionJob(
  kind: OutputFormat,
  data: Omit<StartData, 'output'>,
  target: Output,
  listener: JobListener,
): ConversionJob {
  if (!(kind in workerStarters)) throw new Error(`${kind} format not supported`)
  const name = `conversion-${crypto.randomUUID()}`
  const worker = workerStarters[kind](name)
  const { port1, port2 } = new MessageChannel()
  let end: (result: JobResult) => void
  const ending = new Promise<JobResult>(resolve => (end = resolve))
  const fail = (error: unknown) => end({ state: ConversionState.failed, error })
  const shortfall: Shortfall = { trimmedCount: 0, isEmpty: false }

  const output = serveOutput(port1, {
    createWritable() {
      void waitForWorkerEnd(name).then(() =>
        setTimeout(() => fail(new Error('The conversion ended unexpectedly')), lastWordsMs),
      )
      return target.createWritable()
    },
  })

  function followState(state: ConversionState): void {
    if (state === ConversionState.saving) listener.onSaving()
    else if (state === ConversionState.done) end({ state, shortfall })
    else if (state === ConversionState.canceled) end({ state })
    else fail(new Error('Invalid state'))
  }

  worker.onmessage = ({ data: message }: MessageEvent<WorkerMessage>) => {
    if (message.type === 'progress') listener.onProgress(message.data)
    else if (message.type === 'state') followState(message.data)
    else if (message.type === 'trimmed') shortfall.trimmedCount = message.data
    else if (message.type === 'empty') shortfall.isEmpty = true
    else fail(message.type === 'error' ? message.data : new Error('Unknown message type from worker'))
  }
  worker.onerror = event => {
    event.preventDefault()
    fail(new Error(event.message || 'The conversion could not be started'))
  }
  worker.postMessage({ type: 'start', data: { ...data, output: port2 } } satisfies PageMessage, [port2])

  return {
    result: ending.then(async (result): Promise<JobResult> => {
      worker.onmessage = null
      worker.terminate()
      // A cancel can come too late: the file is what counts.
      return (await output.end()) ? { state: ConversionState.done, shortfall } : result
    }),
    cancel() {
      worker.postMessage({ type: 'cancel' } satisfies PageMessage)
      setTimeout(() => end({ state: ConversionState.canceled }), cancelPatienceMs)
    },
  }
}
