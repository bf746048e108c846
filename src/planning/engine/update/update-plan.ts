import { listFields } from '../../document/field'
import type { EngineContext } from '../engine-context'
import { setPlanDefaults, updateApplication } from './application'
import { updateAverage } from './average'
import { updateBurst, updateBurstHr, updateWaveCoordinateSystem } from './burst'
import { setEnvironmentDefaults, updateEnvironmentChoices } from './environment'
import { normalizeDocument } from './normalization'
import { updatePerformance } from './performance'
import { setProfileDefaults } from './profile-defaults'
import { updateInstrumentInputs } from './sensor-inputs'
import { updateTelemetry } from './telemetry'

/** Which defaults come back. Each follows from those before it. */
interface Defaults {
  plan?: boolean
  environment?: boolean
  profile?: boolean
}

/** Two or three are the rule. */
const maxPasses = 8

/**
 * Derives all that follows from an edit. The last rules bound values from which the first ones have derived others (the
 * cells are counted before their size is bounded), so the rules run until nothing moves: or the plan that is saved
 * would not be the one that the next update shows.
 */
export function updatePlan(context: EngineContext, section: string, isVirtual: boolean, force: boolean): void {
  const environment = force || section === 'application'
  const profile = environment || section === 'environment'
  if (profile) applyRules(context, isVirtual, { plan: force, environment, profile })
  const fields = listFields([context.document.context, context.document.settings])
  for (let pass = 0; pass < maxPasses; pass++) {
    const before = fields.map(({ value }) => value)
    applyRules(context, isVirtual)
    if (fields.every(({ value }, index) => value === before[index])) break
  }
  updatePerformance(context)
}

function applyRules(context: EngineContext, isVirtual: boolean, defaults: Defaults = {}) {
  updateInstrumentInputs(context, isVirtual)
  if (defaults.plan) setPlanDefaults(context)
  updateApplication(context)
  if (defaults.environment) setEnvironmentDefaults(context)
  updateEnvironmentChoices(context)
  if (defaults.profile) setProfileDefaults(context)
  updateMeasurementSettings(context)
  updateTelemetry(context)
  normalizeDocument(context)
}

function updateMeasurementSettings(context: EngineContext) {
  updateAverage(context)
  updateBurst(context)
  updateBurstHr(context)
  updateWaveCoordinateSystem(context)
}
