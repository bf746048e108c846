import type { Device } from '@/engine/link/device'
import type { SerialPortObject } from '@/host/protocol'
import type { AutoScanStatus } from '@/instruments/transports/baud-rates'
import type {
  SerialConnectOptions,
  SerialStreamConnection,
  SerialUtilityFunctions,
} from '@/instruments/transports/serial-transport'
import { requestBaudRate, saveBaudRate } from './baud-change'
import {
  isBreakSkipped,
  type LinkState,
  type SerialDeviceConnection,
  type SerialLinkOptions,
  type SerialPortInfo,
} from './link-state'
import type { TakeLink } from './take-link'

/** The text to show while the rate is being searched. */
export type ScanStatusText = (
  baudRate: number,
  status: AutoScanStatus,
  progress: { current: number; of: number },
) => string

interface SerialStep {
  state: LinkState
  serial: SerialUtilityFunctions
  device: Device
  takeLink: TakeLink
  isDesktop: boolean
}

/**
 * Opens the chosen port and, where that was asked for, moves instrument and port to another rate. Gives nothing when no
 * port is chosen.
 */
export async function connectSerial(
  step: SerialStep,
  describeScan: ScanStatusText,
  signal: AbortSignal,
): Promise<SerialDeviceConnection | undefined> {
  const { state, serial, device, takeLink, isDesktop } = step
  // A refresh of the port list may clear the choice meanwhile.
  const info = { ...state.serialPortInfo.value }
  if (!(isDesktop ? info.id : info.name)) return undefined
  if (isDesktop) state.serialPort.value = await serial.getDesktopPort(info.id ?? '')
  signal.throwIfAborted()
  const port = state.serialPort.value
  if (!port) throw new Error('Port is not found')

  const options: SerialConnectOptions = { baudRate: state.baudRate.value, autoBaud: state.isAutoBaud.value }
  if (options.autoBaud) {
    options.setStatusMessage = (baudRate, status, progress) => {
      if (signal.aborted) return
      state.autoScanStatus.value = status
      state.autoScanMessage.value = describeScan(baudRate, status, progress)
    }
  }
  const link = await openPort(step, port, info, options)
  await takeLink(link, signal)
  state.baudRate.value = link.connectOptions.baudRate
  const { newBaudRate } = link.connectOptions
  if (newBaudRate === undefined || !(await requestBaudRate(device, state, newBaudRate, signal))) return link

  const newLink = await openPort(step, port, info, { baudRate: newBaudRate })
  await takeLink(newLink, signal)
  await saveBaudRate(device, signal)
  return newLink
}

async function openPort(
  { state, serial, isDesktop }: SerialStep,
  port: SerialPortObject,
  info: SerialPortInfo,
  options: SerialConnectOptions,
): Promise<SerialDeviceConnection> {
  const { connection, connectOptions } = await serial.connect(port, {
    ...options,
    dataBits: 8,
    stopBits: 1,
    parity: 'none',
    ...(isDesktop ? { bufferSize: 8_388_608 } : { flowControl: 'none' }),
    // The user's own choice only: an instrument that fell asleep while its converter was changed needs the break.
    skipBreak: state.skipBreak.value,
  })
  return createSerialLink(state, connection, {
    baudRate: connectOptions.baudRate,
    portName: info.name ?? '',
    portId: info.id ?? '',
    newBaudRate: state.isChangingBaudRate.value ? state.newBaudRate.value : undefined,
    portType: state.serialPortType.value,
    skipBreak: isBreakSkipped(state) || undefined,
  })
}

export function createSerialLink(
  { isDisconnecting, autoScanMessage, autoScanStatus }: LinkState,
  commandConnection: SerialStreamConnection,
  connectOptions: SerialLinkOptions,
): SerialDeviceConnection {
  let closing: Promise<void> | undefined

  async function close() {
    isDisconnecting.value = true
    autoScanMessage.value = ''
    autoScanStatus.value = undefined
    // This link's own end: the transport may already be opening the next one.
    await commandConnection.disconnect().catch(failure => console.error('Could not close the port:', failure))
    isDisconnecting.value = false
  }

  // The device closes a link whose port has just gone, and is asked to close it by whoever disconnects.
  return { type: 'UART', connectOptions, commandConnection, disconnectAll: () => (closing ??= close()) }
}
