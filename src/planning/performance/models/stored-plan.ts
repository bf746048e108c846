/*
 * Keeps the last settings of a profiler and turns them into the measurements whose cost is added
 * up. The plan says which measurements run and how often, while the average and the burst say what
 * each one does. These halves are joined only when the list is asked for, so the setters may be
 * called in any order. Each call of a setter replaces what the same setter stored before.
 */
import type { ProfilerModule } from '../module-interfaces'
import type { Measurement } from './consumption'

type Setters = Pick<ProfilerModule, 'setPlanCfg' | 'setAvgCfg' | 'setBurstCfg' | 'setBurstHrCfg'>
/**
 * The interval is missing because it comes with the plan, not with the average or the burst.
 */
type Untimed = Omit<Measurement, 'intervalS'>

/** What a profiler module was set to. The arguments come by their place, and get their names here. */
export function createStoredPlan() {
  let plan = { hasAverage: false, averageIntervalS: 0, hasBurst: false, burstIntervalS: 0, kiloHertz: 0 }
  let average: Untimed | undefined
  let burst: Untimed | undefined
  let isHighResolution = false
  let fineCells: Pick<Measurement, 'cells' | 'cellSize' | 'blanking' | 'powerLevel'> | undefined

  const setters: Setters = {
    setPlanCfg(_planIndex, hasAverage, averageIntervalS, hasBurst, burstIntervalS, kiloHertz) {
      plan = { hasAverage, averageIntervalS, hasBurst, burstIntervalS, kiloHertz }
    },
    setAvgCfg(
      _planIndex,
      beams,
      cells,
      cellSize,
      blanking,
      pingsPerRecord,
      _averageInterval,
      _isBroadband,
      _velocityRange,
      powerLevel,
      _reserved1,
      dataFormat,
    ) {
      // An average writes one record per interval, however many pings go into it.
      average = { records: 1, beams, cells, cellSize, blanking, pingsPerRecord, powerLevel, dataFormat }
    },
    setBurstCfg(
      _planIndex,
      beams,
      cells,
      records,
      cellSize,
      blanking,
      pingsPerRecord,
      _samplingRate,
      _velocityRange,
      _velocityRangeBeam5,
      powerLevel,
      _reserved1,
      dataFormat,
      hasAltimeter,
      _reserved2,
      _reserved3,
      rawAltimeterRecording,
      _altimeterStart,
      _altimeterEnd,
      _reserved4,
      highResolution,
    ) {
      // The raw echo counts only if the altimeter itself is on.
      const altimeter = { hasAltimeter, hasRawAltimeter: hasAltimeter && rawAltimeterRecording > 0 }
      burst = { records, beams, cells, cellSize, blanking, pingsPerRecord, powerLevel, dataFormat, ...altimeter }
      isHighResolution = highResolution
    },
    setBurstHrCfg(_planIndex, cells, cellSize, blanking, powerLevel) {
      // Stored even if the burst isn't in high resolution; `listMeasurements` decides whether it
      // is used.
      fineCells = { cells, cellSize, blanking, powerLevel }
    },
  }

  function listMeasurements(): Measurement[] {
    const measurements: Measurement[] = []
    // A measurement needs both its switch in the plan and its own settings. Before both are there
    // it is left out, and the list may be empty.
    if (plan.hasAverage && average) measurements.push({ ...average, intervalS: plan.averageIntervalS })
    if (plan.hasBurst && burst) {
      // The order of the spreads matters: in high resolution the fine cells replace the burst's
      // cells, cell size, blanking and power level, while its beams, records and pings remain. If
      // no fine cells were set, the burst keeps its own.
      measurements.push({ ...burst, ...(isHighResolution ? fineCells : {}), intervalS: plan.burstIntervalS })
    }
    return measurements
  }

  return { setters, listMeasurements, getKiloHertz: () => plan.kiloHertz }
}
