import { commit, openDatabase, settle } from '@/engine/log/database'

/**
 * Keeps a value for each key on the disk itself: it is there when `write` completes, and outlasts a killed browser and a
 * flat battery. The browser's local storage is up to a minute late.
 */
export function createDebtBook<Value extends object>(name: string) {
  let database: Promise<IDBDatabase> | undefined
  const open = () => (database ??= openDatabase(name, [created => void created.createObjectStore('debts')]))

  return {
    async read(): Promise<Record<string, Value>> {
      const store = (await open()).transaction('debts').objectStore('debts')
      const [keys, values] = await Promise.all([settle(store.getAllKeys()), settle(store.getAll())])
      return Object.fromEntries(keys.map((key, index) => [String(key), values[index]]))
    },
    async write(key: string, value: Value | undefined): Promise<void> {
      const transaction = (await open()).transaction('debts', 'readwrite', { durability: 'strict' })
      const store = transaction.objectStore('debts')
      if (value) store.put(value, key)
      else store.delete(key)
      await commit(transaction)
    },
  }
}
