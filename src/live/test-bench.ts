import { createPinia, setActivePinia } from 'pinia'
import { onTestFinished } from 'vitest'
import { createApp, effectScope } from 'vue'
import { logger, type Notification } from '@/instruments/logging/logger'
import { instrumentTimeContext, type InstrumentTimeContext } from './time/instrument-time'

/** For tests: the notifications that the user gets from now on. */
export function collectNotifications(): string[] {
  const messages: string[] = []
  const listener = ({ message }: Notification) => void messages.push(message)
  logger.addEventListener('notify', listener)
  onTestFinished(() => logger.removeEventListener('notify', listener))
  return messages
}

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
