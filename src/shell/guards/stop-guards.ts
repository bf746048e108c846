import { h, type FunctionalComponent } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { features } from '../features'
import StopGuard from './StopGuard.vue'

/** One stream that keeps other pages out until it is stopped. */
export interface StoppableStream {
  /** Group of its texts. */
  messages: 'stopDataStream' | 'stopDiagnostics' | 'stopCalibration'
  flag: 'isStreamingTestData' | 'isStreamingDiagnostics' | 'isStreamingCalibration'
  failureCode: number
  /** Sends nothing where there is no live instrument. */
  stop(): Promise<unknown>
}

async function stopStreaming(): Promise<void> {
  const { instrument } = useInstrumentStore()
  if (instrument && !instrument.isVirtual) await instrument.stopStreaming()
}

const guardOf =
  (stream: StoppableStream): FunctionalComponent =>
  () =>
    h(StopGuard, { stream })

export const StopDataStream = guardOf({
  messages: 'stopDataStream',
  flag: 'isStreamingTestData',
  failureCode: LogMap.STOP_LIVE_DATA_FAILED,
  // A function test must not leave the instrument without its file name, measuring every second.
  stop: () => features.stopDataStream(),
})

export const StopDiagnostics = guardOf({
  messages: 'stopDiagnostics',
  flag: 'isStreamingDiagnostics',
  failureCode: LogMap.STOP_SPECTRUM_FAILED,
  // The diagnostics also have a recording, a stop script and a plan name to see to.
  stop: () => features.stopDiagnostics(),
})

export const StopCalibration = guardOf({
  messages: 'stopCalibration',
  flag: 'isStreamingCalibration',
  failureCode: LogMap.STOP_CALIBRATION_FAILED,
  stop: stopStreaming,
})
