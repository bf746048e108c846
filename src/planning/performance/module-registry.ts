import { createPellixModule } from './models/pellix-module'
import { createOndrelModule, createProfilerModule } from './models/profiler-module'
import type { ModuleRegistry } from './module-interfaces'

/** Where better models are put in: nothing else knows which ones are at work. */
export const planningModuleRegistry: ModuleRegistry = {
  bbShared: async () => createProfilerModule(),
  bb2dShared: async () => createProfilerModule(),
  lcShared: async () => createOndrelModule(),
  v2Shared: async () => createPellixModule(),
  // Configuration conversion and batch calibration: nothing calls them.
  mlShared: async () => ({}),
  nnShared: async () => ({}),
}
