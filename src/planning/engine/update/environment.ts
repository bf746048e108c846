/*
 * Gives a plan its starting environment and then keeps the choices of water, mounting and
 * orientation within what the instrument and its measurements allow. `updateEnvironmentChoices`
 * runs in order of dependence: the mounting narrows the orientation, so it is settled first, and
 * the range flags, which depend on looking up or not, come last. The lists of mountings and
 * orientations are rebuilt in full before they are narrowed, so a choice ruled out earlier can
 * return.
 */
import {
  LookingDirection,
  MountingType,
  SoundVelocityMode,
  WaterRegion,
  WaveClimate,
} from '@/instruments/planning-types/enumerations'
import { toOptions } from '@/instruments/planning-types/helpers'
import {
  isCurrentMeterModel,
  isDeepWaterModel,
  isProfilerModel,
  isWaveCapableOndrel2,
  supportsWaveMeasurements,
} from '@/instruments/planning-types/predicates'
import type { Deployment, InstrumentGroup } from '../../document/deployment'
import type { EngineContext } from '../engine-context'
import { isAmongOptions, keepOptions, removeOptions, setRequired } from '../field-rules'
import { isUpLooking, setRangeFromConfig } from '../ranges'
import { setSiteFromAltimeter, usualTide } from '../wave-geometry'

export const usualOrientation = ({ type }: InstrumentGroup) =>
  type.value === 'horizontalProfiler2D' ? LookingDirection.SideLooking : LookingDirection.UpLooking

export function setEnvironmentDefaults(context: EngineContext): void {
  const { instrument, application, environment } = context.document.context
  environment.soundVelocityType.value = SoundVelocityMode.Measured
  environment.soundVelocity.value = 1500
  environment.salinity.value = 35
  environment.orientation.value = usualOrientation(instrument)
  setRangeFromConfig(context, application.highResolution.value)
  setSiteFromAltimeter(context)
  environment.mounting.value = MountingType.FixedFrame
  const region = isDeepWaterModel(instrument) ? WaterRegion.DeepWater : WaterRegion.OpenOcean
  environment.geography.value = region
  // Offers either deep water or open ocean, whichever suits the model, between the coastal and the
  // arctic choice. For a deep water model `updateEnvironmentChoices` also removes the coastal one.
  environment.geography.options = toOptions([WaterRegion.CoastalWater, region, WaterRegion.ArcticRegion])
  environment.waveClimate.value = WaveClimate.NormalWaves
  environment.tidalRange.value = usualTide
}

/** How this instrument can be mounted for these measurements, and what must be known of the water. */
export function updateEnvironmentChoices(context: EngineContext): void {
  const { document } = context
  const { instrument, application, environment } = document.context
  // A wave choice counts only if the instrument supports waves, so a leftover flag doesn't
  // restrict the mounting.
  const hasWaves = supportsWaveMeasurements(instrument) && application.waveMeasurements.value
  updateSoundVelocityFlags(context)
  // The wave climate and the tide are asked for only when waves are measured, and not for a
  // wave-capable Ondrel2.
  setRequired(hasWaves && !isWaveCapableOndrel2(instrument), environment.waveClimate, environment.tidalRange)
  if (isDeepWaterModel(instrument)) removeOptions(environment.geography, WaterRegion.CoastalWater)
  updateMountingChoices(document, hasWaves)
  updateOrientationChoices(document)
  updateRangeFlags(context)
}

export function updateSoundVelocityFlags({ document }: EngineContext): void {
  const { soundVelocityType, soundVelocity, salinity } = document.context.environment
  // Exactly one of the two is required: the sound velocity when it is fixed, and the salinity in
  // the other modes.
  soundVelocity.required = soundVelocityType.value === SoundVelocityMode.Fixed
  salinity.required = !soundVelocity.required
}

export function updateRangeFlags({ document }: EngineContext): void {
  const { instrument, environment } = document.context
  const hasProfile = !isCurrentMeterModel(instrument)
  // Looking up asks for the mounting depth, and other directions ask for the profile range, so the
  // two are never required together. A current meter needs no profile range, but an 'ondrel2' that
  // looks up still needs its depth.
  environment.profileRange.required = !isUpLooking(document) && hasProfile
  environment.mountingDepth.required = isUpLooking(document) && (hasProfile || instrument.type.value === 'ondrel2')
}

function updateMountingChoices({ context: { instrument, environment } }: Deployment, hasWaves: boolean) {
  const { mounting } = environment
  const type = instrument.type.value
  mounting.options = toOptions(Object.values(MountingType))
  // A surface buoy is ruled out for deep water models, and for 'ondrel2' and 'welm2' while they
  // measure waves.
  if (isDeepWaterModel(instrument) || (hasWaves && (type === 'ondrel2' || type === 'welm2'))) {
    removeOptions(mounting, MountingType.SurfaceBuoy)
  }
  if (type === 'welm2') removeOptions(mounting, MountingType.MooringLine)
  // A mounting that the rules above removed falls back to the fixed frame, which none of them
  // takes away.
  if (!isAmongOptions(mounting)) mounting.value = MountingType.FixedFrame
  if (type === 'horizontalProfiler2D') keepOptions(mounting, value => value === MountingType.FixedFrame)
}

function updateOrientationChoices({ context: { instrument, application, environment } }: Deployment) {
  const { orientation, mounting } = environment
  const type = instrument.type.value
  orientation.options = toOptions(Object.values(LookingDirection))
  if (type === 'welm2' || isProfilerModel(instrument)) removeOptions(orientation, LookingDirection.SideLooking)
  // Tests the wave flag directly, without asking whether the instrument supports waves as the
  // mounting rules do.
  if (application.waveMeasurements.value) removeOptions(orientation, LookingDirection.DownLooking)
  if (type === 'horizontalProfiler2D') orientation.required = false
  if (mounting.value === MountingType.SurfaceBuoy) {
    removeOptions(orientation, LookingDirection.UpLooking)
    // Needed before the general fallback below, which would answer a removed `UpLooking` with
    // `UpLooking` again.
    if (orientation.value === LookingDirection.UpLooking) orientation.value = LookingDirection.DownLooking
  }
  if (!isAmongOptions(orientation)) orientation.value = LookingDirection.UpLooking
}
