/*
 * Lists the diagnostics tabs per instrument family and turns tab ids into the configuration of a
 * tab list; a family without an entry gives undefined.
 */
import type { FamilyId } from '@/commands/types'
import type { TabConfig } from '@/components'
import type { Translate } from '@/i18n/messages'
import type { DiagnosticsTabId } from '../store/diagnostics-store'

/** The families that can measure something for diagnostics. */
export const diagnosticsTabIds: Partial<Record<FamilyId, DiagnosticsTabId[]>> = {
  ondrel2: ['spectrum'],
  welm2: ['spectrum', 'spectrumAndDf3Velocity'],
  pellix2: ['spectrum', 'probeCheck'],
  horizontalProfiler2D: ['spectrum'],
}

/**
 * Each id is also its label's translation key.
 */
export function buildDiagnosticsTabList(t: Translate, tabIds: DiagnosticsTabId[]): { tabList: TabConfig[] } {
  return { tabList: tabIds.map(id => ({ id, label: t(id), icon: 'fa-thin fa-waveform' })) }
}
