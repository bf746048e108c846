/*
 * Fills the burst, high-resolution burst and echosounder sections of a plan from the instrument.
 * `initBurstSettings` splits at once: Pellix models go to `initPellixBurstSettings`, which reads
 * sections such as velocity, ahrs and echo, while others share the profile and telemetry steps
 * with the average. Either path copies the configured values before it bounds or converts the
 * pings, as that step works on the copied number. `initBurstHrSettings` is called separately,
 * later in the reset.
 */
import { isPellixModel } from '@/instruments/planning-types/predicates'
import { configuredValue, hasAverageSupport, reportedLimit } from '../../document/snapshot'
import type { EngineContext } from '../engine-context'
import { labelDataFormats, takeFromInstrument, turnIntoChoice } from '../field-rules'
import { allowedBurstPings, boundPings, normalizePings } from '../pings'
import { maxBurstHrRange, maxBurstRange } from '../ranges'
import { updateBurstHrFlags } from '../update/burst'
import { updateBurstVelocityFlags } from '../update/pellix-burst'
import { waveSampleOptions } from '../waves'
import { initProfile, initProfileFlags, initTelemetry, removeForeignLegacyFormats } from './profile'

export function initBurstSettings(context: EngineContext, isVirtual: boolean): void {
  const { document, snapshot } = context
  const { burst } = document.settings
  if (isPellixModel(document.context.instrument)) return initPellixBurstSettings(context)
  initProfileFlags(context, burst)
  // Switched off before the check below, so it also holds for an instrument without averaging.
  burst.velocityRange.required = false
  if (!hasAverageSupport(snapshot)) return

  initProfile(context, burst, 'burst', maxBurstRange(snapshot))
  initSampling(context, isVirtual)
  const { numPings, velocityRange, numBeams, coordinateSystem, dataFormat } = burst
  takeFromInstrument(snapshot, 'burst', { numPings, velocityRange, numBeams, coordinateSystem, dataFormat })
  boundPings(burst, allowedBurstPings(context))
  labelDataFormats(dataFormat)

  // Instruments that can have a modem have no altimeter.
  const modemOutput = [snapshot, 'telemetryAvg', 'inductiveModemOutput'] as const
  // Either a reported limit or a configured value is enough to count as having a modem, and the
  // altimeter fields are then left at their defaults.
  if (reportedLimit(...modemOutput) === undefined && configuredValue(...modemOutput) === undefined) {
    const { altimeter, rawAltimeterRecording, altimeterStart, altimeterEnd } = burst
    takeFromInstrument(snapshot, 'burst', { altimeter, rawAltimeterRecording, altimeterStart, altimeterEnd })
  }
  initTelemetry(context, burst.telemetrySettings, 'telemetryBurst')
  removeForeignLegacyFormats(context, burst.telemetrySettings.dataFormat)
}

export function initBurstHrSettings(context: EngineContext): void {
  const { burstHR } = context.document.settings
  updateBurstHrFlags(context)
  initProfile(context, burstHR, 'burstHR', maxBurstHrRange(context.snapshot))
  takeFromInstrument(context.snapshot, 'burstHR', { pulseLag: burstHR.pulseLag })
}

function initSampling({ document, snapshot }: EngineContext, isVirtual: boolean) {
  const { numSamples, samplingRate, measurementInterval } = document.settings.burst
  takeFromInstrument(snapshot, 'burst', { numSamples, samplingRate })
  takeFromInstrument(snapshot, 'plan', { burstInterval: measurementInterval })
  // Has to follow the copying, because it replaces what was configured: 512 samples at 2 become
  // 1024 at 1.
  if (isVirtual) [numSamples.value, samplingRate.value] = [1024, 1]
  if (document.context.application.waveMeasurements.value) {
    numSamples.options = waveSampleOptions(document)
    numSamples.control = 'select'
  }
  // Runs for waves and for other bursts alike, so the sample count leaves this step without an
  // upper bound.
  delete numSamples.max
  turnIntoChoice(samplingRate)
}

function initPellixBurstSettings(context: EngineContext) {
  const { document, snapshot } = context
  const { burst, echosounder } = document.settings
  const { samplingRate, powerLevel, dataFormat, transmitLength, receiveLength, velocityRange, coordinateSystem } = burst
  updateBurstVelocityFlags(context)
  turnIntoChoice(samplingRate, transmitLength, receiveLength, velocityRange, burst.ahrsSettings.samplingRate)

  // The keys are the instrument's names and the values are the plan's fields, so `numberOfPings`
  // fills `numPings` and `bandwidth` fills `bandwidthSelection`.
  takeFromInstrument(snapshot, 'velocity', {
    ...{ samplingRate, powerLevel, dataFormat, transmitLength, receiveLength, velocityRange, coordinateSystem },
    numberOfPings: burst.numPings,
    bandwidth: burst.bandwidthSelection,
  })
  labelDataFormats(dataFormat)
  const { duration, measurementInterval, velocity, ahrs } = burst
  takeFromInstrument(snapshot, 'burst', { duration, measurementInterval, useVelocity: velocity, useAhrs: ahrs })
  takeFromInstrument(snapshot, 'ahrs', burst.ahrsSettings)
  // The instrument spells this one key with a small f; the rest of the echosounder's fields pass
  // under their own names.
  const { dataFormat: dataformat, ...sameNamed } = echosounder
  takeFromInstrument(snapshot, 'echo', { ...sameNamed, dataformat })
  // The ping count has to be read by now; a configured 96 gives a measurement load of 50 in the
  // reset test.
  normalizePings(burst, allowedBurstPings(context))

  const { telemetrySettings: telemetry } = burst
  initTelemetry(context, telemetry, 'telemetryVelocity')
  takeFromInstrument(snapshot, 'telemetryVelocity', {
    numberOfSamples: telemetry.numSamples,
    coordinateSystem: telemetry.coordinateSystem,
  })
  initTelemetry(context, burst.telemetryAhrsSettings, 'telemetryAhrs')
}
