/*
 * Joins the notes on commands with the families' dictionaries into one reference per family, and
 * maps family ids to them for the builder. The work is done once, when the module loads.
 */
import {
  drusselFamily,
  dvlFamily,
  horizontalProfiler2DFamily,
  ondrel2Family,
  veyraFamily,
  welm2Family,
} from '@/commands/families'
import type { FamilyId } from '@/commands/types'
import type { CommandReferenceEntry } from '@/engine/protocol/command-reference'
import { documentFamily } from './document-family'
import { drusselActions } from './drussel/actions'
import { drusselReadOuts } from './drussel/read-outs'
import { drusselSettings } from './drussel/settings'
import { actions } from './orvex/actions'
import { calibrations } from './orvex/calibrations'
import { readOuts } from './orvex/read-outs'
import { instrumentSettings } from './orvex/instrument-settings'
import { measurementSettings } from './orvex/measurement-settings'
import { wakeProcessor } from './orvex/wake-processor'

/**
 * Keyed by entry id; if two groups held the same id, the later one would win.
 */
const orvexNotes = { ...actions, ...readOuts, ...measurementSettings, ...instrumentSettings, ...calibrations }

/**
 * The spread copies the burst notes before adding leftOut, so the shared notes stay whole for the
 * other families.
 */
export const ondrel2CommandReference = documentFamily(ondrel2Family, {
  ...orvexNotes,
  burstSettings: {
    ...orvexNotes.burstSettings,
    leftOut: ['VR5', 'ALTI', 'BT', 'DISV', 'ECHO', 'RAWALTI', 'ALTISTART', 'ALTIEND', 'HR5'],
  },
})
/**
 * Notes on entries that a family's dictionary lacks do no harm, because documentFamily goes
 * through the dictionary and not through the notes.
 */
export const welm2CommandReference = documentFamily(welm2Family, orvexNotes)
export const horizontalProfiler2DCommandReference = documentFamily(horizontalProfiler2DFamily, orvexNotes)
export const veyraCommandReference = documentFamily(veyraFamily, orvexNotes)
/**
 * Puts one more entry straight after boardConfig; flatMap lets a single entry become two.
 */
export const dvlCommandReference = documentFamily(dvlFamily, orvexNotes).flatMap(entry =>
  entry.id === 'boardConfig' ? [entry, wakeProcessor] : [entry],
)
/**
 * These notes stand alone: nothing from orvexNotes is merged in, so a change there doesn't reach
 * this family.
 */
export const drusselCommandReference = documentFamily(drusselFamily, {
  ...drusselActions,
  ...drusselReadOuts,
  ...drusselSettings,
})

/** The Pellix2 and the first generation have none. */
export const commandReferences: Partial<Record<FamilyId, readonly CommandReferenceEntry[]>> = {
  ondrel2: ondrel2CommandReference,
  welm2: welm2CommandReference,
  horizontalProfiler2D: horizontalProfiler2DCommandReference,
  drussel: drusselCommandReference,
  veyra: veyraCommandReference,
  dvl: dvlCommandReference,
}
