import { isPellixModel } from '@/instruments/planning-types/predicates'
import { MultiplexorSelection } from '@/records/orvex/multiplexor-selection'
import type { AverageSettings, BurstSettings } from '../document/deployment'
import { roundTo } from '../document/rounding'
import { configuredValue, limitMax } from '../document/snapshot'
import { averagePing } from '../performance/module-inputs'
import type { EngineContext } from './engine-context'
import { normalizeField } from './field-rules'
import { isUpLooking } from './ranges'

/** The measurement load is the share of the possible pings that are made. */

export function measurementLoadPercent(pings: number, maxPings: number): number {
  const percent = maxPings > 100 ? 0.1 * Math.round((1000 * pings) / maxPings) : Math.round((100 * pings) / maxPings)
  return roundTo(percent, 2)
}

export const measurementLoadStep = (maxPings: number) => (maxPings > 100 ? 0.1 : 1)

export function maxAveragePings({ document, snapshot, modules }: EngineContext): number {
  if (snapshot.config.avg === undefined) return 0
  const { instrument } = document.context
  const { average } = document.settings
  const isInSequence = configuredValue(snapshot, 'avg', 'multiplexorSelection') === MultiplexorSelection.BeamsInSequence
  const ping = averagePing(document, Number(isInSequence))
  return modules.calcMaxPingsAI(
    instrument.frequency.value,
    average.averageInterval.value,
    ...ping,
    isUpLooking(document),
  )
}

export function maxBurstPings({ document, modules }: EngineContext): number {
  const { instrument, application } = document.context
  const { burst, burstHR } = document.settings
  const isFine = application.highResolution.value
  const modes = [!isFine, burst.altimeter.value, false, isFine, false, burstHR.extendedVelocityRange.value, 0]
  const { frequency } = instrument
  return Math.max(
    1,
    modules.calcMaxPingsBurst(frequency.value, burst.samplingRate.value, burst.numBeams.value, ...modes),
  )
}

/** The pings of a load of 100 %: those that fit and that the instrument allows. */
export function allowedAveragePings(context: EngineContext): number {
  return Math.max(1, Math.min(maxAveragePings(context), limitMax(context.snapshot, 'avg', 'numPings') ?? Infinity))
}

export function allowedBurstPings(context: EngineContext): number {
  const { document, snapshot, modules } = context
  if (!isPellixModel(document.context.instrument)) {
    return Math.min(maxBurstPings(context), limitMax(snapshot, 'burst', 'numPings') ?? Infinity)
  }
  const { samplingRate, velocityRange } = document.settings.burst
  const fitting = modules.getPellixMaxPings(samplingRate.value, velocityRange.value, true)
  return Math.min(fitting, limitMax(snapshot, 'velocity', 'numberOfPings') ?? Infinity)
}

/**
 * The pings of a load, where the modules would count more pings for 100 % than are `allowed`. The way back from pings
 * to load goes by `allowed`: with two different maxima the load would climb at every update.
 */
export function pingsForLoad(load: number, allowed: number, countPings: (load: number) => number): number {
  const atFullLoad = countPings(100)
  return countPings(atFullLoad > allowed ? (load * allowed) / atFullLoad : load)
}

export function boundPings({ numPings, measurementLoad }: AverageSettings | BurstSettings, allowed: number): void {
  numPings.max = allowed
  measurementLoad.step = measurementLoadStep(allowed)
}

/** Bounds the pings, and makes the load tell what they are now. */
export function normalizePings(measurement: AverageSettings | BurstSettings, allowed: number): void {
  const { numPings, measurementLoad } = measurement
  boundPings(measurement, allowed)
  normalizeField(numPings)
  measurementLoad.value = allowed > 0 ? measurementLoadPercent(numPings.value, allowed) : 0
  normalizeField(measurementLoad)
}
