/*
 * Works out the expected figures of a deployment: velocity precision and range, averaging
 * interval, memory, energy and the days it can last. Creating a calculator first writes the plan
 * into the calculation modules. The returned functions then pass field values, read at the time of
 * the call, to those modules, while the memory and power totals take no arguments and rest on what
 * was written at the start. After an edit a calculator would therefore mix new fields with the old
 * stored plan, so make a new one.
 */
import { HeadType } from '@/instruments/planning-types/enumerations'
import { BatteryPack, findBatteryPack } from '../document/batteries'
import type { Deployment } from '../document/deployment'
import { roundTo } from '../document/rounding'
import { configureModules } from './configure-modules'
import { averagePing, bandwidthValue, broadBandwidth, pellixBandwidthCode, reception } from './module-inputs'
import type { PlanningOperations } from './module-interfaces'
import { planningModules } from './planning-modules'

export type PlanCalculator = ReturnType<typeof createPlanCalculator>

/**
 * Stands in for the instrument's own frequency when the Z-cell's reception is worked out.
 */
const zCellKiloHertz = 2000

/**
 * The figures of a plan. Beam precisions are in m/s, horizontal and vertical ones in cm/s. The plan is stored in the
 * modules, which all calculators share: use one up before making the next.
 */
export function createPlanCalculator(
  document: Deployment,
  supplyVoltage: number,
  isAhrsInstalled: boolean,
  hasIceFirmware: boolean,
  modules: PlanningOperations = planningModules,
) {
  // Has to run before any returned function is called: getTotalMemory and getTotalPower get no
  // arguments and know the plan only from here.
  configureModules(modules, document, { supplyVoltage, isAhrsInstalled, hasIceFirmware })
  const { frequency, headType } = document.context.instrument
  const { burstProfile } = document.context.application
  const { average, burst, burstHR } = document.settings

  // Gives m/s. Cell size and range are separate parameters because high resolution takes them from
  // elsewhere, while its pings and beams still come from the burst.
  function beamPrecision(measurement: typeof average | typeof burst, cellSize: number, range: number, width: number) {
    const heard = reception(width, frequency.value, measurement.numBeams.value)
    // The figures from reception fill the places between the pings and the head type, so their
    // number and order must fit the module's parameters.
    return modules.calcBeamVelocityPrecision(cellSize, range, measurement.numPings.value, ...heard, headType.value)
  }
  const averageBandwidth = () => bandwidthValue(average.bandwidthSelection.value)
  // The factor 100 turns m/s into cm/s: 0.012 m/s with a module factor of 0.5 gives 0.6 cm/s.
  const vertical = (precision: number, beams: number) =>
    roundTo(100 * precision * modules.VPvertFact(frequency.value, beams, headType.value), 2)
  const horizontal = (precision: number, beams: number) =>
    roundTo(100 * precision * modules.VPhorzFact(frequency.value, beams, headType.value), 2)
  // The tuple type lets both values be spread into calls that take exactly two arguments.
  const pellixRange = () => [burst.velocityRange.value, pellixBandwidthCode(burst.bandwidthSelection.value)] as const

  const getVelocityPrecisionAvg = () =>
    beamPrecision(average, average.cellSize.value, average.velocityRange.value, averageBandwidth())
  const getVelocityPrecisionBurst = () =>
    beamPrecision(burst, burst.cellSize.value, burst.velocityRange.value, broadBandwidth)
  // The range is not a setting here but follows from the pulse lag, through getVelocityRangeHR.
  const getVelocityPrecisionBurstHR = () =>
    beamPrecision(burst, burstHR.cellSize.value, getVelocityRangeHR(), broadBandwidth)

  // Pings and bandwidth are those of the average, cell size and range the Z-cell's own. It counts
  // as a single beam with its own head type, whatever the instrument's head is.
  function getZCellVelocityPrecisionAvg() {
    const { cellSize, velocityRange } = average.zCellSettings
    const heard = reception(averageBandwidth(), zCellKiloHertz, 1)
    const pings = average.numPings.value
    return modules.calcBeamVelocityPrecision(cellSize.value, velocityRange.value, pings, ...heard, HeadType.HeadZCell)
  }

  // The module expects the extended range as a number, so the flag becomes 1 or 0.
  function getVelocityRangeHR() {
    const { pulseLag, extendedVelocityRange, sideCorrelators } = burstHR
    const isExtended = Number(extendedVelocityRange.value)
    return roundTo(modules.fGetBeamVelRangeHR5(frequency.value, pulseLag.value, isExtended, sideCorrelators.value), 3)
  }

  /** In MB. */
  const getMemoryUsageTotal = (hours: number) => hours * modules.getTotalMemory()
  /** In Wh. */
  const getPowerUsageTotal = (hours: number) => hours * 0.001 * modules.getTotalPower()
  // Has to be in Wh, since getEstimatedMaxLength divides it by the Wh used in a day.
  const getBatteryCapacity = (pack: string) => roundTo(findBatteryPack(pack).volume, 2)
  const getTotalBatteryCapacity = (internal: string, external: string) =>
    getBatteryCapacity(internal) + getBatteryCapacity(external)

  return {
    getVelocityPrecisionAvg,
    getVerticalPrecisionAvg: () => vertical(getVelocityPrecisionAvg(), average.numBeams.value),
    getHorizontalPrecisionAvg: () => horizontal(getVelocityPrecisionAvg(), average.numBeams.value),
    getZCellVelocityPrecisionAvg,
    // Only the unit changes here: unlike the other horizontal precisions, this one has no factor
    // for the beams.
    getZCellHorizontalPrecisionAvg: () => roundTo(100 * getZCellVelocityPrecisionAvg(), 2),
    getVelocityPrecisionBurst,
    getVerticalPrecisionBurst: () => vertical(getVelocityPrecisionBurst(), burst.numBeams.value),
    getHorizontalPrecisionBurst: () => horizontal(getVelocityPrecisionBurst(), burst.numBeams.value),
    getVelocityPrecisionBurstHR,
    getVerticalPrecisionBurstHR: () => vertical(getVelocityPrecisionBurstHR(), burst.numBeams.value),
    getHorizontalPrecisionBurstHR: () => horizontal(getVelocityPrecisionBurstHR(), burst.numBeams.value),
    getVelocityRangeHR,
    getPellixHorzVelRange: () => roundTo(modules.getPellixHorzVelRange(...pellixRange()), 3),
    getPellixVertVelRange: () => roundTo(modules.getPellixVertVelRange(...pellixRange()), 3),
    // The burst's measurement interval counts only while the burst profile is on; otherwise 1
    // takes its place.
    getActualAverageInterval: () =>
      modules.calcActualAI(
        frequency.value,
        average.averageInterval.value,
        average.numPings.value,
        ...averagePing(document, 0, burstProfile.value),
        burstProfile.value ? burst.measurementInterval.value : 1,
      ),
    getMemoryUsageTotal,
    getPowerUsageTotal,
    getBatteryCapacity,
    getTotalBatteryCapacity,
    /** Days until the recorder is full or the batteries are empty, with one decimal. */
    getEstimatedMaxLength(internal: string, external: string, freeSpaceMb: number): string {
      const memoryPerDay = getMemoryUsageTotal(24)
      // A plan that records nothing must not divide by zero; with Infinity the batteries alone
      // decide.
      const memoryDays = memoryPerDay > 0 ? freeSpaceMb / memoryPerDay : Infinity
      // Without any battery pack the energy sets no limit. The huge but finite number leaves the
      // decision to the memory, and still gives digits when that has no limit either.
      const energyDays =
        internal === BatteryPack.None && external === BatteryPack.None
          ? Number.MAX_SAFE_INTEGER
          : getTotalBatteryCapacity(internal, external) / getPowerUsageTotal(24)
      // The scarcer supply decides: 16000 MB at 100 MB a day last 160 days, 540 Wh at 4.5 Wh a day
      // last 120, so the text is 120.0.
      return Math.min(memoryDays, energyDays).toFixed(1)
    },
  }
}
