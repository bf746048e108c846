/*
 * Answers a planner's questions about a profiler: how many pings fit, how precise they are, how
 * far they reach, and what the whole plan costs. Most answers follow directly from the arguments
 * through the acoustic functions. The totals are different: the setters fill a stored plan that
 * belongs to one module, and the totals turn its measurements into memory and power, so the
 * setters must run first. The Ondrel2's module wraps a profiler module and shares its stored plan.
 */
import { roundTo, wholePart } from '../../document/rounding'
import { broadBandwidth, narrowBandwidth } from '../module-inputs'
import type { AveragePing, OndrelModule, ProfilerModule } from '../module-interfaces'
import {
  coherentVelocityRange,
  echoTime,
  horizontalFactor,
  nearestHead,
  nominalRange,
  pingsAtLoad,
  pingsWithin,
  pingTime,
  pulseTime,
  singlePingPrecision,
  verticalFactor,
  waterDepth,
} from './acoustics'
import { generousRange, sharedTime } from './constants'
import { megabytesPerHour, milliwatts } from './consumption'
import { createStoredPlan } from './stored-plan'

/** Nothing is known of what these settings cost. */
const withoutEffect = () => undefined

/** Our own model of a profiler. Only the two totals read what was set. */
export function createProfilerModule(): ProfilerModule {
  const plan = createStoredPlan()
  return {
    // The shortest interval has to hold one ping, and is a whole number of seconds, at least 1.
    calcMinAI: (_frequency, ...ping) => Math.max(1, Math.ceil(timePerPing(ping))),
    calcMaxPingsAI: (_frequency, interval, ...ping) => pingsWithin(interval, timePerPing(ping)),
    nPingsAvgMeasLoad: (load, _frequency, interval, ...ping) =>
      pingsAtLoad(load, pingsWithin(interval, timePerPing(ping))),
    // The interval is stretched when its pings take longer than it lasts, and is never shortened.
    calcActualAI: (_frequency, interval, pings, ...ping) => Math.max(interval, roundTo(pings * timePerPing(ping), 2)),
    calcMaxNSburst: (interval, samplingRate) => wholePart(interval * samplingRate),
    calcMaxSRburst: frequency => nearestHead(frequency).maxBurstRateHz,
    calcMaxPingsBurst: maxBurstPings,
    nPingsBurstMeasLoad: (load, frequency, _isPlain, samplingRate) =>
      pingsAtLoad(load, maxBurstPings(frequency, samplingRate)),
    VPhorzFact: (_frequency, beams) => horizontalFactor(beams),
    VPvertFact: (_frequency, beams) => verticalFactor(beams),
    // Averaging n pings divides the error by the root of n, hence the square. If one ping is good
    // to 0.1085 m/s and 0.01 is wanted, 10.85² = 117.7 gives 118 pings. Rounding up keeps the
    // precision within what was asked.
    calcNpings: (cellSize, velocityRange, precision, ...reception) =>
      Math.max(1, Math.ceil((singlePingPrecision(cellSize, velocityRange, reception) / precision) ** 2)),
    // The counterpart of `calcNpings`, and it must use the same single-ping precision, or the two
    // would disagree. A count of 0 is taken as 1.
    calcBeamVelocityPrecision: (cellSize, velocityRange, pings, ...reception) =>
      singlePingPrecision(cellSize, velocityRange, reception) / Math.sqrt(Math.max(1, pings)),
    calcNominalRange: nominalRange,
    // At 1000 kHz this gives 10 m in high resolution, and otherwise twice the nominal 25 m.
    fGetMaxProfRange: (frequency, highResolution) =>
      highResolution ? generousRange.highResolutionM : generousRangeOf(frequency),
    fGetBeamVelRangeHR5: coherentVelocityRange,

    Depth: waterDepth,
    calcAbsorption: frequency => nearestHead(frequency).absorptionDbPerM,
    fGetBandwidth: isBroadband => (isBroadband ? broadBandwidth : narrowBandwidth),
    fGetMaxEchoRange: generousRangeOf,
    // The product of lag and velocity range is fixed.
    fCalcLagHR5: coherentVelocityRange,
    calcMinPingsAI: () => 1,
    fGetMaxEchoXmit: frequency => pulseTime(nearestHead(frequency).nominalCellM),

    ...plan.setters,
    setAlternateCfg: withoutEffect,
    setEchoSounderCfg: withoutEffect,
    setBTrackCfg: withoutEffect,
    setBatteryVoltage: withoutEffect,
    setAhrsInstalled: withoutEffect,
    setIceFirmware: withoutEffect,
    // Both totals list the measurements anew, so a later setter changes the next answer.
    getTotalMemory: () => megabytesPerHour(plan.listMeasurements()),
    getTotalPower: () => milliwatts(plan.getKiloHertz(), plan.listMeasurements()),
  }
}

/** The same model behind the Ondrel2's argument lists: nothing is known of how its heads differ. */
export function createOndrelModule(): OndrelModule {
  // One profiler for each Ondrel module: the setters and totals that are spread below work on this
  // one's stored plan.
  const profiler = createProfilerModule()
  return {
    // The model passes over arguments beyond those that it reads.
    ...(profiler as unknown as OndrelModule),
    // Here the interval comes first, so this operation can't be passed on as it is: the profiler
    // would read the interval as the cell size. The head type at the end is dropped.
    calcNpings: (_interval, cellSize, velocityRange, precision, bandwidth, noise, frequencyHz, speed, beams, unset) =>
      profiler.calcNpings(cellSize, velocityRange, precision, bandwidth, noise, frequencyHz, speed, beams, unset),
    setExtCTDsensor: withoutEffect,
    setHeadType: withoutEffect,
  }
}

/** In s of the average interval. */
function timePerPing(ping: [...AveragePing, ...unknown[]]): number {
  const [cellSize, cells, blanking, multiplexer, beams, _reserved1, _reserved2, sharesTime] = ping
  // Beams that fire one after the other need a ping's time each. With 3 such beams and a burst
  // beside them, a ping counts as 3 / 0.5 = 6 times its own length.
  const turns = multiplexer === 1 ? beams : 1
  return (turns * pingTime({ cells, cellSize, blanking })) / (sharesTime ? sharedTime : 1)
}

function generousRangeOf(frequency: number): number {
  return generousRange.timesNominal * nearestHead(frequency).nominalRangeM
}

function maxBurstPings(frequency: number, samplingRate: number): number {
  // All pings of a sample must fit between two samples. The echo is awaited from the head's
  // nominal range, whatever cells are set.
  return pingsWithin(1 / samplingRate, echoTime(nearestHead(frequency).nominalRangeM))
}
