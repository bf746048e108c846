import { commit, openDatabase, settle } from '@/engine/log/database'

/**
 * Keeps a value for each key on the disk itself: it is there when `write` completes, and outlasts a killed browser and a
 * flat battery. The browser's local storage is up to a minute late. Nothing here fails: a book that can't be stored lasts as
 * long as this run.
 */
export function createDebtBook<Value extends object>(name: string) {
  let database: Promise<IDBDatabase> | undefined
  let entries: Promise<Map<string, Value>> | undefined
  const open = () => (database ??= openDatabase(name, [created => void created.createObjectStore('debts')]))
  const report = (failure: unknown) => console.error(`"${name}" could not be read or stored:`, failure)

  async function load(): Promise<Map<string, Value>> {
    try {
      const store = (await open()).transaction('debts').objectStore('debts')
      const [keys, values] = await Promise.all([settle(store.getAllKeys()), settle(store.getAll())])
      return new Map(keys.map((key, index) => [String(key), values[index]]))
    } catch (failure) {
      report(failure)
      return new Map()
    }
  }

  async function store(key: string, value: Value | undefined): Promise<void> {
    const transaction = (await open()).transaction('debts', 'readwrite', { durability: 'strict' })
    const store = transaction.objectStore('debts')
    if (value) store.put(value, key)
    else store.delete(key)
    await commit(transaction)
  }

  const read = () => (entries ??= load())

  return {
    read: async (): Promise<Record<string, Value>> => Object.fromEntries(await read()),
    async write(key: string, value: Value | undefined): Promise<void> {
      const all = await read()
      if (value) all.set(key, value)
      else all.delete(key)
      await store(key, value).catch(report)
    },
  }
}
