import { ref, shallowRef } from 'vue'
import type { UartConnection } from '@/engine/link/connection'
import type { SerialPortObject } from '@/host/protocol'
import type { AutoScanStatus } from '@/instruments/transports/baud-rates'
import type { NetworkConnectOptions, NetworkDeviceConnection } from '@/instruments/transports/network-transport'
import type { SerialStreamConnection } from '@/instruments/transports/serial-transport'

/** RS-232 or RS-422. */
export type SerialPortType = 232 | 422

export interface SerialLinkOptions {
  baudRate: number
  portName: string
  portId: string
  /** The rate that the instrument is about to be switched to. */
  newBaudRate?: number
  portType: SerialPortType
  skipBreak?: true
}

export interface SerialDeviceConnection extends UartConnection {
  readonly connectOptions: SerialLinkOptions
  readonly commandConnection: SerialStreamConnection
}

/** A link as the device holds it, with the options that made it. */
export type InstrumentConnection = SerialDeviceConnection | NetworkDeviceConnection

export interface SerialPortInfo {
  name?: string
  id?: string
  description?: string
}

interface PortListEntry {
  name: string
  id: string
  label: string
  description: string
}

export type LinkState = ReturnType<typeof createLinkState>

/** What the pages read of the link, and what they choose for the next one. */
export function createLinkState() {
  return {
    connectionTab: ref<'serial' | 'network'>('serial'),
    skipBreak: ref(false),
    /** Opens the link without looking for an instrument. */
    commandLineOnly: ref(false),

    /** Preferred before a connect, the actual one after it. */
    baudRate: ref(115_200),
    isAutoBaud: ref(false),
    /** Switches the instrument to `newBaudRate` with the next connect. */
    isChangingBaudRate: ref(false),
    newBaudRate: ref(115_200),
    /** The instrument has a new rate that it has not saved yet. */
    isBaudRateChanged: ref(false),
    /** As last learned from the instrument. */
    serialPortType: ref<SerialPortType>(422),
    /** The instrument was switched to the other interface and has to save that with the next connect. */
    isChangingSerialProtocol: ref(false),
    serialPort: shallowRef<SerialPortObject>(),
    serialPortInfo: ref<SerialPortInfo>({}),
    portList: ref<PortListEntry[]>([]),
    autoScanMessage: ref(''),
    autoScanStatus: ref<AutoScanStatus>(),

    isUsingUDP: ref(false),
    /** Name or address of the instrument. */
    networkHostName: ref<string>(),
    /** The link-local name, where the instrument was chosen from the discovery list. */
    hostName: ref<string>(),
    /** The address of that row: the name stays when the user types another one. */
    hostNameAddress: ref<string>(),
    /** Of the last network link. */
    desktopNetworkOptions: ref<NetworkConnectOptions>(),

    /** A serial link is being closed. */
    isDisconnecting: ref(false),
    /** The link is up for the command line alone. */
    isConnectedWithoutInstrument: ref(false),
    /** The instrument asked at a connect for the command line whether its measurement shall end. */
    confirmModeDetected: ref(false),
    /** The instrument reboots with new firmware and is connected again. */
    isReconnecting: ref(false),
    firmwareReconnectFailed: ref(false),
  }
}

/** An instrument that has just changed its line settings would lose them by a break. */
export function isBreakSkipped({ skipBreak, isBaudRateChanged, isChangingSerialProtocol }: LinkState): boolean {
  return skipBreak.value || isBaudRateChanged.value || isChangingSerialProtocol.value
}
