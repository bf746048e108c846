/*
 * Opens, replaces and ends the link to an instrument over serial or network, and offers its state
 * to the application as a Pinia store. A connect runs through `runConnect`, which lets earlier
 * work on the device finish first, then `openDevice`, which obtains a link, then `useLink`, which
 * has the instrument behind it identified. `running` and `idle` keep two connects from
 * overlapping. `isEstablished` decides whether a DISCONNECT event of the device means the end of a
 * connection; if so, the handler either drops the instrument or starts the wait for one that
 * reboots.
 */
import { defineStore } from 'pinia'
import type {} from 'pinia-plugin-persistedstate'
import { computed, markRaw, shallowRef } from 'vue'
import { createDevice } from '@/engine/link/device'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { Credentials, CredentialsProvider } from '@/instruments/objects/identification'
import { createNetworkConnector } from '@/instruments/transports/network-transport'
import { createSerialUtilityFunctions } from '@/instruments/transports/serial-transport'
import { useAppStore } from './app-store'
import { explainNetworkFailure, explainSerialFailure } from './connection/advice'
import { connectInstrument } from './connection/connect-instrument'
import { createLinkState, type InstrumentConnection, type SerialPortType } from './connection/link-state'
import { credentialsOf } from './connection/credentials'
import { connectNetwork } from './connection/network-step'
import { refreshPortList } from './connection/port-list'
import { reportConnectFailure } from './connection/report-connect-failure'
import { connectSerial, type ScanStatusText } from './connection/serial-step'
import { createTakeLink } from './connection/take-link'
import { useInstrumentStore } from './instrument-store'
import { createReconnect } from './reconnect'

type ConnectionKind = 'serial' | 'network'

/**
 * The application's way to an instrument: the one device, the link that it holds, and whatever opens or ends one.
 *
 * A connect is over before the next begins: the two would talk to the same device. A newer connect and `disconnect`
 * therefore end a running one, which then stops without a word.
 */
