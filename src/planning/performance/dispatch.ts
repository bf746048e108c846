/*
 * Puts calculation modules with differing signatures behind one PlanningOperations object.
 * Profiler operations are generated from a table of argument cuts, while those of the Pellix2 are
 * written out because their names differ in the module. The type is fixed when the object is
 * built, so another type needs another call. The module instances are shared, however: what a
 * setter stores through one object is also seen through another that uses the same module.
 */
import type { ModuleRegistry, PlanningOperations } from './module-interfaces'

type InstanceName = 'bbShared' | 'bb2dShared' | 'lcShared' | 'v2Shared'
type ModuleInstances = { [Name in InstanceName]: Awaited<ReturnType<ModuleRegistry[Name]>> }

type PellixOperationName = Extract<keyof PlanningOperations, `${string}Pellix${string}`>
/**
 * Whatever has no Pellix in its name needs a row in the table below, or it does not compile.
 */
type ProfilerOperationName = Exclude<keyof PlanningOperations, PellixOperationName>

/** The arguments from which place up to which a module takes; all of them where nothing is said. */
type Cut = [start: number, end?: number]
const all: Cut = [0]

/**
 * Places count from 0 and the end is exclusive, as in slice. For calcNpings, [1, 10] drops the
 * first argument and hands on places 1 to 9. A row without bbShared makes the operation answer 0
 * there.
 */
const cuts: Record<ProfilerOperationName, { lcShared: Cut; bbShared?: Cut }> = {
  calcMinAI: { lcShared: all, bbShared: all },
  calcMaxPingsAI: { lcShared: [0, 12], bbShared: all },
  calcActualAI: { lcShared: all, bbShared: all },
  calcMaxNSburst: { lcShared: all, bbShared: all },
  calcMaxSRburst: { lcShared: all, bbShared: all },
  calcMaxPingsBurst: { lcShared: all, bbShared: all },
  VPhorzFact: { lcShared: all, bbShared: [0, 2] },
  VPvertFact: { lcShared: all, bbShared: [0, 2] },
  calcNpings: { lcShared: all, bbShared: [1, 10] },
  calcBeamVelocityPrecision: { lcShared: all, bbShared: [0, 9] },
  calcNominalRange: { lcShared: all, bbShared: all },
  nPingsAvgMeasLoad: { lcShared: [0, 13], bbShared: all },
  nPingsBurstMeasLoad: { lcShared: all, bbShared: all },
  fGetMaxProfRange: { lcShared: all, bbShared: all },
  fGetBeamVelRangeHR5: { lcShared: all, bbShared: all },
  setPlanCfg: { lcShared: all, bbShared: [0, 6] },
  setAvgCfg: { lcShared: all, bbShared: [0, 17] },
  setBurstCfg: { lcShared: all, bbShared: all },
  setBurstHrCfg: { lcShared: all, bbShared: all },
  setAlternateCfg: { lcShared: all, bbShared: all },
  setBatteryVoltage: { lcShared: all, bbShared: all },
  setAhrsInstalled: { lcShared: all, bbShared: all },
  setIceFirmware: { lcShared: all, bbShared: all },
  setExtCTDsensor: { lcShared: all },
  setHeadType: { lcShared: all },
  getTotalMemory: { lcShared: all, bbShared: all },
  getTotalPower: { lcShared: all, bbShared: all },
  Depth: { lcShared: all, bbShared: all },
  calcAbsorption: { lcShared: all, bbShared: all },
  fGetBandwidth: { lcShared: all, bbShared: all },
  fGetMaxEchoRange: { lcShared: all, bbShared: all },
  fCalcLagHR5: { lcShared: all, bbShared: all },
  calcMinPingsAI: { lcShared: all, bbShared: all },
  fGetMaxEchoXmit: { lcShared: all, bbShared: all },
  setEchoSounderCfg: { lcShared: all, bbShared: all },
  setBTrackCfg: { lcShared: all, bbShared: all },
}

/** Sends each operation to the module that serves the instrument type. One that no module serves answers 0. */
export function dispatchTo(instances: ModuleInstances, type: string): PlanningOperations {
  const { v2Shared, bb2dShared } = instances
  // Undefined for other types, which turns the Pellix setters below into calls that do nothing.
  const pellix = type === 'pellix2' ? v2Shared : undefined
  const operations: PlanningOperations = {
    ...dispatchProfilerOperations(instances, type),
    setPellixBurstCfg: (...burst) => pellix?.setBurstCfg(...burst),
    // The module counts with these two lengths, whatever the plan has.
    setPellixVelocityCfg: (samplingRate, powerLevel, dataFormat, _transmitLength, _receiveLength, ...rest) =>
      pellix?.setVelocityCfg(samplingRate, powerLevel, dataFormat, 4, 8, ...rest),
    setPellixAhrsCfg: (...ahrs) => pellix?.setAhrsCfg(...ahrs),
    setPellixEchoCfg: (...echo) => pellix?.setEchoCfg(...echo),
    setPellixExternalSensorCfg: (...sensor) => pellix?.setExternalSensorCfg(...sensor),
    getPellixMaxPings: (samplingRate, velocityRange, perSample = false) =>
      perSample
        ? v2Shared.calcMaxPingsSample(samplingRate, velocityRange)
        : v2Shared.calcMaxPingsTotal(samplingRate, velocityRange),
    // Unlike the setters, these ask v2Shared for any type, so anchorToInstrument can call them
    // without checking the type first.
    getPellixHorzVelRange: (...range) => v2Shared.getHorzVelRange(...range),
    getPellixVertVelRange: (...range) => v2Shared.getVertVelRange(...range),
  }
  // Replaces the totals from the table, which are 0 for this type.
  if (pellix) {
    // Bytes per second become millions of bytes per hour: 1000 gives 3.6.
    operations.getTotalMemory = () => (3600 * pellix.getBytesPerSecond()) / 1e6
    // From W to mW, the unit of the power that an instrument reports: 0.25 gives 250.
    operations.getTotalPower = () => 1000 * pellix.getWatts()
  }
  // Has to come after the table's operations are spread in, as it overrides one of them; the rest
  // stay with bbShared.
  if (type === 'horizontalProfiler2D') operations.fGetMaxProfRange = (...head) => bb2dShared.fGetMaxProfRange(...head)
  return operations
}

function dispatchProfilerOperations(instances: ModuleInstances, type: string) {
  // Any type but ondrel2, even an unknown one, falls to bbShared.
  const moduleName = type === 'ondrel2' ? 'lcShared' : 'bbShared'
  // The cast gives up the check of argument counts and types, so the cuts alone keep these calls
  // right.
  const module = instances[moduleName] as unknown as Record<string, (...inputs: unknown[]) => unknown>
  const operations = Object.entries(cuts).map(([name, { [moduleName]: cut }]) => [
    name,
    type === 'pellix2' || !cut ? () => 0 : (...inputs: unknown[]) => module[name](...inputs.slice(...cut)),
  ])
  return Object.fromEntries(operations) as Pick<PlanningOperations, ProfilerOperationName>
}
