import { sleep } from '@/base/timing'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { mayLeave } from '@/instruments/running-work/may-leave'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { useCommandLineToolStore } from '../command-line-tool-store'

const beforeCommandModeMs = 2000

/**
 * Interrupts the instrument. Whether it answers or not, its state is unknown afterwards: the instrument is let go, and
 * the link stays open for the command line alone. Never fails; false when the user would rather keep what runs.
 */
export async function sendBreak(toCommandMode: boolean): Promise<boolean> {
  if (!(await mayLeave('break'))) return false
  const connectionStore = useConnectionStore()
  const instrumentStore = useInstrumentStore()
  const { device } = connectionStore
  // Before the break, or the rest of a sequence would follow it.
  if (instrumentStore.instrument?.isVirtual === false) instrumentStore.instrument.dispose()
  try {
    if (!(await device.sendBreak()).success) throw new Error('Failed to send break')
    if (toCommandMode) {
      await sleep(beforeCommandModeMs)
      await device.writeText(instrumentStore.family === 'TESSEL' ? 'MC' : 'MC\r\n')
    }
  } catch (failure) {
    reportFailure(failure, LogMap.COMMAND_ERROR, 'Sending break failed', false)
  }

  // Without the instrument no page could end its stream or close its recording.
  device.endDataParser()
  if (device.isRecording) await device.endRecorder().catch(failure => reportFailure(failure, LogMap.GENERIC_ERROR))
  instrumentStore.setInstrument(undefined)
  if (connectionStore.isConnectedDevice) connectionStore.isConnectedWithoutInstrument = true
  instrumentStore.refreshInstrument()
  useCommandLineToolStore().working = false
  return true
}
