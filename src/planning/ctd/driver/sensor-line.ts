import { textToBytes } from '@/base/bytes'
import { sleepUnlessAborted } from '@/base/timing'
import type { Channel } from '@/engine/link/connection'
import type { SerialPortObject } from '@/host/protocol'

export interface SensorConnection extends Pick<Channel, 'readable' | 'writable'> {
  readonly rawDevice?: Pick<SerialPortObject, 'setSignals'>
}

/** Text on a serial line. No stream is held between two calls; once `closed` has fired, all but `setBreak` fail at once. */
export interface SensorLine {
  write(text: string): Promise<void>
  /** Collects text until it is complete, the stream ends, or nothing has come for `quietMs`. */
  read(quietMs: number, isComplete?: (text: string) => boolean): Promise<string>
  wait(ms: number): Promise<void>
  setBreak(isOn: boolean): Promise<void>
}

/** A pulled cable fails what is under way before the port is reported gone, which is the news that helps the user. */
const untilLossIsKnownMs = 2000

export function createSensorLine(connection: SensorConnection, closed: AbortSignal): SensorLine {
  async function failUnlessLost(failure: unknown): Promise<never> {
    await sleepUnlessAborted(untilLossIsKnownMs, closed)
    closed.throwIfAborted()
    throw failure
  }

  return {
    async write(text) {
      closed.throwIfAborted()
      const writer = connection.writable.getWriter()
      await writer
        .write(textToBytes(text))
        .finally(() => writer.releaseLock())
        .catch(failUnlessLost)
    },
    async read(quietMs, isComplete) {
      closed.throwIfAborted()
      const reader = connection.readable.getReader()
      const decoder = new TextDecoder()
      let text = ''
      try {
        while (!isComplete?.(text)) {
          const chunk = await readChunk(reader, quietMs, closed).catch(failUnlessLost)
          if (!chunk) break
          text += decoder.decode(chunk, { stream: true })
        }
      } finally {
        // This also withdraws a read that still waits, which would swallow the beginning of the next reply.
        reader.releaseLock()
      }
      closed.throwIfAborted()
      return text
    },
    async wait(ms) {
      await sleepUnlessAborted(ms, closed)
      closed.throwIfAborted()
    },
    async setBreak(isOn) {
      await connection.rawDevice?.setSignals({ break: isOn }).catch(failUnlessLost)
    },
  }
}

async function readChunk(reader: ReadableStreamDefaultReader<Uint8Array>, limitMs: number, closed: AbortSignal) {
  const done = new AbortController()
  try {
    const quiet = sleepUnlessAborted(limitMs, AbortSignal.any([closed, done.signal]))
    return (await Promise.race([reader.read(), quiet]))?.value
  } finally {
    done.abort()
  }
}
