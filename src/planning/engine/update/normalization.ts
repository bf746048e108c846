/*
 * Derives bounds before it applies them. Limits come from the snapshot, the modules and
 * neighbouring fields, and only then is a value pulled between them. The functions write into the
 * document's own fields and return nothing, so their order carries the data: a later bound reads
 * values that an earlier step has already settled. It is the last group of rules in a pass; when a
 * value moves here, the next pass lets the earlier rules derive from it again.
 */
import { profileEnd } from '@/instruments/planning-types/helpers'
import { isPellixModel } from '@/instruments/planning-types/predicates'
import type { AverageSettings, BurstHrSettings, BurstSettings } from '../../document/deployment'
import { wholePart } from '../../document/rounding'
import { hasAverageLimits, hasSyncSupport, limitMax } from '../../document/snapshot'
import { averagePing } from '../../performance/module-inputs'
import type { EngineContext } from '../engine-context'
import {
  boundWithinLimit,
  chooseNearest,
  keepOptions,
  normalizeField,
  normalizeFields,
  restoreLimit,
} from '../field-rules'
import { allowedAveragePings, allowedBurstPings, normalizePings } from '../pings'
import { maxProfilingRange, type ProfileSection } from '../ranges'
import { maxWaveFrequency } from '../waves'
import { farthestEndForLag, shortestPulseLag } from './profile-defaults'

/** Where the instrument names no limit. */
const mostCells = 256
/** In Hz: the oxygen sensor can't follow a faster burst. */
const maxOxygenRate = 4
/** In s: the instrument's wave processing takes this much of a burst, and needs this long an interval for it. */
const processedBurst = { duration: 1024, minInterval: 1200 }

/** Sets the bounds that depend on other fields and on the modules, and brings every field within its own. */
export function normalizeDocument(context: EngineContext): void {
  const { document } = context
  const { instrument, application, environment } = document.context
  normalizeFields(instrument.modem.deviceId, environment.soundVelocity, environment.salinity)
  normalizeFields(document.context.length, environment.mountingDepth, environment.profileRange, environment.tidalRange)
  // With the sensor off, its id is left as it is, even out of range.
  if (instrument.externalSensorA.enable.value) normalizeField(instrument.externalSensorA.id)
  normalizeAverage(context)
  normalizeBurst(context)
  normalizeBurstHr(context)
  normalizeWaveProcessing(context)
  if (application.echosounder.value) normalizeFields(...Object.values(document.settings.echosounder))
  normalizeField(document.comments)
}

function normalizeAverage(context: EngineContext) {
  const { document, snapshot, modules } = context
  // Without average limits in the snapshot there is nothing to bound by, and the average keeps its
  // values as they are.
  if (!hasAverageLimits(snapshot)) return
  const { average } = document.settings
  normalizeFields(average.velocityRange, average.numBeams, average.zCellSettings.velocityRange)
  // The shortest interval hangs on the frequency and on the average's ping, so it is worked out
  // anew in each pass and set as the bound before the interval itself is normalized.
  const min = modules.calcMinAI(document.context.instrument.frequency.value, ...averagePing(document))
  boundWithinLimit(average.averageInterval, { min }, snapshot, 'avg', 'averageInterval')
  normalizeField(average.averageInterval)
  normalizePings(average, allowedAveragePings(context))
  normalizeProfile(context, average, 'avg')
  normalizeFields(average.powerLevel, average.measurementInterval, average.coordinateSystem, average.dataFormat)
  const { cellSize, blankingDistance, powerLevel } = average.zCellSettings
  normalizeFields(average.telemetrySettings.correlationThreshold, cellSize, blankingDistance, powerLevel)
}

function normalizeBurst(context: EngineContext) {
  const { burst } = context.document.settings
  const isPellix = isPellixModel(context.document.context.instrument)
  if (isPellix) {
    // The rates must be narrowed before chooseNearest runs below, or it could pick one that the
    // sensor can't follow.
    limitPellixSamplingRate(context)
    normalizeFields(burst.duration, burst.extendedVelocityRange)
    chooseNearest(burst.samplingRate, burst.velocityRange, burst.transmitLength, burst.receiveLength)
  }
  normalizePings(burst, allowedBurstPings(context))
  normalizeFields(burst.powerLevel, burst.samplingRate)
  if (!isPellix) {
    normalizeFields(burst.numSamples, burst.velocityRange, burst.numBeams)
    normalizeProfile(context, burst, 'burst')
    // Has to come before the measurement interval is normalized below, as it sets the minimum that
    // the interval is then raised to.
    makeRoomForBurst(context)
  }
  const { telemetrySettings: telemetry, telemetryAhrsSettings: ahrsTelemetry } = burst
  normalizeFields(burst.measurementInterval, burst.coordinateSystem, burst.dataFormat)
  normalizeFields(telemetry.serialOutput, telemetry.fileOutput, telemetry.numSamples)
  normalizeFields(ahrsTelemetry.serialOutput, ahrsTelemetry.fileOutput)
}

