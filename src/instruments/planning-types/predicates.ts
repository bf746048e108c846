/** What the instrument and the plans of a deployment document are, and what they can do. */

interface Field {
  readonly value?: unknown
}

interface InstrumentContext {
  /** Model name. */
  readonly id: Field
  readonly type: Field
  /** In kHz. */
  readonly frequency: Field
}

interface ApplicationContext {
  readonly mainPlan: Field
  readonly concurrentPlan: Field
  readonly alternatingPlan: Field
}

export const hasAveragePlan = (application: ApplicationContext) => anyPlanContains(application, 'Average')

export const hasWavePlan = (application: ApplicationContext) => anyPlanContains(application, 'Wave')

export const hasBurstOrWavePlan = (application: ApplicationContext) =>
  anyPlanContains(application, 'Burst') || hasWavePlan(application)

export const isWaveCapableOndrel2 = ({ type, frequency }: Pick<InstrumentContext, 'type' | 'frequency'>) =>
  type.value === 'ondrel2' && Number(frequency.value) >= 400

export const supportsWaveMeasurements = (instrument: Pick<InstrumentContext, 'type' | 'frequency'>) =>
  isOneOf(instrument, 'veyra', 'welm2') || isWaveCapableOndrel2(instrument)

export const supportsWaveProcessing = (instrument: Pick<InstrumentContext, 'type'>) =>
  isOneOf(instrument, 'veyra', 'welm2', 'ondrel2')

export const supportsEchosounder = (instrument: Pick<InstrumentContext, 'type'>) =>
  isOneOf(instrument, 'pellix2', 'veyra')

export const supportsHighResolution = (instrument: Pick<InstrumentContext, 'type'>) =>
  isOneOf(instrument, 'veyra', 'ondrel2')

type Model = Pick<InstrumentContext, 'id'>

export const isPellixModel = (model: Model) => nameOf(model).includes('pellix')

export const isOndrelModel = (model: Model) => nameOf(model).includes('ondrel')

export const isProfilerModel = (model: Model) => isOndrelModel(model) && nameOf(model).includes('profile')

export const isZCellModel = (model: Model) => nameOf(model).includes('z-cell')

export const isDeepWaterModel = (model: Model) => /dw|deep water/.test(nameOf(model))

export const isCurrentMeterModel = (model: Model) =>
  isPellixModel(model) || (isOndrelModel(model) && !/profile|cell/.test(nameOf(model)))

function anyPlanContains({ mainPlan, concurrentPlan, alternatingPlan }: ApplicationContext, word: string): boolean {
  return [mainPlan, concurrentPlan, alternatingPlan].some(plan => String(plan.value).includes(word))
}

function isOneOf({ type }: Pick<InstrumentContext, 'type'>, ...families: string[]): boolean {
  return families.includes(String(type.value))
}

function nameOf({ id }: Model): string {
  return String(id.value).toLowerCase()
}
