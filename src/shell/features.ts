import type { Component, InjectionKey } from 'vue'
import type { Composer } from 'vue-i18n'
import type { DialogLoader } from '@/components/open-dialog'
import type { AppI18n } from '@/i18n/create-i18n'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'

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

/** What the features above the shell give it; `src/main.ts` hands it over at the start. */
export interface Features {
  /** By route name; loaded when the page is first opened. */
  pages: Record<FeaturePage, () => Promise<Component>>

  // Contents of the right-hand drawer, without properties.
  HelpGuide: Component
  CommandLineTool: Component

  // Dialogs for the toolkit's dialog service, loaded when they are first opened.
  SoftwareLogDialog: DialogLoader
  /** Property `newVersion`; it acknowledges the running version when it closes. */
  ReleaseLogDialog: DialogLoader
  /** Properties `isFirmware`, `isLatest`, `message`, `url`, `version`, `info`. */
  UpdateDialog: DialogLoader

  /** For the guard of other pages: stops the live-data stream and undoes a function test. Needs no instrument. */
  stopDataStream: () => Promise<void>

  /**
   * Ends the spectrum or the probe check, whichever plays, for the diagnostics toolbar and for the guard of other pages:
   * closes the recording, stops the stream, runs the stop script if the measurement ran scripts, gives the instrument its
   * plan's name back and only then, unless it measures on, resets the diagnostics store.
   * Without a live instrument it resets the store and sends nothing. Must send all it can before it fails.
   */
  stopDiagnostics: () => Promise<void>

  /**
   * Ends the compass stream and writes the old offsets back. Reports its own failures, after which
   * `isStreamingCalibration` is still set.
   */
  stopCalibration: () => Promise<void>

  /** After an upgrade from firmware with the compass fault: resets the offsets, and tells the user to calibrate. */
  settleCompassReset: (instrument: OrvexInstrument) => Promise<void>

  /** Merges the messages of ready-made pages into the catalogue; gives the key under which they look it up. */
  uiModulesI18nPlugin: (i18n: AppI18n) => InjectionKey<Composer> | symbol
}

/** Filled once, before anything of the shell runs. */
export const features = {} as Features
