/*
 * Feeds a deployment into the calculation modules through their setters, so that the totals asked
 * for afterwards refer to it. A Pellix2 takes a route of its own; for other types the plan, the
 * average, the bursts and the equipment follow one another. Nothing is returned, the result is
 * what the modules now hold, so this has to run before getTotalPower or getTotalMemory is called.
 * The arguments go by position, and dispatchTo cuts them by position too.
 */
import { Bandwidth } from '@/instruments/planning-types/enumerations'
import { hasAveragePlan, hasBurstOrWavePlan } from '@/instruments/planning-types/predicates'
import type { Deployment, InstrumentGroup } from '../document/deployment'
import { pellixBandwidthCode } from './module-inputs'
import type { PlanningOperations } from './module-interfaces'

/** What counts for the power, but is not part of the plan. */
interface Equipment {
  /**
   * None of these three reaches a Pellix2: its branch returns before they are read.
   */
  supplyVoltage: number
  isAhrsInstalled: boolean
  hasIceFirmware: boolean
}

/**
 * The position is the code that the module gets, so RINKO_EC is 2 and a new type belongs at the
 * end.
 */
const pellixSensorsByCode = ['NOSENSOR', 'AQUAPHOX', 'RINKO_EC', 'SEAPOINT_STM_S']
const ctSensorsByCode = ['', 'MicroCAT', 'STM-S']

/** Stores the plan in the modules, for their totals of memory and power. */
export function configureModules(modules: PlanningOperations, document: Deployment, equipment: Equipment): void {
  const { instrument, application } = document.context
  if (instrument.type.value === 'pellix2') return configurePellix(modules, document)

  const { average, burst } = document.settings
  // The three zeros stand in places 6 to 8, which dispatchTo hands to lcShared but cuts off for
  // bbShared. As a const tuple they can be spread into fixed parameters.
  modules.setPlanCfg(
    0,
    hasAveragePlan(application),
    average.measurementInterval.value,
    hasBurstOrWavePlan(application),
    burst.measurementInterval.value,
    instrument.frequency.value,
    ...([0, 0, 0] as const),
  )
  configureAverage(modules, document)
  configureBursts(modules, document)
  // A setter left out would leave the module as it stood, so the unused alternate is passed
  // explicitly.
  modules.setAlternateCfg(false, 0, 0, 0, 0)
  modules.setAhrsInstalled(equipment.isAhrsInstalled)
  modules.setIceFirmware(equipment.hasIceFirmware)
  modules.setBatteryVoltage(equipment.supplyVoltage)
  // This and the head type reach lcShared alone; for other types dispatchTo answers 0 without
  // calling a module.
  modules.setExtCTDsensor(instrument.digitalInput.value)
  modules.setHeadType(instrument.headType.value)
}

function configureAverage(modules: PlanningOperations, { context, settings: { average } }: Deployment) {
  const { zCellSettings } = average
  // The first 17 arguments, up to the constant tuple, go to both modules. The zCell values and the
  // sensor code after them reach lcShared only, so an argument inserted earlier would also shift
  // the cut in dispatchTo.
  modules.setAvgCfg(
    0,
    average.numBeams.value,
    average.numCells.value,
    average.cellSize.value,
    average.blankingDistance.value,
    average.numPings.value,
    average.averageInterval.value,
    Number(average.bandwidthSelection.value === Bandwidth.Broad),
    average.velocityRange.value,
    average.powerLevel.value,
    false,
    average.dataFormat.value,
    ...([false, false, 1, 1, 1] as const),
    Number(average.zCell.value),
    zCellSettings.blankingDistance.value,
    zCellSettings.cellSize.value,
    zCellSettings.powerLevel.value,
    zCellSettings.velocityRange.value,
    ctSensorCode(context.instrument),
  )
}

function configureBursts(modules: PlanningOperations, { context, settings: { burst, burstHR } }: Deployment) {
  modules.setBurstCfg(
    0,
    burst.numBeams.value,
    burst.numCells.value,
    burst.numSamples.value,
    burst.cellSize.value,
    burst.blankingDistance.value,
    burst.numPings.value,
    burst.samplingRate.value,
    burst.velocityRange.value,
    burst.velocityRange.value,
    burst.powerLevel.value,
    0,
    burst.dataFormat.value,
    burst.altimeter.value,
    false,
    false,
    burst.rawAltimeterRecording.value,
    burst.altimeterStart.value,
    burst.altimeterEnd.value,
    false,
    context.application.highResolution.value,
    context.application.highResolutionBeam5.value,
  )
  // Sent even when high resolution is off, since the switch itself travels with setBurstCfg.
  modules.setBurstHrCfg(
    0,
    burstHR.numCells.value,
    burstHR.cellSize.value,
    burstHR.blankingDistance.value,
    burstHR.powerLevel.value,
    burstHR.pulseLag.value,
    burstHR.pulseLag5.value,
    burstHR.processingOption.value,
    burstHR.sideCorrelators.value,
  )
}

function configurePellix(modules: PlanningOperations, { context, settings: { burst, echosounder } }: Deployment) {
  const { externalSensorA: sensor } = context.instrument
  const { ahrsSettings: ahrs } = burst
  modules.setPellixBurstCfg(
    burst.measurementInterval.value,
    burst.duration.value,
    burst.velocity.value,
    context.application.echosounder.value,
    sensor.enable.value,
    burst.ahrs.value,
  )
  // The transmit and receive lengths given here are replaced by 4 and 8 in dispatchTo, so editing
  // them does not change the totals.
  modules.setPellixVelocityCfg(
    burst.samplingRate.value,
    burst.powerLevel.value,
    burst.dataFormat.value,
    burst.transmitLength.value,
    burst.receiveLength.value,
    burst.velocityRange.value,
    burst.numPings.value,
    pellixBandwidthCode(burst.bandwidthSelection.value),
  )
  modules.setPellixAhrsCfg(ahrs.samplingRate.value, ahrs.dataFormat.value, ahrs.algorithm.value)
  const { samplingRate, dataFormat, numBins, binSize } = echosounder
  modules.setPellixEchoCfg(samplingRate.value, dataFormat.value, numBins.value, binSize.value)
  // A type that is not listed gives -1 from indexOf, which becomes 0, the code of NOSENSOR.
  const sensorCode = Math.max(0, pellixSensorsByCode.indexOf(sensor.type.value))
  modules.setPellixExternalSensorCfg(sensor.enable.value, sensorCode, sensor.samplingRate.value)
}

function ctSensorCode({ digitalInput, digitalInputType }: InstrumentGroup): number {
  // A type that is still chosen while the input is off counts as 0: MicroCAT gives 1 only with the
  // input on.
  return digitalInput.value ? Math.max(0, ctSensorsByCode.indexOf(digitalInputType.value)) : 0
}
