import { toRef } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { hasOpenLink, type LiveInstrument } from '@/instruments/objects/class-lookup'
import { useOwedSettings, type Undoing } from '@/instruments/running-work/owed-settings'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { endRecording } from '../recording/recording'
import { useTestInstrumentStore } from '../store/test-instrument-store'
import { findOwedConfig, isSetForTest, rereadSettings, useFunctionTestConfig } from './function-test'

/**
 * Ends recording and stream and undoes a function test. Tells whether all of it was done; a failure is told to the user as
 * `failureText`.
 */
export async function stopLiveData(instrument: LiveInstrument, failureText: string): Promise<boolean> {
  const instrumentStore = useInstrumentStore()
  if (instrumentStore.isStopping) return false
  try {
    return await whileStopping(instrument, async () => {
      if (instrument.device.isRecording) await endRecording(instrument)
      await instrument.stopStreaming()
      return restoreInitialConfig(instrument)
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
  await whileStopping(instrument, () => instrument.stopStreaming().then(() => restoreInitialConfig(instrument)))
}

/** For an instrument that comes back after its link was lost in a function test. */
export async function undoFunctionTest(instrument: LiveInstrument): Promise<Undoing> {
  if (isSetForTest(instrument)) return (await restoreInitialConfig(instrument)) ? 'undone' : 'notUndone'
  useOwedSettings().forget(instrument)
  return 'leftAlone'
}

/** A snapshot serves one visit of the page, for other pages change the settings; longer only for a test to be undone. */
export function dropSpentSnapshot(): void {
  const { instrument, isStreaming, isStarting } = useInstrumentStore()
  const isOwed = instrument && findOwedConfig(instrument)
  if (!isOwed && !isStreaming && !isStarting) useTestInstrumentStore().forgetInitialConfig()
}

/** Undoes a function test that is over but was not undone: its start or its undoing failed. */
export async function leaveLiveDataPage(): Promise<void> {
  const { instrument, eState, isStreaming, isStreamingTestData, isStarting, isStopping } = useInstrumentStore()
  if (!instrument || instrument.isVirtual || isStreaming || isStreamingTestData || isStarting || isStopping) return
  if (eState === 'Command' && findOwedConfig(instrument) && !useRunningWork().holder) {
    await whileStopping(instrument, () => restoreInitialConfig(instrument))
  }
  dropSpentSnapshot()
}

/** No other page must take the settings halfway. */
async function whileStopping(instrument: LiveInstrument, stop: () => Promise<boolean>): Promise<boolean> {
  const instrumentStore = useInstrumentStore()
  const name = findOwedConfig(instrument) ? 'functionTest' : 'settings'
  const isDone = await useRunningWork().run(
    { name, needs: 'instrument', page: 'testInstrument', isBrief: true },
    () => {
      instrumentStore.isStopping = true
      return stop().finally(() => (instrumentStore.isStopping = false))
    },
  )
  return isDone === true
}

async function restoreInitialConfig(instrument: LiveInstrument): Promise<boolean> {
  const store = useTestInstrumentStore()
  const initial = findOwedConfig(instrument)
  if (!initial) return true
  // The debt may be older than this run of the application.
  store.keepInitialConfig(instrument, initial)
  store.isInstrumentConfigAltered = true
  const { resetToInitialConfig } = useFunctionTestConfig(instrument)
  const isWhole = await resetToInitialConfig(initial, toRef(store, 'isInstrumentConfigAltered'))
  if (!store.isInstrumentConfigAltered && hasOpenLink(instrument)) useOwedSettings().forget(instrument)
  await rereadSettings(instrument)
  return isWhole
}
