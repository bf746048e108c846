/*
 * Works out the figures of a settled plan with one calculator, made from the document and the
 * voltage of its supply. The budget for memory and energy comes first, then the figures of the
 * average and of the burst, where the plan has them. It runs once per update, after the rules have
 * come to rest. Warnings are kept on the figures themselves, as a text key that is set or deleted
 * each time.
 */
import { hasAveragePlan, hasBurstOrWavePlan } from '@/instruments/planning-types/predicates'
import { BatteryPack, findBatteryPack } from '../../document/batteries'
import type { Deployment } from '../../document/deployment'
import type { DeploymentField } from '../../document/field'
import { MeasurementPlan } from '../../document/measurement-plans'
import { roundTo } from '../../document/rounding'
import { createPlanCalculator, type PlanCalculator } from '../../performance/plan-calculator'
import type { EngineContext } from '../engine-context'
import { hideOccasionalBurstFigures, updateAverageFigures, updateBurstFigures } from './measurement-figures'

/** What the plan needs and gives, and whether recorder and batteries last. */
export function updatePerformance(context: EngineContext): void {
  const { document, modules } = context
  const calculator = createPlanCalculator(withWrittenAverage(document), supplyVoltage(document), false, false, modules)
  updateBudget(context, calculator)
  if (hasAveragePlan(document.context.application)) updateAverageFigures(context, calculator)
  hideOccasionalBurstFigures(document)
  if (hasBurstOrWavePlan(document.context.application)) updateBurstFigures(context, calculator)
}

/** A Veyra is set to its average whichever plans are chosen: a budget without it would promise years on any battery. */
function withWrittenAverage(document: Deployment): Deployment {
  const { instrument, application } = document.context
  if (instrument.type.value !== 'veyra' || hasAveragePlan(application)) return document
  const mainPlan = { ...application.mainPlan, value: MeasurementPlan.Average }
  // Copies only the path down to the main plan. The document keeps the plan that was chosen, and
  // what lies beside that path is shared with it, so the copy is for reading.
  return { ...document, context: { ...document.context, application: { ...application, mainPlan } } }
}

function supplyVoltage({ context: { internalBattery, externalBattery } }: Deployment): number {
  // The internal pack goes first, then the external one. A voltage of 0 passes the choice on, and
  // 13 is used when neither pack has one.
  return findBatteryPack(internalBattery.value).voltage || findBatteryPack(externalBattery.value).voltage || 13
}

function updateBudget(context: EngineContext, calculator: PlanCalculator) {
  const { length, internalBattery, externalBattery } = context.document.context
  const { memoryUsage, recorderFreeSpace, powerUsage, batteryCapacity, estimatedMaxLength } =
    context.document.performance
  // The length is in days: 30 make 720 hours.
  const hours = 24 * length.value
  const packs = [internalBattery.value, externalBattery.value] as const

  memoryUsage.value = roundTo(calculator.getMemoryUsageTotal(hours), 2)
  recorderFreeSpace.value = freeSpaceMb(context)
  // Compares the rounded figures. A plan that fills the recorder exactly raises no warning.
  const lacksMemory = memoryUsage.value > recorderFreeSpace.value
  setAlert(memoryUsage, lacksMemory, 'memoryUsage')

  const hasExternalPower = packs.every(pack => pack === BatteryPack.None)
  powerUsage.value = roundTo(calculator.getPowerUsageTotal(hours), 2)
  // External power counts as a capacity that no plan uses up, so the energy warning can't arise.
  // The number itself is then hidden by the flag below.
  batteryCapacity.value = hasExternalPower ? Number.MAX_SAFE_INTEGER : calculator.getTotalBatteryCapacity(...packs)
  const hasEnergy = batteryCapacity.value > 0
  batteryCapacity.required = hasEnergy && !hasExternalPower
  setAlert(powerUsage, hasEnergy && powerUsage.value > batteryCapacity.value, 'energyUsage')

  // Without any capacity the former estimate stays in the field, which is why the check below asks
  // for energy again before it compares.
  if (hasEnergy) estimatedMaxLength.value = calculator.getEstimatedMaxLength(...packs, recorderFreeSpace.value)
  const endsEarly = hasEnergy && Number(estimatedMaxLength.value) < length.value
  // A recorder that is too small warns here too, even where the batteries last.
  setAlert(estimatedMaxLength, endsEarly || lacksMemory, 'deploymentLength')
}

/** A recorder that was not read counts as empty. */
function freeSpaceMb({ document, snapshot: { recorderState } }: EngineContext): number {
  if (recorderState && recorderState.capacity > 0) return roundTo(recorderState.freeSpace, 2)
  // Takes the digits of the recorder's name as its size, so "16 GB" gives 16000. A name without
  // digits gives 0.
  return 1000 * Number(document.context.instrument.recorder.value.replace(/\D/g, ''))
}

function setAlert(figure: DeploymentField, isRaised: boolean, name: string) {
  // The figures live on from one update to the next, so an old warning has to be removed once its
  // cause is gone.
  if (isRaised) figure.alert = `performance.alerts.${name}`
  else delete figure.alert
}
