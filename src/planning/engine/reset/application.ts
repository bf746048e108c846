/*
 * Fills the plan's application choices in two layers. Defaults and what the model supports come
 * first; then, if the instrument has both limits and settings for average, its configured plan is
 * laid over them. Later assignments win, so the order of the steps matters.
 */
import { PlanType } from '@/instruments/planning-types/enumerations'
import {
  isPellixModel,
  isWaveCapableOndrel2,
  isZCellModel,
  supportsEchosounder,
  supportsHighResolution,
} from '@/instruments/planning-types/predicates'
import { MeasurementPlan } from '../../document/measurement-plans'
import { configuredValue, hasAverageSupport } from '../../document/snapshot'
import type { EngineContext } from '../engine-context'
import { setPlanDefaults } from '../update/application'

/** Which measurements the instrument can make, and which it is set to. */
export function initApplicationContext(context: EngineContext): void {
  const { instrument, application } = context.document.context
  const isPellix = isPellixModel(instrument)
  setPlanDefaults(context)
  application.averageProfile.value = !isPellix
  application.burstProfile.value = application.burstProfile.required = isPellix
  application.echosounder.required = supportsEchosounder(instrument)
  // Taken from the settings even without average support; a missing setting counts as off.
  application.echosounder.value = Boolean(configuredValue(context.snapshot, 'burst', 'useEcho'))
  application.highResolution.required = supportsHighResolution(instrument)
  application.zCell.required = isZCellModel(instrument)
  application.waveMeasurements.label = `context.application.${isWaveCapableOndrel2(instrument) ? 'wavesPUV' : 'waves'}`
  if (hasAverageSupport(context.snapshot)) takeConfiguredPlan(context)
}

function takeConfiguredPlan({ document, snapshot }: EngineContext) {
  const { application } = document.context
  if (configuredValue(snapshot, 'plan', 'profileEnabled')) {
    application.averageProfile.value = true
    application.mainPlan.value = MeasurementPlan.Average
  }
  // Can only switch the choice off: a missing setting leaves it as it was, while a configured 0 or
  // false clears it.
  application.zCell.value &&= Boolean(configuredValue(snapshot, 'avg', 'zCell') ?? true)
  if (configuredValue(snapshot, 'plan', 'burstEnabled')) {
    application.type.value = PlanType.Concurrent
    application.burstProfile.value = true
    application.waveMeasurements.value = true
    application.concurrentPlan.value = MeasurementPlan.WaveHeightDirection
  }
  // Must follow the burst step: with both set, the concurrent plan ends as None, though the type
  // stays Concurrent and wave measurements stay on.
  if (configuredValue(snapshot, 'burst', 'highResolution')) {
    application.highResolution.value = true
    application.burstProfile.value = true
    application.concurrentPlan.value = MeasurementPlan.None
  }
  if (configuredValue(snapshot, 'waveProcessing', 'enableWaveProcessing')) application.waveProcessing.value = true
}
