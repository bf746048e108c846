import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { endRecording } from '../recording/recording'
import { useTestInstrumentStore } from '../store/test-instrument-store'
import { useFunctionTestConfig } from './function-test'

/**
 * Ends recording and stream and undoes a function test. Tells whether all of it was done; a failure is told to the user as
 * `failureText`.
 */
export async function stopLiveData(instrument: LiveInstrument, failureText: string): Promise<boolean> {
  const instrumentStore = useInstrumentStore()
  if (instrumentStore.isStopping) return false
  try {
    return await whileStopping(async () => {
      if (instrument.device.isRecording) {
        // The instrument is none the worse for it, and must not measure on with the test's settings.
        await endRecording(instrument).catch(failure => reportFailure(failure, LogMap.STOP_RECORDING_FAILED))
      }
      await instrument.stopStreaming()
      return undoTest(instrument)
    })
  } catch (failure) {
    reportFailure(failure, LogMap.STOP_LIVE_DATA_FAILED, failureText)
    return false
  } finally {
    // Other pages stay covered for as long as it measures.
    instrumentStore.isStreamingTestData &&= instrumentStore.isStreaming
  }
}

/** For the guard card of other pages, which reports its failure. A recording ends by itself. */
export async function stopDataStream(): Promise<void> {
  const { instrument } = useInstrumentStore()
  if (!instrument || instrument.isVirtual) return
  await whileStopping(() => instrument.stopStreaming().then(() => undoTest(instrument)))
}

/** Undoes a function test that is over but was not undone: its start or its undoing failed. */
export async function leaveLiveDataPage(): Promise<void> {
  const { instrument, readiness, isStreamingTestData, isStarting, isStopping } = useInstrumentStore()
  if (!instrument || instrument.isVirtual || readiness !== 'ready') return
  if (isStreamingTestData || isStarting || isStopping || useRunningWork().holder) return
  if (useTestInstrumentStore().isInstrumentConfigAltered) await whileStopping(() => undoTest(instrument))
}

/** No other page must take the settings halfway. */
async function whileStopping(stop: () => Promise<boolean>): Promise<boolean> {
  const name = useTestInstrumentStore().isInstrumentConfigAltered ? 'functionTest' : 'settings'
  const work = { name, needs: 'instrument', page: 'testInstrument', isBrief: true, phase: 'isStopping' } as const
  return (await useRunningWork().run(work, stop)) === true
}

async function undoTest(instrument: LiveInstrument): Promise<boolean> {
  return !useTestInstrumentStore().isInstrumentConfigAltered || useFunctionTestConfig(instrument).resetToInitialConfig()
}
