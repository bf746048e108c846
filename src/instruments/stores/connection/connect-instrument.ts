import { isSameSerialNumber } from '@/base/network-identity'
import { sleep } from '@/base/timing'
import type { Device, DeviceEvents } from '@/engine/link/device'
import { findProtocolFunction } from '@/engine/protocol/protocol'
import { LogMap, logger } from '@/instruments/logging/logger'
import { supportedTypes, type LiveInstrument } from '@/instruments/objects/class-lookup'
import {
  identifyInstrument,
  type Credentials,
  type CredentialsProvider,
  type Identification,
} from '@/instruments/objects/identification'
import { useAppStore } from '../app-store'
import { useInstrumentStore } from '../instrument-store'
import { advise, explainIdentificationFailure } from './advice'
import { saveInstrumentText } from './baud-change'
import { isBreakSkipped, type LinkState, type SerialPortType } from './link-state'
import { reportConnectFailure } from './report-connect-failure'

interface InstrumentStep {
  device: Device
  state: LinkState
  provideCredentials: CredentialsProvider
  /** While an instrument reboots: the one that is to answer. */
  expectedSerialNumber: string | undefined
  setSerialPortType(type: SerialPortType): void
  /** Called at the moment from which on the end of the link is the end of the connection. */
  established(credentials: Credentials | undefined): void
}

const untilSavedMs = 500

/**
 * Makes the instrument behind the device's fresh link the current one, or opens the link for the command line. A failure
 * is told to the user and closes the link; when the user has aborted it, nothing is told.
 */
export async function connectInstrument(step: InstrumentStep, signal: AbortSignal): Promise<void> {
  const { device, state } = step
  state.isConnectedWithoutInstrument.value = false
  state.confirmModeDetected.value = false
  const endings: DeviceEvents['DISCONNECT'][] = []
  const noteEnding = (message: DeviceEvents['DISCONNECT']) => void endings.push(message)
  device.addEventListener('DISCONNECT', noteEnding)
  let found: LiveInstrument | undefined
  let login: Credentials | undefined
  const provideCredentials = async () => (login = await step.provideCredentials())
  try {
    const { instrument, credentials, mode } = await identify({ ...step, provideCredentials }, signal)
    found = instrument
    signal.throwIfAborted()
    if (state.isBaudRateChanged.value) {
      await device.writeText(saveInstrumentText)
      await sleep(untilSavedMs)
      state.isBaudRateChanged.value = false
    }
    if (instrument) await prepare(instrument, step)
    signal.throwIfAborted()
    if (endings.length > 0) throw new Error(endings[0])

    step.established(credentials)
    if (instrument) {
      useInstrumentStore().setInstrument(instrument)
      // A break that was sent meanwhile has set it.
      state.isConnectedWithoutInstrument.value = false
      announce()
    } else {
      state.confirmModeDetected.value = mode === 'CONFIRMATION_MODE'
      state.isConnectedWithoutInstrument.value = true
    }
  } catch (failure) {
    found?.dispose()
    if (signal.aborted) throw failure
    await device.disconnect()
    reportConnectFailure(failure, `Failed to connect to instrument: ${describe(failure, endings[0], login)}`)
    if (!state.isReconnecting.value) useAppStore().isUpdatingFw = false
    throw failure
  } finally {
    device.removeEventListener('DISCONNECT', noteEnding)
  }
}

/** The failure's own text, and what it means to a user who stands beside the instrument. */
function describe(failure: unknown, ending?: DeviceEvents['DISCONNECT'], login?: Credentials): string {
  // What a command says whose link has gone helps nobody.
  if (ending === 'Instrument disconnected by it self') return `Error: ${ending}. ${advise('linkLost')}`
  return explainIdentificationFailure(failure, login?.username)
}

async function identify(step: InstrumentStep, signal: AbortSignal): Promise<Identification> {
  const { device, state, provideCredentials } = step
  const { skipBreak, isChangingSerialProtocol, commandLineOnly } = state
  try {
    return await identifyInstrument(device, provideCredentials, isBreakSkipped(state), commandLineOnly.value)
  } catch (failure) {
    const isAsleep = isChangingSerialProtocol.value && !skipBreak.value && device.connectionType === 'UART'
    if (signal.aborted || !isAsleep) throw failure
    // Changing the converter took longer than the instrument stays awake; only a break wakes it.
    device.pause()
    return identifyInstrument(device, provideCredentials, false, commandLineOnly.value)
  }
}

/** Refuses instruments that the application can't serve, and reads all others. */
async function prepare(instrument: LiveInstrument, step: InstrumentStep): Promise<void> {
  const { device, state, expectedSerialNumber } = step
  const { type, id } = instrument
  if (!useAppStore().showDeveloper) {
    if (!supportedTypes.includes(type)) throw new Error('The software currently only supports Gen2 instruments')
    if (id.toLowerCase().includes('generic')) {
      const error = new Error(`Unknown instrument type (${type}) or instrument ID (${id}). Please contact support.`)
      reportConnectFailure(error)
    }
  }
  await instrument.initialize(isBreakSkipped(state))
  // One that measures, or waits in its bootloader, tells nothing and saves nothing.
  if (!instrument.isInitialized) return
  if (expectedSerialNumber !== undefined && !isSameSerialNumber(instrument.serialNumber, expectedSerialNumber)) {
    throw new Error('Connected to a different instrument after firmware upgrade')
  }
  if (device.connectionType === 'UART') await readSerialPortType(instrument, step)
  if (state.isChangingSerialProtocol.value) {
    if ('saveInstrumentSettings' in instrument) await instrument.saveInstrumentSettings()
    state.isChangingSerialProtocol.value = false
  }
}

async function readSerialPortType(
  instrument: LiveInstrument,
  { state, setSerialPortType }: InstrumentStep,
): Promise<void> {
  const getInstrument = findProtocolFunction(instrument.protocol, 'getInstrument')
  if (!getInstrument) return
  try {
    const reply = await instrument.executeCommand(getInstrument({ serialProtocol: true }))
    const type = Number((reply as { serialProtocol?: string }).serialProtocol)
    if (type === 232 || type === 422) setSerialPortType(type)
  } catch (failure) {
    console.error('Failed to determine serial port type:', failure)
    await sleep(0)
    // Not the instrument's refusal: its port has gone and is being closed.
    if (state.isDisconnecting.value) throw failure
  }
}

function announce(): void {
  const options = { code: LogMap.INSTRUMENT_CONNECT_OK, notifyUser: true }
  logger
    .genericLog('Connected', { ...options, notifyOptions: { message: 'Instrument connected' } })
    .catch(failure => console.error('The connect could not be logged:', failure))
}
