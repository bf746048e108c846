import type { App } from 'vue'
import type { Router } from 'vue-router'

export interface BootContext {
  app: App
  router: Router
}

/** Runs once before the root is mounted, after the step before it has ended. */
export type BootStep = (context: BootContext) => void | Promise<void>
