import type { Deployment } from '../document/deployment'
import type { InstrumentSnapshot } from '../document/snapshot'
import type { PlanningOperations } from '../performance/module-interfaces'

/** What every rule works on. It changes the document in place, and nothing else. */
export interface EngineContext {
  document: Deployment
  snapshot: InstrumentSnapshot
  modules: PlanningOperations
}

export const isDeveloperMode = ({ info }: Deployment) => info.swMode === 'developer'

export const isUserMode = ({ info }: Deployment) => info.swMode === 'user'
