import { makeRecords, type Source } from './plan'

export interface RecordStream {
  /** Gives the records up to that time at once, in place of sending them, and goes on from there. */
  skipTo(time: number): Buffer[]
  stop(): void
}

/** Instruments need a moment before they measure. */
const startMs = 100

interface StreamOptions {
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
  let elapsedMs = 1
  let timer: NodeJS.Timeout | undefined
  let wake = () => {}
  const sleep = (ms: number) =>
    new Promise<void>(resolve => {
      wake = resolve
      // A longer wait than a timer can take would be none.
      timer = setTimeout(resolve, Math.min(ms, 2 ** 31 - 1))
    })
  const run = async () => {
    await sleep(delayMs + startMs)
    let last = performance.now()
    while (!isStopped) {
      const records = [...makeRecords(sources, start, elapsedMs, counters)]
      if (records.length > 0) await send(records)
      await sleep(5)
      const now = performance.now()
      // After a pause, of the other side or of this computer, there is no flood to make up for it.
      elapsedMs += Math.min(now - last, 100) * speed
      last = now
    }
  }
  void run()
  return {
    skipTo(time) {
      if (isStopped || time <= start) return []
      elapsedMs = Math.max(elapsedMs, time - start)
      clearTimeout(timer)
      wake()
      return [...makeRecords(sources, start, elapsedMs, counters)]
    },
    stop() {
      isStopped = true
      clearTimeout(timer)
    },
  }
}
