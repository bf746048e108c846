import { Advice, toError } from '@/base/failures'
import { logger } from './logger'

/**
 * Tells the user in `message` (left out: the failure's own text) and goes on, whatever becomes of the log record. That
 * keeps the failure itself under `code`, a number of `LogMap`.
 */
export function reportFailure(failure: unknown, code: number, message?: string, notifyUser = true): void {
  const error = toError(failure)
  const hidesAdvice = error instanceof Advice && message !== undefined && !message.includes(error.message)
  const told = hidesAdvice ? `${message.replace(/\.$/, '')}. ${error.message}` : message
  const notifyOptions = told === undefined ? undefined : { message: told }
  logger
    .genericError(error, { code, notifyUser, notifyOptions })
    .catch(reason => console.error('A failure could not be reported:', reason))
}
