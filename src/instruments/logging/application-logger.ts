import { toRaw } from 'vue'
import type { CommandError } from '@/engine/command-error'
import type { Device } from '@/engine/link/device'
import { createEvents, type Events } from '@/engine/link/events'
import { createLogStore, type LogRecord, type LogStore } from '@/engine/log/log-store'
import { LogMap } from './log-codes'
import { createTelemetry, type Properties } from './telemetry'

type LogLevel = 'INFO' | 'ERROR' | 'DEBUG'

interface LogOptions {
  /** A number of `LogMap`. */
  code?: number
  level?: LogLevel
  /** Off for plain messages, on for errors. */
  copyConsole?: boolean
  /** False keeps the record from the telemetry service. */
  copyInsight?: boolean
  notifyUser?: boolean
  /** Go to the notification as they are; `message` replaces the text. */
  notifyOptions?: { message?: string; [option: string]: unknown }
}

export interface Notification {
  type: 'info' | 'negative' | 'positive'
  message: string
  [option: string]: unknown
}

/** Where the logger learns what stands in every record. */
export interface LoggerSources {
  device: Pick<Device, 'addEventListener' | 'removeEventListener'>
  /** Kind and options of the present link. */
  getConnectionOptions(): unknown
  getInstrument(): LoggedInstrument | undefined
}

interface LoggedInstrument {
  id: string
  serialNumber: number
  family: string
  type: string
  readonly fwVersion: unknown
  hardware: unknown
}

export interface Logger extends Partial<Pick<LogStore, 'getAllLogs' | 'clearAllLogs' | 'getFrom' | 'getSize'>> {
  /** The telemetry properties never get into the stored record. */
  genericLog(message: string, options?: LogOptions, telemetryProperties?: Properties): Promise<void>
  /** Anything but an error is ignored. */
  genericError(error: unknown, options?: LogOptions): Promise<void>
  /** A telemetry event only. */
  genericInsight(name: string, properties?: Properties): void
  /** Completes the record and stores it; never fails. */
  addLog(record: LogRecord): Promise<void>
  /** "-1" where the log can't be stored. */
  readonly logUUID: string
  addEventListener: Events<LoggerEvents>['addEventListener']
  removeEventListener: Events<LoggerEvents>['removeEventListener']
  /** From then on it stores its records, and by itself records uncaught errors and failed commands. */
  start(sources: LoggerSources): Promise<void>
  /** Ends the recording of uncaught errors and failed commands. */
  dispose(): void
}

interface LoggerEvents {
  notify: Notification
}

const telemetry = createTelemetry()

