import { defineStore } from 'pinia'
import type { Component } from 'vue'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useAppStore } from '@/instruments/stores/app-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import Busy from './Busy.vue'
import Deployed from './Deployed.vue'
import { findGuard, type GuardName, type PageId } from './page-rules'
import { StopCalibration, StopDataStream, StopDiagnostics } from './stop-guards'
import UnConnected from './UnConnected.vue'
import VirtualInstrument from './VirtualInstrument.vue'

export interface PageDisabledStatus {
  isDisabled: boolean
  /** The card that says why, for the overlay slot of the page's frame. */
  Component: Component | undefined
}

const cards: Record<GuardName, Component> = {
  UnConnected,
  VirtualInstrument,
  StopDataStream,
  StopDiagnostics,
  StopCalibration,
  Busy,
  Deployed,
}

/**
 * Decides for a page whether it can be used now:
 *
 *     const status = computed(() => usePageDependencyStore().getPageDisabledStatus('maintenance'))
 *
 *     <TvPage :is-disabled="status.isDisabled">
 *       <template #overlay><component :is="status.Component" /></template>
 */
export const usePageDependencyStore = defineStore('PageDependencyStore', () => {
  const appStore = useAppStore()
  const instrumentStore = useInstrumentStore()
  const runningWork = useRunningWork()

  function getPageDisabledStatus(pageId: PageId): PageDisabledStatus {
    // All are read every time, so that the caller's effect follows every one of them.
    const guard = findGuard(pageId, {
      UnConnected: !instrumentStore.isConnectedInstrument && !appStore.isUpdatingFw,
      VirtualInstrument: instrumentStore.isVirtual === true,
      StopDataStream: instrumentStore.isStreamingTestData,
      StopDiagnostics: instrumentStore.isStreamingDiagnostics,
      StopCalibration: instrumentStore.isStreamingCalibration,
      Busy: runningWork.keepsOut(pageId),
      Deployed: instrumentStore.readiness === 'deployed',
    })
    return { isDisabled: guard !== undefined, Component: guard && cards[guard] }
  }

  return { getPageDisabledStatus }
})
