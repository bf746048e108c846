import { toRef } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { endRecording } from '../recording/recording'
import { useTestInstrumentStore } from '../store/test-instrument-store'
import { rereadSettings, useFunctionTestConfig } from './function-test'

/** Ends recording and stream and undoes a function test. A failure is told to the user as `failureText`. */
export async function stopLiveData(instrument: LiveInstrument, failureText: string): Promise<void> {
  const instrumentStore = useInstrumentStore()
  if (instrumentStore.isStopping) return
  instrumentStore.isStopping = true
  try {
    if (instrument.device.isRecording) await endRecording(instrument)
    await instrument.stopStreaming()
    await restoreInitialConfig(instrument)
  } catch (failure) {
    reportFailure(failure, LogMap.STOP_LIVE_DATA_FAILED, failureText)
  } finally {
    instrumentStore.isStopping = false
    instrumentStore.isStreamingTestData = false
  }
}

/** For the guard card of other pages, which shows that it runs and reports its failure. A recording ends by itself. */
export async function stopDataStream(): Promise<void> {
  const { instrument } = useInstrumentStore()
  if (!instrument || instrument.isVirtual) return
  await instrument.stopStreaming()
  await restoreInitialConfig(instrument)
}

/** A snapshot serves one visit of the page, for other pages change the settings; longer only for a test to be undone. */
export function dropSpentSnapshot(): void {
  const store = useTestInstrumentStore()
  const { isStreaming, isStarting } = useInstrumentStore()
  if (!store.isInstrumentConfigAltered && !isStreaming && !isStarting) store.forgetInitialConfig()
}

/** Undoes a function test that is over but was not undone: its start or its undoing failed, or the link was lost. */
export async function leaveLiveDataPage(): Promise<void> {
  const instrumentStore = useInstrumentStore()
  const { instrument, isStreaming, isStreamingTestData, isStarting, isStopping } = instrumentStore
  if (!instrument || instrument.isVirtual || isStreaming || isStreamingTestData || isStarting || isStopping) return
  // The next page must not take the settings halfway.
  instrumentStore.isStopping = true
  try {
    await restoreInitialConfig(instrument)
  } finally {
    instrumentStore.isStopping = false
  }
  dropSpentSnapshot()
}

async function restoreInitialConfig(instrument: LiveInstrument): Promise<void> {
  const store = useTestInstrumentStore()
  const initial = store.getInitialConfigOf(instrument)
  if (!initial || !store.isInstrumentConfigAltered) return
  await useFunctionTestConfig(instrument).resetToInitialConfig(initial, toRef(store, 'isInstrumentConfigAltered'))
  await rereadSettings(instrument)
}
