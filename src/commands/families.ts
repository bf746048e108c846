/*
 * Pairs a platform, a family id and a command table into one definition per instrument family,
 * built once at module load. The orvex families bring a table from a module of their own, while
 * the three tessel families share a single one.
 */
import { drusselCommands } from './drussel/commands'
import { dvlCommands } from './dvl'
import { horizontalProfiler2DCommands } from './horizontal-profiler-2d'
import { ondrel2Commands } from './ondrel2'
import { pellix2Commands } from './pellix2/commands'
import { tesselCommands } from './tessel'
import type { CommandEntry, FamilyDefinition, FamilyId, InstrumentPlatform } from './types'
import { veyraCommands } from './veyra'
import { welm2Commands } from './welm2'

export const pellix2Family = family('orvex', 'pellix2', pellix2Commands)
export const horizontalProfiler2DFamily = family('orvex', 'horizontalProfiler2D', horizontalProfiler2DCommands)
export const ondrel2Family = family('orvex', 'ondrel2', ondrel2Commands)
export const welm2Family = family('orvex', 'welm2', welm2Commands)
export const dvlFamily = family('orvex', 'dvl', dvlCommands)
export const veyraFamily = family('orvex', 'veyra', veyraCommands)
export const drusselFamily = family('orvex', 'drussel', drusselCommands)

/**
 * These three hold the same table object, so a change to it reaches all of them.
 */
export const pellixFamily = family('tessel', 'pellix', tesselCommands)
export const welmFamily = family('tessel', 'welm', tesselCommands)
export const ondrelFamily = family('tessel', 'ondrel', tesselCommands)

/**
 * Must stay a hoisted function declaration: the constants above call it before this point.
 */
function family(
  instrumentPlatform: InstrumentPlatform,
  id: FamilyId,
  functions: Readonly<Record<string, CommandEntry>>,
): FamilyDefinition {
  return { instrumentPlatform, family: id, variant: 'generic', functions }
}
