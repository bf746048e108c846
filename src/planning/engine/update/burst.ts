/*
 * Recomputes the burst settings after a change, and separately those for high resolution.
 * `updateBurst` hands Pellix models to a routine of their own; for the others it sets the flags,
 * then the geometry, then the sampling along one of two routes, with waves or without, and counts
 * the pings last. The route without waves also undoes the locks and the list of choices that the
 * one with waves puts on the sample count, so a plan can switch between them.
 */
import {
  isCurrentMeterModel,
  isPellixModel,
  isWaveCapableOndrel2,
  supportsWaveMeasurements,
} from '@/instruments/planning-types/predicates'
import type { Deployment } from '../../document/deployment'
import { wholePart } from '../../document/rounding'
import { hasAverageSupport, limitMax } from '../../document/snapshot'
import { broadBandwidth, reception, wantedPrecision } from '../../performance/module-inputs'
import type { EngineContext } from '../engine-context'
import {
  keepOptions,
  lockAt,
  normalizeFields,
  restoreLimit,
  setReadonly,
  setRequired,
  turnIntoChoice,
} from '../field-rules'
import { allowedBurstPings, pingsForLoad } from '../pings'
import { desiredRange } from '../ranges'
import { waveGeometry } from '../wave-geometry'
import { waveSampleOptions } from '../waves'
import { followProfile, updateProfileFlags } from './average'
import { updatePellixBurst } from './pellix-burst'

/** In Hz: the instrument's own wave processing takes no more. */
const maxProcessedRate = 2

export function updateBurst(context: EngineContext): void {
  const { document, snapshot } = context
  const { instrument, application } = document.context
  if (isPellixModel(instrument)) return updatePellixBurst(context)
  const { burst, waveProcessing } = document.settings
  updateBurstFlags(document)
  updateGeometry(document)

  if (hasAverageSupport(snapshot)) {
    // What waves took from the choice of rates must not outlast them.
    delete burst.samplingRate.max
    restoreLimit(burst.samplingRate, snapshot, 'burst', 'samplingRate')
  }
  // The instrument setting mirrors the choice made for the application, so an edit of the setting
  // alone doesn't last.
  waveProcessing.enable.value = application.waveProcessing.value
  if (application.waveMeasurements.value) updateWaveSampling(context)
  else updatePlainSampling(context)
  // Counted after the sampling, because a count by load takes the sampling rate as an input.
  burst.numPings.value = countPings(context)
  burst.measurementLoad.required = !burst.autoMeasurementLoad.value
}

export function updateBurstHr(context: EngineContext): void {
  const { burstHR } = context.document.settings
  updateBurstHrFlags(context)
  // The option is the flag as a number: 1 with the extended velocity range, 0 without.
  burstHR.processingOption.value = Number(burstHR.extendedVelocityRange.value)
  burstHR.sideCorrelators.value = 6
  followProfile(burstHR)
}

export function updateBurstHrFlags({ document }: EngineContext): void {
  const { burstHR } = document.settings
  const { cellSize, profileStart, profileEnd, powerLevel, pulseLag } = burstHR
  setRequired(
    document.context.application.highResolution.value,
    cellSize,
    profileStart,
    profileEnd,
    powerLevel,
    pulseLag,
  )
  // These three are never asked for here: the first is derived from the third, and the second is
  // fixed.
  setRequired(false, burstHR.processingOption, burstHR.sideCorrelators, burstHR.extendedVelocityRange)
}

/** The method for moving instruments needs velocities that don't turn with them. */
export function updateWaveCoordinateSystem({ document: { settings } }: EngineContext): void {
  if (settings.waveProcessing.mode.value === 'SUV') settings.burst.coordinateSystem.value = 'ENU'
}

function updateBurstFlags(document: Deployment) {
  const { burst } = document.settings
  const { duration, samplingVolume, transmitLength, receiveLength, numPings, bandwidthSelection } = burst
  setRequired(false, duration, samplingVolume, transmitLength, receiveLength, numPings, bandwidthSelection)
  setRequired(false, burst.velocity, burst.ahrs, ...Object.values(burst.ahrsSettings))
  updateProfileFlags(document, burst)
  burst.dataFormat.required = !document.context.application.highResolution.value
  // A continuous burst has no sample count or interval that must be given; without waves,
  // `updatePlainSampling` fits both to each other.
  setRequired(!burst.continuous.value, burst.numSamples, burst.measurementInterval)
}

function updateGeometry(document: Deployment) {
  const { instrument } = document.context
  const { burst } = document.settings
  // Starts from off, so that an altimeter from an earlier state doesn't linger. `aimAtSurface` is
  // the one step below that turns it on, and the check at the end drops the altimeter fields if it
  // didn't run.
  burst.altimeter.value = false
  if (isCurrentMeterModel(instrument) || isWaveCapableOndrel2(instrument)) {
    burst.numCells.value = 1
  } else {
    // The order matters: `followProfile` puts the blanking at the start of the profile, and
    // `aimAtSurface` then replaces it with the one aimed at the surface.
    followProfile(burst)
    if (supportsWaveMeasurements(instrument)) aimAtSurface(document)
  }
  if (!burst.altimeter.value) setRequired(false, burst.rawAltimeterRecording, burst.altimeterStart, burst.altimeterEnd)
}