export const useConnectionStore = defineStore(
  'connection',
  () => {
    const appStore = useAppStore()
    const instrumentStore = useInstrumentStore()
    // Read once when the store is set up, so a later change in the app store would not reach the
    // transports created below.
    const { isDesktop } = appStore
    const state = createLinkState()
    const device = createDevice()
    // Without `markRaw`, Vue would wrap this object in a reactive proxy when it is read through
    // the store.
    const serial = markRaw(createSerialUtilityFunctions(isDesktop))
    const network = createNetworkConnector()

    // Shallow, so the link is kept as it is and only its replacement as a whole triggers an
    // update.
    const currentConnection = shallowRef<InstrumentConnection>()
    const takeLink = createTakeLink(device, link => (currentConnection.value = link))
    /** The connect that runs, unless it was aborted. */
    const running = shallowRef<AbortController>()
    /** Completes when nothing that was begun so far works on the device any more. */
    let idle: Promise<unknown> = Promise.resolve()

    /** The link carries what the application shows as connected. */
    let isEstablished = false
    // True from `disconnect` until the link is closed, so that the end is not taken for a reboot
    // during a firmware update.
    let isEndedByUser = false
    // Outlives the link itself, since reconnects ask for it after the end.
    let prevConnection: InstrumentConnection | undefined
    let lastCredentials: Credentials | undefined
    let lastInstrumentType: string | undefined

    /** Ends the running connect, at whatever step it is, and the link. */
    async function endLink(): Promise<void> {
      // The abort comes before the closing, so that a step which fails because its link goes away
      // finds its signal aborted and stays silent.
      running.value?.abort()
      running.value = undefined
      network.abort()
      await device.disconnect()
      await serial.disconnect()
    }

    // Runs connects one after the other, the newest winning. If A runs and B and then C are
    // requested, B aborts A and C aborts B; when B's turn comes, its signal is already aborted and
    // its work never starts, and C runs after that. A failure of `work` reaches the caller unless
    // the connect was aborted.
    async function runConnect(work: (signal: AbortSignal) => Promise<void>): Promise<void> {
      // `allSettled` lets the next connect go ahead even if closing the old link fails.
      if (running.value) idle = Promise.allSettled([idle, endLink()])
      const abort = new AbortController()
      running.value = abort
      // An earlier search for the rate may have ended without a link.
      state.autoScanMessage.value = ''
      state.autoScanStatus.value = undefined
      // The signal is checked when the turn comes, not when the connect is requested, because it
      // may be aborted while it waits.
      const done = idle.then(() => (abort.signal.aborted ? undefined : work(abort.signal)))
      idle = done.catch(() => undefined)
      try {
        await done
      } catch (failure) {
        if (!abort.signal.aborted) throw failure
      } finally {
        // A newer connect may have put its own controller here, which must not be cleared.
        if (running.value === abort) running.value = undefined
      }
    }

    // Obtains a link of the given kind. A failed network connect is told to the user and thrown
    // on; a failed serial one is told and yields undefined, on which `useLink` then throws.
    async function openDevice(
      kind: ConnectionKind,
      signal: AbortSignal,
      instrumentType?: string,
      describeScan?: ScanStatusText,
    ): Promise<InstrumentConnection | undefined> {
      let link: InstrumentConnection | undefined
      state.isBaudRateChanged.value = false
      try {
        if (kind === 'network') {
          link = await connectNetwork({ state, network, takeLink }, instrumentType, signal)
        } else {
          // Thrown inside the `try`, so it is handled like any other failure of a serial connect.
          if (!describeScan) throw new Error('AutoScanStatus is required for serial connection')
          link = await connectSerial({ state, serial, device, takeLink, isDesktop }, describeScan, signal)
        }
      } catch (failure) {
        // Comes before any report: whoever aborted the connect must not be shown an error for it.
        if (signal.aborted) throw failure
        if (kind === 'network') {
          // An instrument that reboots is looked for where it may no longer be.
          reportConnectFailure(
            failure,
            explainNetworkFailure(failure, state.networkHostName.value, instrumentType),
            !state.isReconnecting.value,
          )
          throw failure
        }
        // Closed before the user is told, while the port list is refreshed without waiting for it.
        await device.disconnect()
        void getPortList()
        reportConnectFailure(failure, explainSerialFailure(failure))
      }
      logger.genericInsight('Connected', { type: kind, isDesktop, baudRate: state.baudRate.value })
      return link
    }

    // Hands the open link to the identification. `established` is called once the instrument has
    // been accepted, or the command line opened; until then, an end of the link is a failed
    // connect and not a lost connection.
    async function useLink(
      link: InstrumentConnection | undefined,
      provideCredentials: CredentialsProvider,
      signal: AbortSignal,
    ): Promise<void> {
      if (!link) throw new Error('No device detected while trying to connect to instrument')
      prevConnection = link
      // Only a reconnect insists on a particular instrument; an ordinary connect accepts whichever
      // answers.
      const expectedSerialNumber = state.isReconnecting.value ? reconnects.expectedSerialNumber : undefined
      const established = (credentials: Credentials | undefined) => {
        isEstablished = true
        if (credentials) lastCredentials = credentials
      }
      const step = { device, state, provideCredentials, expectedSerialNumber, setSerialPortType, established }
      await connectInstrument(step, signal)
    }

    async function connect(
      kind: ConnectionKind,
      instrumentType?: string,
      describeScan?: ScanStatusText,
    ): Promise<void> {
      // A reconnect has no caller to name the type, so it takes the one from here.
      lastInstrumentType = instrumentType
      try {
        await runConnect(async signal => {
          const link = await openDevice(kind, signal, instrumentType, describeScan)
          await useLink(link, credentialsOf(instrumentType), signal)
        })
      } catch (failure) {
        // Failures stop here, so awaiting `connect` does not tell whether it succeeded; the state
        // does.
        console.error('Unexpected error while connecting:', failure)
      }
    }

    // Ends the link and any connect or reconnect under way, and resolves when the link is closed
    // and the port list refreshed.
    async function disconnect(): Promise<void> {
      state.isChangingBaudRate.value = false
      isEndedByUser = true
      const ended = endLink().finally(() => (isEndedByUser = false))
      // A connect requested right after this waits until the device is closed.
      idle = Promise.allSettled([idle, ended])
      if (reconnects.abort()) {
        // The instrument that reboots has no link whose end would tell.
        letGo()
        appStore.isUpdatingFw = false
      }
      await Promise.all([ended, getPortList()])
    }

    // For the real end of a connection. A reboot after a firmware update does not pass through
    // here at first, so the instrument stays set meanwhile.
    function letGo(): void {
      instrumentStore.setInstrument(undefined)
      state.skipBreak.value = false
    }

    // Clears the link in any case, but touches the instrument only if the connection was
    // established. A connect that fails earlier cleans up by itself.
    function onDeviceDisconnect(): void {
      currentConnection.value = undefined
      state.isConnectedWithoutInstrument.value = false
      if (!isEstablished) return
      isEstablished = false
      // Counts as a reboot only if a firmware update is on, and neither a reconnect, a running
      // connect nor the user accounts for the end.
      const isReboot = appStore.isUpdatingFw && !state.isReconnecting.value && !running.value && !isEndedByUser
      if (isReboot) void reconnects.reconnectAfterFirmwareUpgrade()
      else letGo()
    }
    // Once for the whole run: whatever ends a link comes through here, and only here.
    device.addEventListener('DISCONNECT', onDeviceDisconnect)

    const getPortList = () => refreshPortList(state, serial, isDesktop)

    // Has the user pick a port. No choice leaves the previous port selected; a failure clears it
    // and ends the link.
    async function getAndSelectPort(): Promise<void> {
      try {
        const port = await serial.getAndSelectPort()
        if (!port) return
        state.serialPort.value = port
        const { serialNumber, locationId } = port as { serialNumber?: string; locationId?: string }
        // A port that reports neither field is listed with an empty id and the name 'Selected'.
        state.serialPortInfo.value = { id: serialNumber ?? '', name: locationId ?? 'Selected' }
      } catch (failure) {
        reportFailure(failure, LogMap.UART_SETUP_FAILED, 'Error when selecting serial port')
        state.serialPort.value = undefined
        await disconnect()
      }
    }

    // Accepts the number or its text, so '422' from a form becomes 422. An open UART link gets the
    // type as well, a network link does not.
    function setSerialPortType(value: SerialPortType | `${SerialPortType}`): void {
      const type = Number(value) as SerialPortType
      state.serialPortType.value = type
      if (currentConnection.value?.type === 'UART') currentConnection.value.connectOptions.portType = type
    }

    // `connectAgain` swallows failures as `connect` does, whereas `reopen` passes them to its
    // caller. `reopen` takes the link that `reopenPort` provides, or else opens the network one,
    // and logs in with the last credentials instead of asking for them.
    const reconnects = createReconnect({
      state,
      connectAgain: () => connect('network', lastInstrumentType),
      isConnected: () => currentConnection.value !== undefined,
      getPrevConnection: () => prevConnection,
      reopen: reopenPort =>
        runConnect(async signal => {
          let link = await reopenPort?.()
          if (link) await takeLink(link, signal)
          else link = await openDevice('network', signal, lastInstrumentType)
          await useLink(link, async () => lastCredentials ?? { username: '', password: '' }, signal)
        }),
    })

    const connectionType = computed(() => currentConnection.value?.type ?? 'UNCONNECTED')

    return {
      ...state,
      device,
      serialUtilityFunctions: serial,
      isConnecting: computed(() => running.value !== undefined),
      isConnectedDevice: computed(() => currentConnection.value !== undefined),
      onNetworkConnection: computed(() => connectionType.value === 'NETWORK'),
      onUartConnection: computed(() => connectionType.value === 'UART'),
      connectionType,
      connectionOptions: computed(() => ({
        type: connectionType.value,
        options: currentConnection.value?.connectOptions,
      })),

      /** Never fails: the user has been told. A serial connect needs the texts for the search of the rate. */
      connect,
      disconnect,
      reconnect: reconnects.reconnect,
      reconnectOverlay: reconnects.reconnectOverlay,
      reconnectFirmwareAt: reconnects.reconnectFirmwareAt,
      getPortList,
      /** Outside the desktop shell. */
      getAndSelectPort,
      setSerialPortType,
      // Gives the link of the moment of the call; it is not part of the returned state.
      getConnection: () => currentConnection.value,
    }
  },
  {
    persist: {
      key: 'quorvaneConnectionStore',
      pick: ['desktopNetworkOptions', 'connectionTab', 'isChangingSerialProtocol', 'serialPortType'],
    },
  },
)
