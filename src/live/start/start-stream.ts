import { confirmDialog } from '@/components/confirm-dialog'
import type { Translate } from '@/i18n/messages'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { explainFailure } from '@/instruments/objects/explain-failure'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import type { WorkName } from '@/instruments/running-work/work-texts'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { ledWordOf } from '@/planning/document/deployment'
import { usePlanningStore } from '@/planning/store/planning-store'
import { endRecording, startRecording } from '../recording/recording'
import { useTestInstrumentStore } from '../store/test-instrument-store'
import { markTest, useFunctionTestConfig } from './function-test'
import { configOf } from './live-config'
import { toRecordingOptions, type RecordingChoices } from './recording-choices'
import { stopLiveData } from './stop-stream'

export interface StartRequest {
  instrument: LiveInstrument
  recording: RecordingChoices
  t: Translate
}

/** By the Pellix2's sampling rate in Hz; the slower ones fit every line. */
const requiredBaudRates: Partial<Record<number, number>> = { 32: 115_200, 64: 230_400 }

// The three ways to start. None of them fails: each tells the user itself what went wrong.

export async function startFunctionTest(request: StartRequest): Promise<void> {
  const { instrument, t } = request
  await whileStarting(request, 'functionTest', async () => {
    const { setFunctionTestConfig, resetToInitialConfig } = useFunctionTestConfig(instrument)
    const isSet = await setFunctionTestConfig()
    const failureText = t('Logger.failedToStop')
    // Until it is undone, also where its stream never begins.
    useRunningWork().keep(
      { name: 'functionTest', needs: 'link', stop: () => stopLiveData(instrument, failureText) },
      () => instrument.isConnected.value && useTestInstrumentStore().isInstrumentConfigAltered,
    )
    if (!isSet) return void (await resetToInitialConfig())
    await startStream(request)
    // Now that all is set.
    await markTest(instrument)
  })
}

export async function startCurrentConfiguration(request: StartRequest): Promise<void> {
  await whileStarting(request, 'settings', () => startStream(request))
}

export async function startWithDeploymentFile(request: StartRequest): Promise<void> {
  const { instrument, t } = request
  try {
    const file = await chooseDeploymentFile()
    if (!file) throw new Error('Error choosing file')
    // Only now: the dialog may have been open for hours.
    if (instrument.readiness.value !== 'ready') throw new Error('Instrument must be in command mode to set deployment')
    const work = { name: 'save', needs: 'instrument', page: 'testInstrument', phase: 'isStarting' } as const
    if (!(await useRunningWork().run(work, () => writeDeployment(instrument, file)))) return
  } catch (failure) {
    reportFailure(failure, LogMap.START_LIVE_DATA_FAILED, t('StartData.errorMessage.errorStartingInstrument'))
    return
  }
  await startCurrentConfiguration(request)
}

function chooseDeploymentFile(): Promise<File | undefined> {
  return new Promise(resolve => {
    const chooser = Object.assign(document.createElement('input'), { type: 'file', accept: '.deploy', hidden: true })
    const answer = () => {
      chooser.remove()
      resolve(chooser.files?.[0])
    }
    chooser.addEventListener('change', answer)
    chooser.addEventListener('cancel', answer)
    // Outside the page the browser would drop it, and with it the answer, while the user takes his time.
    document.body.append(chooser)
    chooser.click()
  })
}

async function writeDeployment(instrument: LiveInstrument, file: File): Promise<true> {
  const planningStore = usePlanningStore()
  if (instrument.family === 'ORVEX') await requireSameInstrument(instrument)
  await planningStore.loadFromFile(file)
  const configuration = planningStore.getInstrumentConfiguration()
  if (!configuration || instrument.family !== 'ORVEX') throw new Error('Error getting configuration')
  await planningStore.noteWriting(instrument, planningStore.deployment)
  await instrument.setDefault()
  await instrument.setLed(ledWordOf(planningStore.deployment))
  await instrument.configure(configuration, false)
  await instrument.saveSettings()
  await planningStore.noteWritten(instrument)
  return true
}

async function whileStarting(request: StartRequest, name: WorkName, start: () => Promise<void>): Promise<void> {
  const { instrument, t } = request
  if (!(await checkPellix2BaudRate(request))) return
  const work = { name, needs: 'instrument', page: 'testInstrument', isBrief: true, phase: 'isStarting' } as const
  await useRunningWork().run(work, async () => {
    try {
      await start()
    } catch (failure) {
      const message = `${t('StartData.errorMessage.couldNotStart')}: ${await explainFailure(instrument, failure)}`
      reportFailure(failure, LogMap.START_LIVE_DATA_FAILED, message)
    }
  })
}

async function startStream({ instrument, recording, t }: StartRequest): Promise<void> {
  const instrumentStore = useInstrumentStore()
  if (instrument.family === 'ORVEX') {
    await requireSameInstrument(instrument)
    const { setEnableSerialOutput, setEnableSpectrum } = useFunctionTestConfig(instrument)
    await instrument.setLed(ledWordOf(usePlanningStore().deployment))
    await setEnableSerialOutput(true)
    if (instrument.type !== 'pellix2' && configOf(instrument).spectrumSettings?.enable) await setEnableSpectrum(false)
  }

  // Before the stream, whose first record holds the configuration.
  const file = instrument.device.isRecording ? undefined : recording.file
  try {
    if (file) await startRecording(instrument, file, toRecordingOptions(recording))
  } catch (failure) {
    reportFailure(failure, LogMap.START_RECORDING_FAILED, t('Logger.failedToStartRecording'))
    return
  }

  try {
    // A pause left from the stream before would show this one as empty.
    useTestInstrumentStore().dataStreamStatus = 'play'
    await instrumentStore.startTestDataStream()
    instrumentStore.isStreamingTestData = true
  } catch (failure) {
    // The recorder reports its own failures.
    if (file && instrument.device.isRecording) await endRecording(instrument).catch(() => undefined)
    throw failure
  }
}

/** False, once the user has read why, when the serial line is too slow for the records. */
async function checkPellix2BaudRate({ instrument, t }: StartRequest): Promise<boolean> {
  const { onUartConnection, baudRate } = useConnectionStore()
  if (instrument.type !== 'pellix2' || !onUartConnection) return true
  const samplingRate = configOf(instrument).velocity?.samplingRate ?? 0
  const requiredBaudRate = requiredBaudRates[samplingRate] ?? 0
  if (baudRate >= requiredBaudRate) return true

  const message = t('StartData.insufficientPellix2BaudRate', { samplingRate, requiredBaudRate })
  void logger.genericError(new Error(message), { code: LogMap.START_LIVE_DATA_FAILED, copyInsight: false })
  await confirmDialog(t('StartData.errorMessage.couldNotStart'), message, 'OK', '')
  return false
}
