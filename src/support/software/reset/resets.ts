import { commandLineTool, LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { allowStoring } from '@/shell/store-storage'

/** The states of the diagnostics and live-data pages are not among them. */
const settingsKeys = ['quorvaneCommandLineToolStore', 'quorvaneAppStore', 'quorvaneConnectionStore']

// Each takes the text that tells the user of its success, and reports its own failure.

export async function resetSoftwareLog(doneText: string): Promise<void> {
  try {
    logger.genericInsight('Using feature', { name: 'Clear software log', function: 'resetSoftwareLog' })
    await logger.clearAllLogs?.()
    await reportDone('Software logger cleared', doneText)
  } catch (failure) {
    reportFailure(failure, LogMap.CLEAR_LOG_FAILED, 'Error clearing logger database')
  }
}

export async function resetCommandLog(doneText: string): Promise<void> {
  try {
    logger.genericInsight('Using feature', { name: 'Clear command log', function: 'resetCommandLog' })
    commandLineTool.clearHistory()
    await reportDone('Command line log cleared', doneText)
  } catch (failure) {
    reportFailure(failure, LogMap.CLEAR_LOG_FAILED, 'Error clearing command log')
  }
}

export async function resetLocalStorage(doneText: string): Promise<void> {
  try {
    logger.genericInsight('Using feature', { name: 'Clear local storage', function: 'resetLocalStorage' })
    // The page runs on until the reload takes hold, and any change in a store would write its whole entry back.
    allowStoring(false)
    for (const key of settingsKeys) localStorage.removeItem(key)
    await reportDone('Software settings cleared', doneText)
    if (window.windowBridge) window.windowBridge.reload()
    else location.reload()
  } catch (failure) {
    allowStoring(true)
    reportFailure(failure, LogMap.CLEAR_LOG_FAILED, 'Error resetting local storage')
  }
}

function reportDone(message: string, shown: string): Promise<void> {
  const notification = { notifyUser: true, notifyOptions: { message: shown } }
  return logger.genericLog(message, { code: LogMap.CLEAR_LOG_OK, level: 'INFO', copyInsight: false, ...notification })
}