/** Notifies and reports from the first moment on. */
export function createLogger(): Logger {
  const events = createEvents<LoggerEvents>()
  let sources: LoggerSources | undefined
  let store: LogStore | undefined

  async function addLog(record: LogRecord): Promise<void> {
    try {
      const entry = {
        ...record,
        appName: 'quorvane',
        appVersion: __APP_VERSION__,
        when: new Date(),
        connectionOptions: sources?.getConnectionOptions(),
        instrumentInfo: describeInstrument(sources?.getInstrument()),
      }
      await store?.addLog(copyPlainly(entry))
    } catch (failure) {
      console.warn('Add log failed: ', failure)
    }
  }

  async function notify(level: LogLevel, message: string, options: LogOptions): Promise<void> {
    if (!options.notifyUser) return
    const type = level === 'DEBUG' ? 'info' : level === 'ERROR' ? 'negative' : 'positive'
    await events.emit('notify', { type, message, ...options.notifyOptions })
  }

  const logger: Logger = {
    async genericLog(message, options = {}, telemetryProperties = {}) {
      const { code = LogMap.GENERIC_LOG, level = 'INFO' } = options
      if (options.copyConsole) copyToConsole(level, message)
      await notify(level, message, options)
      await addLog({ type: 'LOG', level, code, message })
      if (options.copyInsight !== false) telemetry.trackEvent(message, { code, level, ...telemetryProperties })
    },
    async genericError(error, options = {}) {
      if (!(error instanceof Error)) return
      const { code = LogMap.GENERIC_ERROR, level = 'ERROR' } = options
      if (options.copyConsole !== false) copyToConsole(level, error)
      await notify(level, error.message, options)
      const message = options.notifyOptions?.message ?? error.message
      const cause = `${error.message}. ${describeCause(error.cause)}`
      await addLog({ type: 'ERROR', level, code, message, cause, stack: error.stack })
      if (options.copyInsight !== false) telemetry.trackException(error, { code, message })
    },
    genericInsight: (name, properties = {}) => telemetry.trackEvent(name, properties),
    addLog,
    logUUID: '-1',
    addEventListener: events.addEventListener,
    removeEventListener: events.removeEventListener,
    async start(given) {
      sources = given
      try {
        store = await createLogStore()
        const { getAllLogs, clearAllLogs, getFrom, getSize, logUUID } = store
        Object.assign(logger, { getAllLogs, clearAllLogs, getFrom, getSize, logUUID })
      } catch (failure) {
        console.warn('The log can not be stored:', failure)
      }
      window.addEventListener('error', onWindowError)
      window.addEventListener('unhandledrejection', onRejection)
      sources.device.addEventListener('COMMANDERROR', onCommandError)
    },
    dispose() {
      window.removeEventListener('error', onWindowError)
      window.removeEventListener('unhandledrejection', onRejection)
      sources?.device.removeEventListener('COMMANDERROR', onCommandError)
    },
  }

  /** Records what nobody waits for. */
  function recordFailure(failure: unknown, record: LogRecord, details: Properties = {}): void {
    void addLog({ level: 'ERROR', ...record })
    telemetry.trackException(failure, { code: record.code, message: record.message, ...details })
  }

  let lastPlace = ''
  const onWindowError = (event: ErrorEvent) => {
    const { message, filename: source, lineno, colno } = event
    // One fault in a drawing loop would fill the log.
    const place = [source, lineno, colno].join(':')
    if (place === lastPlace) return
    lastPlace = place
    const error = event.error as Error | null | undefined
    const cause = error?.cause === undefined ? undefined : describeCause(error.cause)
    const record = { type: 'ERROR', code: LogMap.GENERIC_ERROR, message, cause, stack: error?.stack }
    recordFailure(error ?? message, { ...record, source, lineno, colno })
  }
  const onRejection = ({ reason }: PromiseRejectionEvent) => {
    const message: unknown = reason ?? 'Error in promise'
    // An error object loses its text where the log is written out as JSON; the stack begins with it.
    const stack = reason instanceof Error ? reason.stack : undefined
    recordFailure(message, { type: 'ERROR', code: LogMap.GENERIC_UNHANDLED_ERROR, message, stack })
  }
  const onCommandError = (error: CommandError) => {
    const { apiName, commandName, parser, arguments: values, commandString } = error.command
    const command = { apiName, commandName, parser: parser.name, arguments: values, commandString }
    const { message, cause, stack } = error
    const record = { type: 'COMMANDERROR', code: LogMap.COMMAND_ERROR, message, ...command, cause, stack }
    recordFailure(error, record, command)
  }

  return logger
}

function copyToConsole(level: LogLevel, value: unknown): void {
  const write = { DEBUG: console.debug, ERROR: console.error, INFO: console.log }[level]
  write(value)
}

function describeInstrument(instrument: LoggedInstrument | undefined): LogRecord | undefined {
  if (!instrument) return undefined
  const { id, serialNumber, family, type, fwVersion, hardware } = instrument
  return { id, serialNumber, family, type, fwVersion, hardware }
}

function describeCause(cause: unknown): string {
  if (cause instanceof Error) return cause.message
  if (!cause) return 'Unknown'
  try {
    return JSON.stringify(cause)
  } catch {
    // Refers to itself, for one.
    return String(cause)
  }
}

/** The database takes neither Vue's proxies nor functions; one such field must not cost the whole record. */
function copyPlainly(entry: LogRecord): LogRecord {
  const fields = Object.entries(entry).filter(([, value]) => value !== undefined)
  return Object.fromEntries(fields.map(([name, value]) => [name, copyValue(value)]))
}

function copyValue(value: unknown): unknown {
  try {
    return structuredClone(toRaw(value))
  } catch {
    // Holds a proxy or a function further inside.
  }
  try {
    return JSON.parse(JSON.stringify(value))
  } catch {
    return String(value)
  }
}
