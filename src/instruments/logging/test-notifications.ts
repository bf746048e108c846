import { onTestFinished } from 'vitest'
import { logger, type Notification } from './logger'

/** For tests: the notifications that the user gets from now on. */
export function collectNotifications(): string[] {
  const messages: string[] = []
  const listener = ({ message }: Notification) => void messages.push(message)
  logger.addEventListener('notify', listener)
  onTestFinished(() => logger.removeEventListener('notify', listener))
  return messages
}
