/*
 * Derives the surroundings of a plan from the instrument's model, its configured range and its
 * sound velocity. Model predicates choose mounting, geography and orientation, and they decide
 * which of these the user has to state. The instrument and application groups must be filled
 * before, since the predicates read the one and the range depends on the other's high-resolution
 * flag.
 */
import { MountingType, SoundVelocityMode, WaterRegion, WaveClimate } from '@/instruments/planning-types/enumerations'
import {
  isCurrentMeterModel,
  isDeepWaterModel,
  isPellixModel,
  isWaveCapableOndrel2,
  supportsWaveMeasurements,
} from '@/instruments/planning-types/predicates'
import { configuredNumber } from '../../document/snapshot'
import type { EngineContext } from '../engine-context'
import { setRequired, takeFromInstrument } from '../field-rules'
import { setRangeFromConfig } from '../ranges'
import { updateRangeFlags, updateSoundVelocityFlags, usualOrientation } from '../update/environment'
import { usualTide } from '../wave-geometry'

/** The surroundings that the instrument's settings suggest. */
export function initEnvironmentContext(context: EngineContext): void {
  const { instrument, application, environment } = context.document.context
  const { mounting, geography, orientation, waveClimate, tidalRange } = environment
  const [isPellix, isDeepWater] = [isPellixModel(instrument), isDeepWaterModel(instrument)]
  initWater(context)
  setRangeFromConfig(context, application.highResolution.value)

  // The mounting and the water that go with the default velocity range and power level.
  mounting.value = isDeepWater ? MountingType.SubsurfaceBuoy : MountingType.FixedFrame
  mounting.required = isDeepWater && !isPellix
  geography.required = !isDeepWater && !isPellix
  // Only a current meter that is neither a deep water nor a Pellix model starts in deep water;
  // where the field is not required it holds open ocean.
  geography.value =
    geography.required && isCurrentMeterModel(instrument) ? WaterRegion.DeepWater : WaterRegion.OpenOcean

  orientation.value = usualOrientation(instrument)
  orientation.required = !isCurrentMeterModel(instrument)
  updateRangeFlags(context)
  waveClimate.value = WaveClimate.NormalWaves
  tidalRange.value = usualTide
  setRequired(supportsWaveMeasurements(instrument) && !isWaveCapableOndrel2(instrument), waveClimate, tidalRange)
}

function initWater(context: EngineContext) {
  const { document, snapshot } = context
  const { soundVelocityType, soundVelocity, salinity } = document.context.environment
  const configured = configuredNumber(snapshot, 'plan', 'soundVelocity')
  takeFromInstrument(snapshot, 'plan', { soundVelocity, salinity })
  // To the instrument, 0 means that it works the speed out itself.
  soundVelocityType.value = configured === 0 ? SoundVelocityMode.Measured : SoundVelocityMode.Fixed
  // Both 0 and a missing value fall back to 1500, but only 0 selects the measured mode: a
  // configured 1480 stays 1480 and is fixed.
  soundVelocity.value = configured || 1500
  updateSoundVelocityFlags(context)
}
