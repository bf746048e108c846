/** The result of a database request. */
export function settle<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

/** Completes when the transaction's changes are kept. */
export function commit(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error)
  })
}

/** Each upgrade step brings the database from the version of its position to the next. */
export function openDatabase(name: string, upgrades: readonly ((database: IDBDatabase) => void)[]) {
  const request = indexedDB.open(name, upgrades.length)
  request.onupgradeneeded = ({ oldVersion }) => {
    for (const upgrade of upgrades.slice(oldVersion)) upgrade(request.result)
  }
  return settle(request)
}

/**
 * Visits entries until `visit` returns false; a number jumps ahead by so many. It must not await anything: the
 * transaction would end.
 */
export function walk(
  request: IDBRequest<IDBCursorWithValue | null>,
  visit: (cursor: IDBCursorWithValue) => boolean | number,
): Promise<void> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => {
      const cursor = request.result
      const next = cursor && visit(cursor)
      if (!cursor || !next) resolve()
      else if (next === true) cursor.continue()
      else cursor.advance(next)
    }
    request.onerror = () => reject(request.error)
  })
}
