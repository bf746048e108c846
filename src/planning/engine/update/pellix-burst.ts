/*
 * Hides the profile fields that this burst doesn't use, settles its timing and ping count, and
 * then works from the velocity outwards to sensor, echo sounder and telemetry. The steps share the
 * burst's fields and run in a fixed order: whether velocity is on must be decided first, because
 * the flags of its settings and the lock on its telemetry read that value. A locked field gets its
 * value here as well, so whatever an edit or a file put there is overwritten.
 */
import { Bandwidth } from '@/instruments/planning-types/enumerations'
import { isDeepWaterModel } from '@/instruments/planning-types/predicates'
import type { BurstSettings, Deployment } from '../../document/deployment'
import { isDeveloperMode, isUserMode, type EngineContext } from '../engine-context'
import { setRequired } from '../field-rules'
import { allowedBurstPings } from '../pings'

/** The Pellix2's one burst: velocity, attitude and echo sounder. The software mode decides how much of it shows. */
export function updatePellixBurst(context: EngineContext): void {
  const { document } = context
  const { burst } = document.settings
  const { blankingDistance, profileStart, profileEnd, cellSize, numSamples, samplingVolume } = burst
  setRequired(false, blankingDistance, profileStart, profileEnd, cellSize, numSamples, samplingVolume)
  setRequired(false, burst.autoMeasurementLoad, burst.numPings)
  updateTiming(burst)
  const maxPings = allowedBurstPings(context)
  // The load is a percentage: 50 of at most 20 pings gives 10. The outer minimum holds a load
  // above 100 to the most pings allowed.
  burst.numPings.value = Math.min(Math.round((burst.measurementLoad.value * maxPings) / 100), maxPings)

  updateBurstVelocityFlags(context)
  updateVelocity(document)
  updateAttitudeSensor(document)
  updateEchosounderFlags(document)
  updateTelemetryChoices(document)
}

/** Only developers can have velocity and echo sounder at once. */
export function updateBurstVelocityFlags({ document }: EngineContext): void {
  const { velocity } = document.settings.burst
  velocity.required = isDeveloperMode(document)
  velocity.readonly = !velocity.required
  // Outside developer mode velocity is simply the opposite of the echo sounder, so choosing one
  // switches the other off. A developer's own choice is kept.
  if (velocity.readonly) velocity.value = !document.context.application.echosounder.value
}

function updateTiming({ continuous, measurementInterval, duration }: BurstSettings) {
  if (continuous.value) measurementInterval.value = duration.value = 60
  else duration.value = Math.min(duration.value, measurementInterval.value)
  setRequired(!continuous.value, measurementInterval, duration)
}

function updateVelocity(document: Deployment) {
  const { burst } = document.settings
  const { bandwidthSelection: bandwidth, receiveLength } = burst
  const isOn = burst.velocity.value
  const isDeepWater = isDeepWaterModel(document.context.instrument)
  setRequired(isOn, burst.measurementLoad, burst.samplingRate, burst.powerLevel)
  setRequired(isOn, burst.velocityRange, burst.coordinateSystem)
  setRequired(isOn && isDeveloperMode(document), burst.dataFormat, burst.transmitLength, receiveLength)

  bandwidth.required = isOn && !isUserMode(document)
  bandwidth.readonly = isUserMode(document)
  // A free choice stands as long as it is narrow or broad. A locked field, or one with some other
  // value, falls back to what suits the model.
  if (bandwidth.readonly || (bandwidth.value !== Bandwidth.Narrow && bandwidth.value !== Bandwidth.Broad)) {
    bandwidth.value = isDeepWater ? Bandwidth.Narrow : Bandwidth.Broad
  }
  receiveLength.readonly = isDeepWater
  if (isDeepWater) receiveLength.value = 16
}

function updateAttitudeSensor(document: Deployment) {
  const { ahrs, ahrsSettings, coordinateSystem, telemetrySettings } = document.settings.burst
  ahrs.required = isDeveloperMode(document)
  // Only a developer can switch the sensor off, so in other modes the branch for its absence below
  // is not reached.
  if (!ahrs.required) ahrs.value = true
  setRequired(ahrs.required && ahrs.value, ...Object.values(ahrsSettings))
  if (ahrs.value) {
    ahrsSettings.samplingRate.value = 0
    return
  }
  // Without the sensor the instrument doesn't know where east is.
  for (const field of [coordinateSystem, telemetrySettings.coordinateSystem]) {
    // Only ENU gives way; another system stays as chosen, in the recording and in the telemetry
    // alike.
    if (field.value === 'ENU') field.value = 'XYZ'
  }
}

function updateEchosounderFlags(document: Deployment) {
  const { powerLevel1, transmissionLenFreq1, pulseCompressionFreq1, channelFreq1, rawRecordingIntervalFreq1 } =
    document.settings.echosounder
  // The power level shows in every mode but the user's, the four settings below it to developers
  // alone.
  powerLevel1.required = !isUserMode(document)
  setRequired(isDeveloperMode(document), transmissionLenFreq1, pulseCompressionFreq1)
  setRequired(isDeveloperMode(document), channelFreq1, rawRecordingIntervalFreq1)
}

/** There is no velocity telemetry without velocity. */
function updateTelemetryChoices(document: Deployment) {
  const { velocity, telemetrySettings } = document.settings.burst
  const { enable } = telemetrySettings
  // Reads the velocity that updateBurstVelocityFlags has set, so it must run after it. Developers
  // may keep the telemetry on even then.
  enable.readonly = !isDeveloperMode(document) && !velocity.value
  if (enable.readonly) enable.value = false
}
