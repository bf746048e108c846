import { makeRecords, type Source } from './plan'

export interface RecordStream {
  stop(): void
}

/** Instruments need a moment before they measure. */
const startMs = 100

export interface StreamOptions {
  sources: Source[]
  /** Time of the first records. */
  start: number
  delayMs: number
  /** How many times faster than a real instrument. */
  speed: number
}

/** Makes records as time goes by. `send` may take its time: nothing is left out, the instrument's time waits. */
export function streamRecords(options: StreamOptions, send: (records: Buffer[]) => Promise<void> | void): RecordStream {
  const { sources, start, delayMs, speed } = options
  const counters = sources.map(() => 0)
  let isStopped = false
  const run = async () => {
    // A longer wait than a timer can take would be none.
    const waitMs = Math.min(delayMs + startMs, 2 ** 31 - 1)
    await new Promise(resolve => (timer = setTimeout(resolve, waitMs)))
    let elapsedMs = 1
    let last = performance.now()
    while (!isStopped) {
      const records = [...makeRecords(sources, start, elapsedMs, counters)]
      if (records.length > 0) await send(records)
      await new Promise(resolve => (timer = setTimeout(resolve, 5)))
      const now = performance.now()
      // After a pause, of the other side or of this computer, there is no flood to make up for it.
      elapsedMs += Math.min(now - last, 100) * speed
      last = now
    }
  }
  let timer: NodeJS.Timeout | undefined
  void run()
  return {
    stop() {
      isStopped = true
      clearTimeout(timer)
    },
  }
}
