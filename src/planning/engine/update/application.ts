/*
 * Decides which measurements a plan contains and keeps those choices consistent with the
 * instrument. `setPlanDefaults` writes the starting choices, and `updateApplication` settles them
 * again by instrument type. For 'ondrel2' and 'welm2' the exclusions must come first, because the
 * plans are derived from the flags that they leave. The other two listed types have fixed profile
 * choices, and an unlisted type is left as it is.
 */
import { PlanType } from '@/instruments/planning-types/enumerations'
import {
  isPellixModel,
  isProfilerModel,
  isZCellModel,
  supportsHighResolution,
  supportsWaveMeasurements,
} from '@/instruments/planning-types/predicates'
import { defaultDeployment, type Deployment } from '../../document/deployment'
import type { DeploymentField } from '../../document/field'
import { MeasurementPlan } from '../../document/measurement-plans'
import { hasModemSupport } from '../../document/snapshot'
import type { EngineContext } from '../engine-context'
import { lockAt, setReadonly } from '../field-rules'
import { updateBurstVelocityFlags } from './pellix-burst'

/**
 * One selector serves both the edited document and the default one, so the two sides of the
 * assignment below address the same field.
 */
const thresholdOf = ({ settings }: Deployment) => settings.average.telemetrySettings.correlationThreshold

export function setPlanDefaults({ document, snapshot }: EngineContext): void {
  const { instrument, application } = document.context
  application.type.value = PlanType.Single
  application.mainPlan.value = isPellixModel(instrument) ? MeasurementPlan.Burst4Beams : MeasurementPlan.Average
  application.concurrentPlan.value = MeasurementPlan.None
  application.alternatingPlan.value = MeasurementPlan.None
  application.echosounder.value = false
  application.zCell.value = isZCellModel(instrument)
  if (!hasModemSupport(snapshot)) thresholdOf(document).value = thresholdOf(defaultDeployment).value
}

/** Which measurements the instrument can make together. */
export function updateApplication(context: EngineContext): void {
  const { instrument, application } = context.document.context
  const { averageProfile, burstProfile, echosounder } = application
  switch (instrument.type.value) {
    case 'ondrel2':
    case 'welm2':
      resolveExclusions(context.document)
      derivePlans(context.document)
      break
    case 'pellix2':
      set(averageProfile, false, false)
      set(burstProfile, true, true)
      // The label follows the echosounder choice, so it has to be set again at each update.
      burstProfile.label = `context.application.${echosounder.value ? 'pellixBurst' : 'currentsBurst'}`
      updateBurstVelocityFlags(context)
      break
    case 'horizontalProfiler2D':
      set(averageProfile, true, true)
      set(burstProfile, false, false)
  }
}

function resolveExclusions({ context: { instrument, application } }: Deployment) {
  const { highResolution, waveMeasurements, waveProcessing, zCell } = application
  highResolution.required = supportsHighResolution(instrument)
  // Drops the choice when the instrument can't do it and otherwise keeps it; this never switches
  // anything on.
  highResolution.value &&= highResolution.required
  waveMeasurements.required = supportsWaveMeasurements(instrument)
  waveMeasurements.value &&= waveMeasurements.required
  waveProcessing.required = true
  zCell.required = isZCellModel(instrument)

  // High resolution excludes waves and the z-cell. Without it their locks are released, so that an
  // earlier lock doesn't linger.
  if (highResolution.value) lockAt(false, waveMeasurements, waveProcessing, zCell)
  else setReadonly(false, waveMeasurements, waveProcessing, zCell)
  // Read after the lock above: if both were on, the waves have just been cleared, and high
  // resolution stays editable. Waves chosen alone block high resolution instead.
  highResolution.readonly = waveMeasurements.value
  // Has to follow the release above, which would undo this lock.
  if (instrument.digitalInput.value && instrument.digitalInputType.value === 'STM-S') {
    lockAt(false, waveMeasurements, waveProcessing)
  }
  if (waveProcessing.value) waveMeasurements.value = true
}

function derivePlans({ context: { instrument, application } }: Deployment) {
  const { averageProfile, burstProfile, mainPlan, concurrentPlan, alternatingPlan } = application
  const hasWaves = application.waveMeasurements.value
  setReadonly(true, averageProfile, burstProfile)
  alternatingPlan.value = MeasurementPlan.None
  // High resolution has already cleared the waves, so a high resolution plan gets no concurrent
  // plan here.
  concurrentPlan.value = hasWaves ? MeasurementPlan.WaveHeightDirection : MeasurementPlan.None
  // With high resolution exactly one of the two profile fields is required: the average one for a
  // profiler model, the burst one for others. The values are the same in both cases, average off
  // and burst on.
  if (application.highResolution.value) {
    mainPlan.value = MeasurementPlan.Burst4Beams
    set(averageProfile, false, isProfilerModel(instrument))
    set(burstProfile, true, !isProfilerModel(instrument))
  } else {
    mainPlan.value = MeasurementPlan.Average
    set(averageProfile, true, true)
    set(burstProfile, hasWaves, false)
  }
}

/**
 * Writes into the existing field object, so its other properties, such as the label, are kept.
 */
function set(field: DeploymentField<boolean>, value: boolean, required: boolean) {
  Object.assign(field, { value, required })
}
