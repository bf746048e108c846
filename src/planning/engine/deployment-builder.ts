import type { RecorderState } from '@/instruments/objects/orvex-instrument'
import type { Deployment } from '../document/deployment'
import { deepCopy, listFields } from '../document/field'
import { configuredNumber, type InstrumentSnapshot } from '../document/snapshot'
import type { ReadOuts } from '../performance/anchor'
import { planningModules, type PlanningModules } from '../performance/planning-modules'
import type { EngineContext } from './engine-context'
import { resetPlan } from './reset/reset-plan'
import { updatePlan } from './update/update-plan'

/**
 * Keeps a plan consistent with its instrument and with itself. It works on copies of its own:
 *
 *     await builder.initialize(snapshot, defaultDeployment)
 *     builder.reset(isVirtual)
 *     const plan = deepCopy(builder.getDeployment()!)
 *     plan.settings.average.cellSize.value = 2
 *     builder.update('measurements', plan, isVirtual)
 */
export interface DeploymentBuilder {
  /** Says which instrument the plans are for. After a failure all stays as it was. */
  initialize(snapshot: InstrumentSnapshot, deployment: Deployment | undefined, readOuts?: ReadOuts): Promise<void>
  /** Builds the plan that the instrument is set to; its figures come with the next update. */
  reset(isVirtual: boolean): void
  /**
   * Derives all that follows from an edit on the wizard's step `section`; false when there is nothing to work on.
   * Edits of the application or the environment, and `force`, also bring back the defaults that follow from them.
   */
  update(section: string, deployment: Deployment | undefined, isVirtual: boolean, force?: boolean): boolean
  /** The engine's own document: copy it before any change. */
  getDeployment(): Deployment | undefined
  hasAlerts(): boolean
  /** The free space changes while the plan stays, as when the recorder is erased. It counts from the next update. */
  setRecorderState(state: RecorderState): void
}

export function createDeploymentBuilder(modules: PlanningModules = planningModules): DeploymentBuilder {
  let context: EngineContext | undefined

  return {
    async initialize(instrument, deployment, readOuts) {
      if (!deployment) return
      const [snapshot, document] = [deepCopy(instrument), deepCopy(deployment)]
      await modules.initialize(calculationType(snapshot, document), { snapshot, readOuts })
      context = { document, snapshot, modules }
    },
    reset(isVirtual) {
      if (!context) throw new Error('The planning engine was reset before it knew an instrument')
      resetPlan(context, isVirtual)
    },
    update(section, deployment, isVirtual, force = false) {
      if (!deployment || !context) return false
      context.document = deepCopy(deployment)
      updatePlan(context, section, isVirtual, force)
      return true
    },
    getDeployment: () => context?.document,
    hasAlerts: () => listFields(context?.document.performance ?? {}).some(({ alert }) => alert != null),
    setRecorderState(state) {
      if (context) context.snapshot.recorderState = { ...state }
    },
  }
}

export const deploymentBuilder = createDeploymentBuilder()

/** The 2D profiler with the 1 MHz head is an Ondrel2 inside. */
function calculationType(snapshot: InstrumentSnapshot, { context }: Deployment): string {
  const frequency =
    snapshot.config.avg === undefined
      ? context.instrument.frequency.value
      : configuredNumber(snapshot, 'plan', 'frequency')
  return snapshot.type === 'horizontalProfiler2D' && frequency === 1000 ? 'ondrel2' : snapshot.type
}
