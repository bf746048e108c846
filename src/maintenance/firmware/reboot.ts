import { computed, watch, type ComputedRef } from 'vue'
import { sleep, withTimeout } from '@/base/timing'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useAppStore } from '@/instruments/stores/app-store'
import { advise } from '@/instruments/stores/connection/advice'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'

/** A command fails as soon as its link breaks; the device tells of the end when it has closed everything. */
const untilLinkHasEndedMs = 500
/** Well beyond the quarter of a minute in which keep-alive notices a board that went without closing its sockets. */
const restartLimitMs = 60_000

/** The store's instrument; during an upgrade the last one stands in while the store has none. */
export function useUpgradedInstrument(): ComputedRef<Instrument | undefined> {
  const appStore = useAppStore()
  const instrumentStore = useInstrumentStore()
  return computed(last => instrumentStore.instrument ?? (appStore.isUpdatingFw ? last : undefined))
}

/** From now on the page can't be left, and the end of the link is taken for a reboot. */
export function beginUpgrade(): void {
  const appStore = useAppStore()
  useConnectionStore().firmwareReconnectFailed = false
  appStore.isUpdatingFw = true
  const cancel = () => (appStore.isUpdatingFw = false)
  // By the flag, for it outlasts its link and its instrument.
  useRunningWork().keep(
    { name: 'upgrade', needs: 'instrument', page: 'maintenance', cancel },
    () => appStore.isUpdatingFw,
  )
}

/**
 * The instrument that the connection store finds after the reboot, with the same serial number; nothing when the upgrade
 * was ended meanwhile. Fails when the link outlasts the reboot that was ordered.
 */
export async function waitForReboot(upgraded: Instrument): Promise<OrvexInstrument | undefined> {
  const appStore = useAppStore()
  const connectionStore = useConnectionStore()
  const instrumentStore = useInstrumentStore()
  // The old object reads as connected again too: that is the device's state.
  const isBack = () =>
    instrumentStore.instrument !== upgraded && instrumentStore.isConnectedInstrument && !connectionStore.isReconnecting
  const isOver = () => !appStore.isUpdatingFw
  const hasLeft = () => isOver() || !connectionStore.isConnectedDevice || instrumentStore.instrument !== upgraded
  await withTimeout(restartLimitMs, waitUntil(hasLeft), 'The instrument did not restart')
  await waitUntil(() => isOver() || isBack())
  const { instrument } = instrumentStore
  if (isOver() || instrument?.family !== 'ORVEX' || instrument.isVirtual) return undefined
  // The store has compared them only if it still held the old instrument when the link ended. A bootloader tells none.
  const isTold = upgraded.serialNumber !== -1 && instrument.serialNumber !== -1
  if (isTold && instrument.serialNumber !== upgraded.serialNumber) {
    throw new Error('Connected to a different instrument after firmware upgrade')
  }
  return instrument
}

/**
 * Frees the page. Where the link is gone the search for a rebooted instrument ends too: later on it would take the link
 * that the user has made meanwhile, perhaps in the middle of his next upload. Tells whether the link was gone.
 */
export async function endUpgrade(): Promise<boolean> {
  const connectionStore = useConnectionStore()
  useAppStore().isUpdatingFw = false
  if (connectionStore.device.isConnected && !connectionStore.isReconnecting) return false
  connectionStore.firmwareReconnectFailed = false
  useInstrumentStore().setInstrument(undefined)
  await connectionStore.disconnect().catch(failure => console.error('Could not end the reconnect:', failure))
  return true
}

/** The same after a failure. Without a link the page is covered, and so the failure comes as a notification. */
export async function endFailedUpgrade(message: string): Promise<void> {
  do await sleep(untilLinkHasEndedMs)
  while (useConnectionStore().isDisconnecting)
  if (!(await endUpgrade())) return
  reportFailure(
    new Error(message),
    LogMap.UNEXPECTED_DISCONNECT,
    `${message.replace(/\.$/, '')}. ${advise('linkLost')}`,
  )
}

function waitUntil(condition: () => boolean): Promise<void> {
  if (condition()) return Promise.resolve()
  return new Promise(resolve => void watch(condition, () => resolve(), { once: true }))
}
