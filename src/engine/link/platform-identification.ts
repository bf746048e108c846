import { settings } from '@/base/settings'
import { sleep, withTimeout } from '@/base/timing'
import type { DevicePlatform } from './connection'
import { createReplyWatch } from './reply-watch'
import { createTimedReader } from './streams/timed-reader'

type ByteReader = ReadableStreamDefaultReader<Uint8Array>
type ByteWriter = WritableStreamDefaultWriter<Uint8Array>

/** Wakes the bootloader and interrupts the firmware, whichever runs. */
export const wakeUpText = '@@@@@@'
export const pauseAfterWakeUpMs = 150
export const pauseAfterBreakMs = 400

const portSettleMs = 1000
const firstReadMs = 8000
const laterReadMs = 2000
/** At a wrong rate a measuring instrument sends gibberish without end. At 9600 baud, 11 KB of records fit before a reply. */
const wholeWaitMs = 12_000
/** A port that does not take a few bytes in this time is blocked by its flow control. */
const writeLimitMs = 8000
const shortReplyLength = 512
const strayReadsLimit = 4
const strayListLength = 10
/**
 * Two equal bytes may stand in records that are heard at a wrong rate. They are a reply when nothing follows them: who
 * heard the break has stopped measuring. Most measure at least once a second.
 */
const quietMs = 1100

/**
 * Finds out what kind of instrument answers on a freshly opened port. Takes both ends over: afterwards the reader is
 * released and the writer closed. Never fails; whatever goes wrong is "unknown".
 */
export async function identifyPlatform(
  reader: ByteReader,
  writer: ByteWriter,
  useGetState = false,
): Promise<{ devicePlatform: DevicePlatform }> {
  try {
    await sleep(portSettleMs)
    const encoder = new TextEncoder()
    await withTimeout(
      writeLimitMs,
      useGetState ? writer.write(encoder.encode('GETSTATE\r\n')) : sendBreakSequence(writer, encoder),
    )
    return { devicePlatform: await recognisePlatform(reader) }
  } catch (failure) {
    console.error('Could not identify the platform', failure)
    reader.cancel().catch(() => undefined)
    return { devicePlatform: 'unknown' }
  } finally {
    try {
      reader.releaseLock()
      await withTimeout(writeLimitMs, writer.close())
    } catch (failure) {
      console.error('Could not release reader lock: Error:', failure)
    }
  }
}

export async function sendBreakSequence(writer: ByteWriter, encoder: TextEncoder): Promise<void> {
  await writer.write(encoder.encode(wakeUpText))
  await sleep(pauseAfterWakeUpMs)
  await writer.write(encoder.encode(settings.breakString))
  await sleep(pauseAfterBreakMs)
  await writer.write(encoder.encode(settings.breakString))
}

async function recognisePlatform(reader: ByteReader): Promise<DevicePlatform> {
  const replies = createTimedReader(reader, wholeWaitMs)
  const watch = createReplyWatch()
  let shortReads = 0
  // Length of all bytes as decimal numbers, those of one read separated by blanks: few stray bytes stay below the limit.
  let listLength = 0
  let found: DevicePlatform | undefined
  for (;;) {
    let chunk: Uint8Array | undefined
    try {
      chunk = await replies.read(found ? quietMs : shortReads === 0 ? firstReadMs : laterReadMs)
    } catch (failure) {
      if (found) return found
      if (watch.decideAtSilence() !== undefined) return 'orvex'
      console.warn('timed out while identifying platform:', failure)
      reader.cancel().catch(() => undefined)
      return 'unknown'
    }
    if (!chunk) return 'unknown'
    found = watch.add(chunk)?.devicePlatform
    if (found === 'orvex') return found
    if (found || watch.text.length > shortReplyLength) continue
    listLength += chunk.join(' ').length
    if (shortReads > strayReadsLimit && listLength < strayListLength) return 'unknown'
    shortReads++
  }
}
