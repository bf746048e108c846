import { UAParser } from 'ua-parser-js'
import { maskSecrets } from '@/engine/masking'
import { commit, openDatabase, settle, walk } from './database'

export type LogRecord = Record<string, unknown>

interface LogStoreOptions {
  dbName?: string
  /** Older entries are removed when the store opens. */
  ttlDays?: number
}

interface LogQuery {
  /** Entries at or after this time. */
  fromDate?: Date
  /** Field values that an entry must have, exactly. */
  filter?: LogRecord
  /** "next" (oldest first) or "prev". */
  direction?: 'next' | 'prev'
}

interface LogPageQuery extends LogQuery {
  /** So many matching entries are left out first. */
  fromIndex?: number
  size?: number
}

export interface LogStore {
  addLog(entry: LogRecord): Promise<void>
  /** Oldest first. */
  getAllLogs(): Promise<LogRecord[]>
  clearAllLogs(): Promise<void>
  getFrom(query?: LogPageQuery): Promise<LogRecord[]>
  getSize(query?: LogQuery): Promise<number>
  /** Names this installation. */
  readonly logUUID: string
}

const dayMs = 86_400_000

/** Opens the log in the window's own database. Passwords and the host's access token never get into it. */
export async function createLogStore({ dbName = 'tavrel-db', ttlDays = 30 }: LogStoreOptions = {}): Promise<LogStore> {
  const database = await openDatabase(dbName, [
    database => {
      const logs = database.createObjectStore('logs', { keyPath: 'id', autoIncrement: true })
      logs.createIndex('by-when', 'when')
    },
    database => database.createObjectStore('config', { keyPath: 'key' }),
  ])
  const logsByTime = () => database.transaction('logs').objectStore('logs').index('by-when')

  await removeUntil(database, new Date(Date.now() - ttlDays * dayMs))
  const logUUID = await readInstallationId(database)

  return {
    logUUID,
    async addLog(entry) {
      // Asked before the transaction begins: one that waits for something else ends by itself.
      const osInfo = await readOsInfo()
      const userAgent = new UAParser(globalThis.navigator?.userAgent).getResult()
      const transaction = database.transaction('logs', 'readwrite')
      transaction.objectStore('logs').add({ ...maskSecrets(entry), userAgent, ...(osInfo && { osInfo }) })
      await commit(transaction)
    },
    getAllLogs: () => settle(logsByTime().getAll()),
    async clearAllLogs() {
      const transaction = database.transaction('logs', 'readwrite')
      transaction.objectStore('logs').clear()
      await commit(transaction)
    },
    async getFrom({ fromDate, fromIndex = 0, size = Infinity, filter = {}, direction = 'next' } = {}) {
      const entries: LogRecord[] = []
      if (size <= 0) return entries
      let skipped = 0
      await walk(logsByTime().openCursor(rangeFrom(fromDate), direction), ({ value }) => {
        // Without a filter the entries before the page need not be read.
        if (skipped < fromIndex && Object.keys(filter).length === 0) return (skipped = fromIndex)
        if (!matches(value, filter)) return true
        if (skipped < fromIndex) skipped++
        else entries.push(value)
        return entries.length < size
      })
      return entries
    },
    async getSize({ fromDate, filter = {} } = {}) {
      if (Object.keys(filter).length === 0) return settle(logsByTime().count(rangeFrom(fromDate)))
      let size = 0
      await walk(logsByTime().openCursor(rangeFrom(fromDate)), ({ value }) => {
        if (matches(value, filter)) size++
        return true
      })
      return size
    },
  }
}

function rangeFrom(date?: Date): IDBKeyRange | undefined {
  return date && IDBKeyRange.lowerBound(date)
}

function matches(entry: unknown, filter: LogRecord = {}): boolean {
  if (typeof entry !== 'object' || entry === null) return false
  return Object.entries(filter).every(
    ([key, value]) => Object.hasOwn(entry, key) && (entry as LogRecord)[key] === value,
  )
}

async function removeUntil(database: IDBDatabase, end: Date): Promise<void> {
  const transaction = database.transaction('logs', 'readwrite')
  const expired = transaction.objectStore('logs').index('by-when').openCursor(IDBKeyRange.upperBound(end))
  const visited = walk(expired, cursor => {
    cursor.delete()
    return true
  })
  await Promise.all([visited, commit(transaction)])
}

async function readInstallationId(database: IDBDatabase): Promise<string> {
  const transaction = database.transaction('config', 'readwrite')
  const config = transaction.objectStore('config')
  const entry: { value: string } | undefined = await settle(config.get('logUUID'))
  if (entry) return entry.value
  const value = crypto.randomUUID()
  config.add({ key: 'logUUID', value })
  await commit(transaction)
  return value
}

/** Only the desktop shell knows; a record without it is better than none. */
async function readOsInfo(): Promise<LogRecord | undefined> {
  try {
    return await globalThis.window?.os?.getOs()
  } catch (failure) {
    console.warn('No operating-system information for the log', failure)
    return undefined
  }
}
