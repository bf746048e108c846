/*
 * Fills in a starting profile for the average, the burst and the high-resolution burst, from the
 * range to be covered, the mounting and the waves. It runs only when defaults come back, after the
 * environment is settled and before normalization bounds what it wrote. Cells are counted first
 * and the end of the profile follows from them; the pulse lag in turn follows from that end. The
 * two lag helpers also serve normalization, so defaults and bounds keep the same margin.
 */
import { MountingType, WaterRegion, WaveClimate } from '@/instruments/planning-types/enumerations'
import { decimalPlaces, profileCellCount, profileEnd } from '@/instruments/planning-types/helpers'
import {
  isCurrentMeterModel,
  isDeepWaterModel,
  isPellixModel,
  isWaveCapableOndrel2,
} from '@/instruments/planning-types/predicates'
import type { AverageSettings, BurstHrSettings, BurstSettings, Deployment } from '../../document/deployment'
import type { DeploymentField } from '../../document/field'
import { roundTo } from '../../document/rounding'
import type { EngineContext } from '../engine-context'
import { desiredRange } from '../ranges'
import { maxWaveFrequency } from '../waves'

/** The one cell in which an Ondrel2 measures waves, by its frequency in kHz. */
const waveCells: Partial<Record<number, { cellSize: number; blanking: number }>> = {
  2000: { cellSize: 1, blanking: 0.2 },
  1000: { cellSize: 2, blanking: 0.4 },
  600: { cellSize: 4, blanking: 0.5 },
  400: { cellSize: 4, blanking: 1 },
}

/** Geometry, velocity range and power level as the environment asks for them. */
export function setProfileDefaults({ document }: EngineContext): void {
  setAverageProfileDefaults(document)
  setBurstProfileDefaults(document)
  setBurstHrProfileDefaults(document)
  limitWaveFrequencyEnd(document)
}

/** In m: the two pulses must be further apart than the profile is long. */
const lagMargin = 0.1

/**
 * An end of 3.456 asks for a lag of 3.556, rounded to 3.56.
 */
export const shortestPulseLag = ({ profileEnd }: BurstHrSettings) => roundTo(profileEnd.value + lagMargin, 2)

/**
 * The reverse of the shortest lag: a longest lag of 8 lets the profile end at 7.9. A lag with no
 * maximum counts as endless.
 */
export const farthestEndForLag = ({ pulseLag }: BurstHrSettings) => roundTo((pulseLag.max ?? Infinity) - lagMargin, 2)

function setAverageProfileDefaults(document: Deployment) {
  const { instrument, environment } = document.context
  const { average } = document.settings
  coverRange(document, average, isCurrentMeterModel(instrument))
  const isCalm = isDeepWaterModel(instrument) && environment.mounting.value === MountingType.FixedFrame
  // Strong waves outrank the rest, then comes the calm of a deep-water model on a fixed frame;
  // only after these does the mounting decide.
  average.velocityRange.value = hasStrongWaves(document) ? 5 : isCalm ? 1 : velocityRangeOfMounting(document)
  setPowerLevel(document, average.powerLevel)
}

function setBurstProfileDefaults(document: Deployment) {
  const { instrument } = document.context
  const { burst } = document.settings
  const isCurrentMeter = isCurrentMeterModel(instrument)
  coverRange(document, burst, isCurrentMeter || isWaveCapableOndrel2(instrument))
  const waveCell = !isCurrentMeter && isWaveCapableOndrel2(instrument) && waveCells[instrument.frequency.value]
  // Comes after coverRange, which works with the former values. At 1000 kHz the cell becomes 2
  // with a blanking of 0.4; a frequency that the table lacks changes nothing.
  if (waveCell) [burst.cellSize.value, burst.blankingDistance.value] = [waveCell.cellSize, waveCell.blanking]
  burst.continuous.value = false
  // Strong waves set 5 for a Pellix2 too. In other seas its range is left alone.
  if (hasStrongWaves(document)) burst.velocityRange.value = 5
  else if (!isPellixModel(instrument)) burst.velocityRange.value = velocityRangeOfMounting(document)
  setPowerLevel(document, burst.powerLevel)
}

function setBurstHrProfileDefaults(document: Deployment) {
  const { burstHR } = document.settings
  coverRange(document, burstHR, false)
  // Must follow coverRange, which has just moved the end that the lag is measured from.
  burstHR.pulseLag.value = shortestPulseLag(burstHR)
}

function limitWaveFrequencyEnd(document: Deployment) {
  const { frequencyEnd } = document.settings.waveProcessing
  // Only ever lowers the end; one below the maximum stays.
  frequencyEnd.value = Math.min(frequencyEnd.value, maxWaveFrequency(document))
}

function coverRange(
  document: Deployment,
  profile: AverageSettings | BurstSettings | BurstHrSettings,
  isOneCell: boolean,
) {
  const [blanking, cellSize] = [profile.blankingDistance.value, profile.cellSize.value]
  // A cell size of 0 or less can't be divided by, so it counts as one cell.
  profile.numCells.value = isOneCell || cellSize <= 0 ? 1 : profileCellCount(desiredRange(document), blanking, cellSize)
  const decimals = decimalPlaces(profile.cellSize.min)
  // The step is one unit in the last decimal of the smallest size: a minimum of 0.2 gives steps of
  // 0.1.
  profile.cellSize.step = roundTo(10 ** -decimals, decimals)
  profile.profileStart.value = blanking
  // Taken from the whole cells and not from the desired range, so that start, size, count and end
  // agree.
  profile.profileEnd.value = profileEnd(blanking, profile.numCells.value, cellSize)
}

const hasStrongWaves = ({ context }: Deployment) => context.environment.waveClimate.value === WaveClimate.StrongWaves

const velocityRangeOfMounting = ({ context }: Deployment) =>
  context.environment.mounting.value === MountingType.SurfaceBuoy ? 5 : 2.5

/** Clear water needs all the power; a current meter, which looks no further than its one cell, saves some elsewhere. */
function setPowerLevel({ context: { instrument, environment } }: Deployment, powerLevel: DeploymentField<number>) {
  if (isPellixModel(instrument)) return
  const region = environment.geography.value
  // Arctic water asks for 0 from whichever model gets this far. Elsewhere only a current meter
  // that isn't for deep water is changed; others keep their level.
  if (region === WaterRegion.ArcticRegion) powerLevel.value = 0
  else if (isCurrentMeterModel(instrument) && !isDeepWaterModel(instrument)) {
    powerLevel.value = region === WaterRegion.DeepWater ? 0 : -6
  }
}