function aimAtSurface(document: Deployment) {
  const { burst } = document.settings
  // The desired range serves as the depth. The tide goes in as well, so a change of either moves
  // the blanking and the altimeter's window.
  const aimed = waveGeometry({ depth: desiredRange(document), tide: document.context.environment.tidalRange.value })
  burst.blankingDistance.value = aimed.blankingDistance
  burst.altimeter.value = true
  burst.rawAltimeterRecording.value = 1
  burst.altimeterStart.value = aimed.altimeterStart
  burst.altimeterEnd.value = aimed.altimeterEnd
  normalizeFields(burst.altimeterStart, burst.altimeterEnd)
}

function updateWaveSampling({ document, modules }: EngineContext) {
  const { instrument, application } = document.context
  const { burst, burstHR } = document.settings
  const { numSamples, samplingRate } = burst
  const [isFine, isProcessed] = [application.highResolution.value, application.waveProcessing.value]
  // These are positional arguments, so their order must match `calcMaxSRburst`. The first and the
  // fourth are opposites: exactly one of them is true.
  const modes = [!isFine, false, false, isFine, false, burstHR.extendedVelocityRange.value, 0, false]
  const possibleRate = modules.calcMaxSRburst(instrument.frequency.value, burst.numBeams.value, ...modes)
  // If the module allows 4 Hz and processing is on, the limit becomes 2 Hz, and a choice of 4 is
  // dropped while 1 and 2 stay. A possible rate below 2 Hz is kept as the limit.
  const maxRate = isProcessed ? Math.min(possibleRate, maxProcessedRate) : possibleRate
  keepOptions(samplingRate, rate => Number(rate) <= maxRate)
  samplingRate.max = maxRate

  // With waves the sample count is picked from a list and not typed. With processing on it can't
  // be changed by the user at all.
  turnIntoChoice(numSamples)
  numSamples.options = waveSampleOptions(document)
  numSamples.readonly = isProcessed
  // The lock puts `countPings` on its automatic branch; `updatePlainSampling` releases it again.
  if (['ondrel2', 'welm2'].includes(instrument.type.value)) lockAt(true, burst.autoMeasurementLoad)
}

function updatePlainSampling({ document, snapshot, modules }: EngineContext) {
  const { numSamples, samplingRate, measurementInterval, continuous, autoMeasurementLoad } = document.settings.burst
  // Takes back what the wave route left on these fields: the locks, the list of choices and the
  // limits.
  setReadonly(false, numSamples, autoMeasurementLoad)
  numSamples.control = 'input'
  restoreLimit(numSamples, snapshot, 'burst', 'numSamples')
  numSamples.min = 1
  // Without a limit in the snapshot, the interval and the rate alone decide the maximum below.
  const mostSamples = limitMax(snapshot, 'burst', 'numSamples') ?? Infinity
  // Bursts that follow each other without a gap can as well be shorter.
  if (continuous.value) {
    // With at most 4096 samples at 8 Hz a burst can last 512 seconds: an interval of 600 is
    // shortened to 512, while 300 stays. This must come before the maximum below, which uses the
    // shortened interval.
    measurementInterval.value = Math.min(measurementInterval.value, wholePart(mostSamples / samplingRate.value))
  }
  // As many samples as fit in the interval, with a started one counted: 10 seconds at 0.25 Hz give
  // 2.5 and so 3.
  numSamples.max = Math.min(Math.ceil(measurementInterval.value * samplingRate.value), mostSamples)
  if (continuous.value) {
    // A continuous burst takes its sample count from the module; otherwise the user's count
    // stands.
    numSamples.value = modules.calcMaxNSburst(measurementInterval.value, samplingRate.value, numSamples.value)
  }
}

function countPings(context: EngineContext): number {
  const { document, modules } = context
  const { frequency, headType } = document.context.instrument
  const { burst } = document.settings
  const beams = burst.numBeams.value
  if (burst.autoMeasurementLoad.value) {
    const heard = reception(broadBandwidth, frequency.value, beams)
    const [cellSize, velocityRange] = [burst.cellSize.value, burst.velocityRange.value]
    // The first argument is 0 here, where the count for an average passes its averaging interval.
    return modules.calcNpings(0, cellSize, velocityRange, wantedPrecision, ...heard, headType.value)
  }
  // The module takes this flag as a number: 1 for a plain burst, 0 with high resolution.
  const isPlain = Number(!document.context.application.highResolution.value)
  return pingsForLoad(burst.measurementLoad.value, allowedBurstPings(context), load =>
    modules.nPingsBurstMeasLoad(load, frequency.value, isPlain, burst.samplingRate.value, beams, false, false),
  )
}
