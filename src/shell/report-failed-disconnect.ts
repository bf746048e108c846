/*
 * Passes a failure on to the shared reporter with a fixed log entry and text.
 */
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'

export const reportFailedDisconnect = (failure: unknown) =>
  reportFailure(failure, LogMap.INSTRUMENT_DISCONNECT_FAILED, 'Error when disconnecting instrument')
