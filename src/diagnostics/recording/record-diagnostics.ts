import { effectScope, watch } from 'vue'
import type { RecorderSink } from '@/engine/link/recorder'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { startRecording, tryEncodeStringRecord } from '@/live/recording/recording'
import { chooseRecordingFile } from '@/live/recording/recording-file'
import { useLatestRecord } from '@/live/records/subscriptions'
import { StringInserter } from './string-inserter'

/**
 * Asks for a file and records the stream into it. The instrument sent its configuration text before that, so the file
 * begins with a copy, and gets one of every later text.
 */
export async function recordDiagnostics(instrument: LiveInstrument): Promise<void> {
  const file = await chooseRecordingFile(instrument)
  // The window takes clicks while the dialog is open, and with the measurement goes the button that ends a recording.
  if (!instrument.isStreaming.value || useInstrumentStore().isStopping) throw new Error('The measurement has ended')
  await startRecording(instrument, {
    name: file.name,
    createWritable: async () => withStringRecords(await file.createWritable(), instrument),
  })
}

function withStringRecords(file: RecorderSink, instrument: LiveInstrument): RecorderSink {
  const inserter = new StringInserter(file)
  // Of its own: the recording goes on when the user leaves the page.
  const scope = effectScope(true)

  scope.run(() =>
    watch(
      useLatestRecord(instrument.data, 'StringData'),
      held => {
        const record = held && tryEncodeStringRecord(instrument, held.string)
        if (record) inserter.insert(record)
      },
      { immediate: true },
    ),
  )
  return {
    write: bytes => inserter.write(bytes),
    close() {
      scope.stop()
      return inserter.close()
    },
  }
}
