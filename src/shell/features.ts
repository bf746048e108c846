import type { Component, InjectionKey } from 'vue'
import type { Composer } from 'vue-i18n'
import type { AppI18n } from '@/i18n/create-i18n'

/** Pages that stand above the shell. */
export type FeaturePage =
  | 'CTD'
  | 'planning'
  | 'testInstrument'
  | 'diagnostics'
  | 'downloadData'
  | 'conversion'
  | 'maintenance'
  | 'calibration'
  | 'support'
  | 'software'

/**
 * What the features above the shell give it; `src/main.ts` hands it over at the start. What is left out shows a "not
 * built yet" in its place, or is skipped.
 */
export interface Features {
  /** By route name; loaded when the page is first opened: `() => import('@/planning/PlanningPage.vue')`. */
  pages?: Partial<Record<FeaturePage, () => Promise<Component>>>

  // Contents of the right-hand drawer, without properties.
  HelpGuide?: Component
  CommandLineTool?: Component

  // Dialogs for the toolkit's dialog service.
  SoftwareLogDialog?: Component
  /** Property `newVersion`; it acknowledges the running version when it closes. */
  ReleaseLogDialog?: Component
  /** Properties `isFirmware`, `isLatest`, `message`, `url`, `version`, `info`. */
  UpdateDialog?: Component

  /**
   * Ends the spectrum or the probe check, whichever plays, for the diagnostics toolbar and for the guard of other pages:
   * closes the recording, stops the stream, runs the stop script if the measurement ran scripts, gives the instrument its
   * plan's name back and only then resets the diagnostics store. Without a live instrument it resets the store and sends
   * nothing. Must send all it can before it fails.
   */
  stopDiagnostics?: () => Promise<void>

  /** Merges the messages of ready-made pages into the catalogue; gives the key under which they look it up. */
  uiModulesI18nPlugin?: (i18n: AppI18n) => InjectionKey<Composer> | symbol
}

export const features: Features = {}
