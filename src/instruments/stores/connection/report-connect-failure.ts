import { LogMap, logger } from '@/instruments/logging/logger'

/** Tells the user, and goes on whatever becomes of the log record. */
export function reportConnectFailure(failure: unknown, message?: string, notifyUser = true): void {
  const error = failure instanceof Error ? failure : new Error(String(failure))
  const notifyOptions = message === undefined ? undefined : { message }
  logger
    .genericError(error, { code: LogMap.INSTRUMENT_CONNECT_FAILED, notifyUser, notifyOptions })
    .catch(reason => console.error('A failed connect could not be reported:', reason))
}
