import { createLogger, type LoggerSources } from './application-logger'
import { useCommandLineTool, type CommandLineSource } from './command-line-log'

export { createLogger, useCommandLineTool }
export { LogMap } from './log-codes'
export type { Logger, Notification } from './application-logger'

export const logger = createLogger()
/** The transcript of the command channel. */
export const commandLineTool = useCommandLineTool()
/** Names this installation; "-1" until `startLogging` has run, and where the log can't be stored. */
export let appUUID = '-1'

/**
 * The boot step, before the first page is mounted. What stands in the records is handed over here, because the stores
 * that know it log themselves.
 */
export async function startLogging(sources: LoggerSources & CommandLineSource): Promise<void> {
  await logger.start(sources)
  commandLineTool.follow(sources)
  appUUID = logger.logUUID
}
