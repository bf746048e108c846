import { LookingDirection } from '@/instruments/planning-types/enumerations'
import { profileEnd } from '@/instruments/planning-types/helpers'
import type { Deployment } from '../document/deployment'
import { configuredNumber, hasAverageLimits, limitMax, type InstrumentSnapshot } from '../document/snapshot'
import type { EngineContext } from './engine-context'

/** How far profiles reach, in m. */

export type ProfileSection = 'avg' | 'burst' | 'burstHR'

const rangeParameters = { avg: 'averageProfilingRange', burst: 'burstProfilingRange', burstHR: 'burstHrProfilingRange' }

export const maxAverageRange = (snapshot: InstrumentSnapshot) => reachOfLimits(snapshot, 'avg') ?? 100

export const maxBurstRange = (snapshot: InstrumentSnapshot) => reachOfLimits(snapshot, 'burst') ?? 100

export function maxBurstHrRange(snapshot: InstrumentSnapshot): number | undefined {
  if (hasAverageLimits(snapshot) && snapshot.limits.burstHR === false) return reportedRange(snapshot, 'burstHR')
  return reachOfLimits(snapshot, 'burstHR') ?? 10
}

/** The longest profile that the head can measure; 0 when none is known. */
export function maxProfilingRange({ document, snapshot, modules }: EngineContext, section: ProfileSection): number {
  const range = modules.fGetMaxProfRange(document.context.instrument.frequency.value, section === 'burstHR')
  // The modules have one answer for average and burst, where the instrument has one for each.
  return Math.min(range, reportedRange(snapshot, section) ?? Infinity)
}

/** Where the profile ends that the instrument is set to. */
export function configuredProfileEnd(snapshot: InstrumentSnapshot, section: ProfileSection): number | undefined {
  return endOfCells(parameter => configuredNumber(snapshot, section, parameter))
}

/** Takes the instrument's profile for the depth of the water. */
export function setRangeFromConfig({ document, snapshot }: EngineContext, useHighResolution: boolean): void {
  const section = useHighResolution ? 'burstHR' : 'avg'
  const end = configuredProfileEnd(snapshot, section)
  if (end === undefined) return
  const { profileRange, mountingDepth } = document.context.environment
  if (configuredNumber(snapshot, section, 'numCells')! > 1) profileRange.value = end
  mountingDepth.value = end
}

export const isUpLooking = ({ context }: Deployment) =>
  context.environment.orientation.value === LookingDirection.UpLooking

/** The water that the user wants measured: up to the surface, or as far as they said. */
export function desiredRange(document: Deployment): number {
  const { mountingDepth, profileRange } = document.context.environment
  return isUpLooking(document) ? mountingDepth.value : profileRange.value
}

function reportedRange(snapshot: InstrumentSnapshot, section: ProfileSection): number | undefined {
  return limitMax(snapshot, 'misc', rangeParameters[section])
}

function reachOfLimits(snapshot: InstrumentSnapshot, section: ProfileSection): number | undefined {
  if (!hasAverageLimits(snapshot)) return undefined
  const ofCells = endOfCells(parameter => limitMax(snapshot, section, parameter))
  const known = [reportedRange(snapshot, section), ofCells].filter(range => range !== undefined)
  return known.length > 0 ? Math.min(...known) : undefined
}

function endOfCells(read: (parameter: string) => number | undefined): number | undefined {
  const [blanking, cells, cellSize] = ['blankingDistance', 'numCells', 'cellSize'].map(read)
  if (blanking === undefined || cells === undefined || cellSize === undefined) return undefined
  return profileEnd(blanking, cells, cellSize)
}
