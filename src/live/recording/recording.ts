import { effectScope, onScopeDispose, watch, type EffectScope } from 'vue'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { runUnattended } from '@/instruments/objects/connected-instrument'
import type { LiveDataStore } from '@/instruments/objects/live-data-store'
import { encodeStringRecord, stringRecordFamilies } from '@/records/orvex/string-data'
import { useLatestRecord } from '../records/subscriptions'
import { DataRecorder, logRecordingFileCreated, type RecordingOptions } from './data-recorder'
import { chooseRecordingFile, type RecordingFileHandle } from './recording-file'

export const minimumRecordingSplitSeconds = 1
const countPeriodMs = 50

/**
 * Copies the instrument's data stream, byte for byte, into a file; without a handle the user is asked for one. The
 * recording belongs to no page: it runs until `endRecording`, its limit, a failure (which it reports itself), or the
 * end of the stream or the link.
 */
export async function startRecording(
  instrument: LiveInstrument,
  handle?: RecordingFileHandle,
  options: RecordingOptions = {},
): Promise<void> {
  const { device, type } = instrument
  if (options.limit?.mode === 'duration' && options.limit.value < minimumRecordingSplitSeconds) {
    throw new Error('Maximum recording duration must be at least 1 second')
  }
  const file = handle ?? (await chooseRecordingFile(instrument))
  // It may have ended while the dialog was open, and with it the button that ends a recording.
  if (!handle && !instrument.isStreaming.value) throw new Error('The instrument is not streaming')
  // Before the file is emptied: it may be the one that is being recorded.
  if (device.isRecording) throw new Error('Is already recording')
  const writable = await file.createWritable()
  logRecordingFileCreated(file.name)

  const scope = effectScope(true)
  const end = () => {
    // The recorder reports its own failures.
    if (scope.active && device.isRecording) runUnattended(endRecording(instrument))
  }
  const recorder = new DataRecorder({ type, end, closed: () => scope.stop() }, writable, file, options)
  try {
    device.setRecorder(recorder, false)
  } catch (failure) {
    await recorder.close().catch(() => undefined)
    throw failure
  }
  followStream(scope, instrument, recorder, end)
}

/** Completes when all that was received is in the closed file. */
export function endRecording(instrument: LiveInstrument): Promise<void> {
  return instrument.device.endRecorder()
}

/** Nothing for a text that is too long for one record: the files then hold their data without it. */
export function tryEncodeStringRecord({ type }: LiveInstrument, text: string): Uint8Array<ArrayBuffer> | undefined {
  try {
    return encodeStringRecord(text, stringRecordFamilies[type] ?? 0)
  } catch (failure) {
    console.warn(failure)
    return undefined
  }
}

/** The data records that have arrived since the instrument was connected. */
export function countRecordedSamples(store: Pick<LiveDataStore, 'readRawCounts'>): number {
  let total = 0
  for (const [className, { count }] of store.readRawCounts()) if (className !== 'StringData') total += count
  return total
}

function followStream(scope: EffectScope, instrument: LiveInstrument, recorder: DataRecorder, end: () => void): void {
  const { data, device, isStreaming } = instrument
  scope.run(() => {
    watch(useLatestRecord(data, 'StringData'), record => {
      const header = record && tryEncodeStringRecord(instrument, record.string)
      if (header) recorder.retainStringHeader(header)
    })

    let counted = countRecordedSamples(data)
    const counter = setInterval(() => {
      const count = countRecordedSamples(data)
      recorder.recordSamples(Math.max(0, count - counted))
      counted = count
    }, countPeriodMs)
    onScopeDispose(() => clearInterval(counter))

    // Others stop the stream too, and then no button is left to end the recording.
    watch(isStreaming, isOn => isOn || end(), { flush: 'sync' })
    // While the last chunks are written, a limit must neither begin another file nor end the next recording.
    watch(
      () => device.isRecording,
      () => scope.stop(),
      { flush: 'sync' },
    )
  })
}
