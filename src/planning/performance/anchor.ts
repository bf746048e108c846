import { defaultDeployment, type Deployment } from '../document/deployment'
import { deepCopy, isField } from '../document/field'
import { MeasurementPlan } from '../document/measurement-plans'
import { configuredNumber, configuredValue, limitMax, type InstrumentSnapshot } from '../document/snapshot'
import { configureModules } from './configure-modules'
import { broadBandwidth, reception, wantedPrecision } from './module-inputs'
import type { PlanningOperations } from './module-interfaces'

/** What a live instrument says of the configuration that it has now. */
export interface ReadOuts {
  /** Mean power in mW, sleep included. */
  power?: number
  /** Of a Pellix2, in m/s. */
  horizontalVelocityRange?: number
  verticalVelocityRange?: number
}

export interface InstrumentAnchor {
  snapshot: InstrumentSnapshot
  readOuts?: ReadOuts
}

/**
 * The models know no real instrument, so what the instrument itself reports goes first: its profiling ranges replace
 * theirs, and its power and velocity ranges scale theirs, however far apart the two are.
 */
export function anchorToInstrument(
  models: PlanningOperations,
  { snapshot, readOuts = {} }: InstrumentAnchor,
): PlanningOperations {
  const reference = describeConfiguration(snapshot)
  // A burst that is set to 0 pings still pings. Counted as none, its power would seem many times the model's.
  reference.settings.burst.numPings.value ||= countAutomaticBurstPings(models, reference)
  configureModules(models, reference, { supplyVoltage: 13, isAhrsInstalled: false, hasIceFirmware: false })
  const velocityRange = reference.settings.burst.velocityRange.value
  // The factors are only right for the configuration that they were taken with.
  const isKnown = (snapshot.type === 'pellix2' ? ['burst', 'velocity'] : ['plan', 'avg']).every(
    section => snapshot.config[section] !== undefined,
  )
  const factor = (reported: number | undefined, modelled: number) => {
    const ratio = (reported ?? NaN) / modelled
    return isKnown && modelled > 0 && ratio > 0 && Number.isFinite(ratio) ? ratio : 1
  }
  const power = factor(readOuts.power, models.getTotalPower())
  const horizontal = factor(readOuts.horizontalVelocityRange, models.getPellixHorzVelRange(velocityRange, 0))
  const vertical = factor(readOuts.verticalVelocityRange, models.getPellixVertVelRange(velocityRange, 0))

  const reportedRange = (parameter: string) => limitMax(snapshot, 'misc', parameter) ?? 0
  const range = Math.max(reportedRange('averageProfilingRange'), reportedRange('burstProfilingRange'))
  const fineRange = reportedRange('burstHrProfilingRange')
  return {
    ...models,
    getTotalPower: () => power * models.getTotalPower(),
    getPellixHorzVelRange: (...inputs) => horizontal * models.getPellixHorzVelRange(...inputs),
    getPellixVertVelRange: (...inputs) => vertical * models.getPellixVertVelRange(...inputs),
    fGetMaxProfRange: (frequency, highResolution) =>
      (highResolution ? fineRange : range) || models.fGetMaxProfRange(frequency, highResolution),
  }
}

/** As the automatic load counts them: enough for the precision, as far as they fit into a sample. */
function countAutomaticBurstPings(models: PlanningOperations, { context, settings }: Deployment): number {
  const { frequency, headType } = context.instrument
  const { numBeams, cellSize, velocityRange, samplingRate } = settings.burst
  const heard = reception(broadBandwidth, frequency.value, numBeams.value)
  return Math.min(
    models.calcNpings(0, cellSize.value, velocityRange.value, wantedPrecision, ...heard, headType.value),
    models.calcMaxPingsBurst(frequency.value, samplingRate.value, numBeams.value),
  )
}

/** The instrument's configuration exactly as it stands, untouched by any rule, in the form that the modules are fed from. */
function describeConfiguration(snapshot: InstrumentSnapshot): Deployment {
  const document = deepCopy(defaultDeployment)
  const { instrument, application } = document.context
  const { average, burst, burstHR, echosounder } = document.settings
  const isOn = (section: string, parameter: string) => Boolean(configuredValue(snapshot, section, parameter))
  const takeSameNamed = (group: object, section: string) => {
    for (const [name, field] of Object.entries(group)) {
      if (isField(field)) field.value = configuredValue(snapshot, section, name) ?? field.value
    }
  }

  instrument.type.value = snapshot.type
  takeSameNamed(burst, 'burst')
  if (snapshot.type === 'pellix2') {
    takeSameNamed(burst, 'velocity')
    takeSameNamed(burst.ahrsSettings, 'ahrs')
    takeSameNamed(echosounder, 'echo')
    burst.numPings.value = configuredNumber(snapshot, 'velocity', 'numberOfPings') ?? 1
    burst.velocity.value = isOn('burst', 'useVelocity')
    burst.ahrs.value = isOn('burst', 'useAhrs')
    application.echosounder.value = isOn('burst', 'useEcho')
    return document
  }
  takeSameNamed(average, 'avg')
  takeSameNamed(burstHR, 'burstHR')
  instrument.frequency.value = configuredNumber(snapshot, 'plan', 'frequency') ?? instrument.frequency.value
  average.measurementInterval.value = configuredNumber(snapshot, 'plan', 'profileInterval') ?? 0
  burst.measurementInterval.value = configuredNumber(snapshot, 'plan', 'burstInterval') ?? 0
  application.mainPlan.value = isOn('plan', 'profileEnabled') ? MeasurementPlan.Average : MeasurementPlan.None
  application.concurrentPlan.value = isOn('plan', 'burstEnabled') ? MeasurementPlan.Burst4Beams : MeasurementPlan.None
  application.highResolution.value = isOn('burst', 'highResolution')
  return document
}
