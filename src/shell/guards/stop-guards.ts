import { h, type FunctionalComponent } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { features } from '../features'
import StopGuard, { type StoppableStream } from './StopGuard.vue'

const guardOf =
  (stream: StoppableStream): FunctionalComponent =>
  () =>
    h(StopGuard, { stream })

export const StopDataStream = guardOf({
  messages: 'stopDataStream',
  flag: 'isStreamingTestData',
  page: { name: 'testInstrument' },
  failureCode: LogMap.STOP_LIVE_DATA_FAILED,
  // A function test must not leave the instrument without its file name, measuring every second.
  stop: () => features.stopDataStream(),
})

export const StopDiagnostics = guardOf({
  messages: 'stopDiagnostics',
  flag: 'isStreamingDiagnostics',
  page: { name: 'diagnostics' },
  failureCode: LogMap.STOP_SPECTRUM_FAILED,
  // The diagnostics also have a recording, a stop script and a plan name to see to.
  stop: () => features.stopDiagnostics(),
})

export const StopCalibration = guardOf({
  messages: 'stopCalibration',
  flag: 'isStreamingCalibration',
  page: { name: 'calibration', params: { calibration: 'compass' } },
  failureCode: LogMap.STOP_CALIBRATION_FAILED,
  // The compass must have its offsets back before the page below can deploy or save.
  stop: () => features.stopCalibration(),
})
