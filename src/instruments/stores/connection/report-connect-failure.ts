/*
 * Reports a failure under the connect-failure log code; the user is notified unless the caller
 * declines.
 */
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'

export function reportConnectFailure(failure: unknown, message?: string, notifyUser = true): void {
  reportFailure(failure, LogMap.INSTRUMENT_CONNECT_FAILED, message, notifyUser)
}
