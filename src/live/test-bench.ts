import { createPinia, setActivePinia } from 'pinia'
import { onTestFinished } from 'vitest'
import { createApp, effectScope } from 'vue'
import { instrumentTimeContext, type InstrumentTimeContext } from './time/instrument-time'

/** For tests: runs a component's set-up under a page whose stream has that configuration text, with fresh stores. */
export function setUp<Result>(use: () => Result, header: InstrumentTimeContext['header'] = () => undefined): Result {
  const pinia = createPinia()
  setActivePinia(pinia)
  const app = createApp({}).use(pinia)
  app.provide(instrumentTimeContext, { header, errorMessage: () => 'No time' })
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return app.runWithContext(() => scope.run(use))!
}
