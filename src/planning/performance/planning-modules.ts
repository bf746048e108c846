import { anchorToInstrument, type InstrumentAnchor } from './anchor'
import { dispatchTo } from './dispatch'
import type { ModuleRegistry, PlanningOperations } from './module-interfaces'
import { planningModuleRegistry } from './module-registry'

/** The one way to the calculation modules. The operations are there once `initialize` has completed. */
export interface PlanningModules extends PlanningOperations {
  /** Takes fresh modules for an instrument type; when one can't be made, the former ones stay at work. */
  initialize(type: string, anchor?: InstrumentAnchor): Promise<void>
}

export function createPlanningModules(registry: ModuleRegistry = planningModuleRegistry): PlanningModules {
  const modules = {
    async initialize(type, anchor) {
      const instances = {
        bbShared: await registry.bbShared(),
        bb2dShared: await registry.bb2dShared(),
        lcShared: await registry.lcShared(),
        v2Shared: await registry.v2Shared(),
      }
      const operations = dispatchTo(instances, type)
      Object.assign(modules, anchor ? anchorToInstrument(operations, anchor) : operations)
    },
  } as PlanningModules
  return modules
}

export const planningModules = createPlanningModules()
