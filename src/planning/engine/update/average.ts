/*
 * Recomputes the average measurement's settings after a change, and holds the profile and z-cell
 * rules that can be applied to other settings too. `updateAverage` first settles the flags and the
 * cells, then restores the interval limits and tightens one of them, then counts the pings, and
 * brings the z-cell in line at the end. A snapshot without average limits leaves all of this
 * untouched.
 */
import { profileCellCount } from '@/instruments/planning-types/helpers'
import { isCurrentMeterModel, isZCellModel } from '@/instruments/planning-types/predicates'
import type { AverageSettings, BurstHrSettings, BurstSettings, Deployment } from '../../document/deployment'
import { hasAverageLimits } from '../../document/snapshot'
import { averagePing, bandwidthValue, reception, wantedPrecision } from '../../performance/module-inputs'
import type { EngineContext } from '../engine-context'
import { restoreLimit, setRequired } from '../field-rules'
import { allowedAveragePings, pingsForLoad } from '../pings'
import { isUpLooking } from '../ranges'

export function updateAverage(context: EngineContext): void {
  const { document, snapshot } = context
  if (!hasAverageLimits(snapshot)) return
  const { average } = document.settings
  updateProfileFlags(document, average)
  if (isCurrentMeterModel(document.context.instrument)) average.numCells.value = 1
  else followProfile(average)

  // Both limits are restored before the cap is applied. `limitAverageInterval` can only lower the
  // maximum, so without a restore it would stay at the shortest interval chosen so far.
  restoreLimit(average.measurementInterval, snapshot, 'plan', 'profileInterval')
  restoreLimit(average.averageInterval, snapshot, 'avg', 'averageInterval')
  limitAverageInterval(average)
  average.numPings.value = countPings(context)
  // A load has to be given only when it isn't worked out automatically.
  average.measurementLoad.required = !average.autoMeasurementLoad.value
  updateZCell(context)
}

/** With high resolution the geometry and the power are those of its own settings. */
export function updateProfileFlags({ context }: Deployment, profile: AverageSettings | BurstSettings): void {
  const isCurrentMeter = isCurrentMeterModel(context.instrument)
  const isPlain = !context.application.highResolution.value
  // A current meter has no profile to lay out, so its blanking is asked for directly. For other
  // models the blanking isn't asked for, because `followProfile` takes it from the start of the
  // profile.
  profile.blankingDistance.required = isCurrentMeter
  setRequired(!isCurrentMeter && isPlain, profile.cellSize, profile.profileStart, profile.profileEnd)
  profile.powerLevel.required = isPlain
}

/** The user says where the profile begins and ends; the instrument is told blanking and cells. */
export function followProfile(profile: AverageSettings | BurstSettings | BurstHrSettings): void {
  const { profileStart, profileEnd, cellSize } = profile
  // Written as a negation so that NaN is refused along with zero and negative sizes. The cell
  // count and the blanking then keep their former values.
  if (!(cellSize.value > 0)) return
  profile.numCells.value = profileCellCount(profileEnd.value, profileStart.value, cellSize.value)
  profile.blankingDistance.value = profileStart.value
}

/** An average can't outlast its measurement interval. */
export function limitAverageInterval({ averageInterval, measurementInterval }: AverageSettings): void {
  // With a maximum of 300 and a measurement interval of 120 the new maximum is 120; a field
  // without a maximum takes the interval itself. Only the limit changes here, not the chosen
  // average interval.
  averageInterval.max = Math.min(averageInterval.max ?? Number.MAX_SAFE_INTEGER, measurementInterval.value)
}

export const usesZCell = ({ context }: Deployment) =>
  isZCellModel(context.instrument) && context.application.zCell.value

export function updateZCellFlags({ document }: EngineContext): void {
  const { powerLevel, blankingDistance, cellSize } = document.settings.average.zCellSettings
  setRequired(usesZCell(document), powerLevel, blankingDistance, cellSize)
}

function updateZCell(context: EngineContext) {
  const { zCell, zCellSettings, powerLevel } = context.document.settings.average
  updateZCellFlags(context)
  zCell.value = usesZCell(context.document)
  // Six below the profile's own level, but not under -20: -10 gives -16, while -18 gives -20. When
  // the z-cell is off, its level stays as it was.
  if (zCell.value) zCellSettings.powerLevel.value = Math.max(powerLevel.value - 6, -20)
}

function countPings(context: EngineContext): number {
  const { document, modules } = context
  const { frequency, headType } = document.context.instrument
  const { average } = document.settings
  const interval = average.averageInterval.value
  // An automatic load takes the ping count from the wanted precision, given the interval, cell
  // size, velocity range and reception. `measurementLoad` plays no part in that case.
  if (average.autoMeasurementLoad.value) {
    const heard = reception(bandwidthValue(average.bandwidthSelection.value), frequency.value, average.numBeams.value)
    const [cellSize, velocityRange] = [average.cellSize.value, average.velocityRange.value]
    return modules.calcNpings(interval, cellSize, velocityRange, wantedPrecision, ...heard, headType.value)
  }
  // The callback translates a load into a ping count with the other inputs held fixed, so
  // `pingsForLoad` can match a load with the allowed counts.
  return pingsForLoad(average.measurementLoad.value, allowedAveragePings(context), load =>
    modules.nPingsAvgMeasLoad(load, frequency.value, interval, ...averagePing(document), isUpLooking(document)),
  )
}
