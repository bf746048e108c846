import { logger } from './logger'

/** Logs under `code`, a number of `LogMap`, and tells the user: the message, or `shown` in its place. */
export function reportSuccess(message: string, code: number, shown = message): void {
  logger
    .genericLog(message, { code, notifyUser: true, notifyOptions: { message: shown } })
    .catch(failure => console.error('A success could not be reported:', failure))
}
