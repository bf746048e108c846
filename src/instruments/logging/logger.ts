import { buildLogger, createLogger, type Logger, type LoggerSources } from './application-logger'
import { useCommandLineTool, type CommandLineLog, type CommandLineSource } from './command-line-log'

export { createLogger, useCommandLineTool }
export { LogMap } from './log-codes'
export type { Logger, Notification } from './application-logger'

/** Notifies and reports from the first moment on; stores records once `startLogging` has run. */
export let logger: Logger = buildLogger()
/** The transcript of the command channel. */
export let commandLineTool: CommandLineLog = useCommandLineTool()
/** Names this installation; "-1" until `startLogging` has run, and where the log can't be stored. */
export let appUUID = '-1'

/**
 * The boot step, before the first page is mounted. What stands in the records is handed over here, because the stores
 * that know it log themselves.
 */
export async function startLogging(sources: LoggerSources & CommandLineSource): Promise<void> {
  logger = await createLogger(sources)
  commandLineTool = useCommandLineTool(sources)
  appUUID = logger.logUUID
}
