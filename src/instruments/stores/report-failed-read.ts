import { reportFailure } from '../logging/report-failure'
import { useConnectionStore } from './connection-store'

/**
 * For what a page reads unasked. A Disconnect that first ends a stream uncovers the page just before the link goes: that
 * failure is only logged.
 */
export function reportFailedRead(failure: unknown, code: number, message: string): void {
  reportFailure(failure, code, message, !useConnectionStore().device.isClosing)
}