function limitPellixSamplingRate({ document, snapshot }: EngineContext) {
  const { enable, type } = document.context.instrument.externalSensorA
  const { samplingRate } = document.settings.burst
  if (enable.value && type.value === 'AQUAPHOX') {
    keepOptions(samplingRate, rate => Number(rate) <= maxOxygenRate)
    // The value is capped along with the options: 8 Hz becomes 4, while 2 Hz stays.
    samplingRate.value = Math.min(samplingRate.value, maxOxygenRate)
  } else if (hasSyncSupport(snapshot)) {
    // Brings back the rates that the sensor took away, once it is off or of another type.
    restoreLimit(samplingRate, snapshot, 'velocity', 'samplingRate')
  }
}

function makeRoomForBurst({ document: { context, settings }, snapshot }: EngineContext) {
  const { continuous, samplingRate, numSamples, measurementInterval } = settings.burst
  // The room that an earlier burst needed must not bound this one, which may have come from a file.
  measurementInterval.min = 1
  restoreLimit(measurementInterval, snapshot, 'plan', 'burstInterval')
  // A continuous burst needs no room. The negated comparison also catches a rate of 0 or NaN,
  // which would spoil the division below.
  if (continuous.value || !(samplingRate.value > 0)) return
  // 1024 samples at 4 Hz take 256 s, so an interval of 10 rises to 256. A part of a second counts
  // as a whole one. The larger minimum wins, so a burst of 2 samples still keeps to the
  // instrument's own shortest interval.
  measurementInterval.min = Math.max(measurementInterval.min, Math.ceil(numSamples.value / samplingRate.value))
  if (!context.application.waveProcessing.value) return
  // At 2 Hz this gives 1024 * 2 = 2048 samples, in place of the count that was bounded earlier in
  // the pass.
  numSamples.value = processedBurst.duration * samplingRate.value
  measurementInterval.min = processedBurst.minInterval
}

function normalizeBurstHr(context: EngineContext) {
  const { burstHR } = context.document.settings
  // The end comes first, since the shortest lag follows from it. With a longest lag of 8 the end
  // stops at 7.9, and the shortest lag is then 8 too: the bounds meet but don't cross.
  normalizeProfile(context, burstHR, 'burstHR', farthestEndForLag(burstHR))
  boundWithinLimit(burstHR.pulseLag, { min: shortestPulseLag(burstHR) }, context.snapshot, 'burstHR', 'pulseLag')
  normalizeFields(burstHR.powerLevel, burstHR.pulseLag, burstHR.pulseLag5)
}

/** A profile has at least two cells, and ends within the head's range. */
function normalizeProfile(
  context: EngineContext,
  profile: AverageSettings | BurstSettings | BurstHrSettings,
  section: ProfileSection,
  farthestEnd = Infinity,
) {
  const { profileStart: start, profileEnd: end, cellSize, blankingDistance, numCells } = profile
  const maxRange = maxProfilingRange(context, section)
  // The profile starts where the blanking ends, so both share the same bounds.
  start.min = blankingDistance.min
  start.max = blankingDistance.max
  normalizeFields(start, cellSize, blankingDistance)
  end.min = profileEnd(start.value, 2, cellSize.value)
  // Rounded to one decimal, so 20.26 becomes 20.3. Without a known range the maximum stays as it
  // was.
  if (maxRange > 0) end.max = Math.round((maxRange + Number.EPSILON) * 10) / 10
  // Only the high-resolution burst passes a farthest end; for the others Infinity changes nothing.
  if (end.max !== undefined) end.max = Math.min(end.max, farthestEnd)
  normalizeField(end)

  if (maxRange > 0 && cellSize.value > 0) {
    restoreLimit(numCells, context.snapshot, section, 'numCells')
    // From the blanking, for the cells of a wave burst begin higher up than its profile says.
    const fitting = wholePart((Math.min(maxRange, end.max!) - blankingDistance.value) / cellSize.value)
    // Cells of 0.1 from a blanking of 0.4 to a range of 12 give room for 116. One cell is left
    // even where the blanking reaches beyond the range and the count comes out negative. The
    // maximum of the end is set by now, because the range is positive here.
    numCells.max = Math.max(1, Math.min(limitMax(context.snapshot, section, 'numCells') ?? mostCells, fitting))
  }
  normalizeField(numCells)
}

function normalizeWaveProcessing({ document, snapshot }: EngineContext) {
  const { mountingHeight, bandSeparationFrequency, frequencyStart, frequencyStep, frequencyEnd } =
    document.settings.waveProcessing
  // Both ends of the band share this maximum. The start is settled first, because it becomes the
  // minimum of the end: with a maximum of 0.49, a start of 0.86 drops to 0.49 and the end can only
  // be 0.49 as well.
  const max = maxWaveFrequency(document)
  boundWithinLimit(frequencyStart, { max }, snapshot, 'waveProcessing', 'frequencyStart')
  normalizeFields(mountingHeight, bandSeparationFrequency, frequencyStart, frequencyStep)
  boundWithinLimit(frequencyEnd, { min: frequencyStart.value, max }, snapshot, 'waveProcessing', 'frequencyEnd')
  normalizeField(frequencyEnd)
}
