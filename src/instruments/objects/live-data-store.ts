import { markRaw, shallowReadonly, shallowRef, triggerRef, type ShallowRef } from 'vue'
import type { LiveRecord, RecordColumns, RecordRingBuffer, StoredRecord } from './record-ring-buffer'

export interface RecordCount {
  /** Records of the class since the store was made; resets don't change it. */
  count: number
  /** Whether the last record arrived undamaged. */
  isPackageValid: boolean
  /** Whether the instrument vouches for the last record's data; only for classes that tell. */
  isDataValid?: boolean
}

type RecordCounts = ReadonlyMap<string, RecordCount>
/** Changes at the store's period. Its content is shallow and shared: read it, never change it. */
export type LiveValue<Value> = Readonly<ShallowRef<Value>>

interface PastOptions {
  /** So many published records before the newest one; -1 for all that are kept. */
  includePast: number
}

/**
 * The newest records of a streaming instrument. Records are stored as they arrive; pages hear of them at a fixed
 * period, however many there are:
 *
 *     const newest = store.instantSubscribe('VelocityDataV3')
 *     watch(newest, record => draw(record))
 *     onUnmounted(() => store.instantUnsubscribe('VelocityDataV3'))
 */
export interface LiveDataStore {
  /** Returns the record's time, if it has one. A damaged record is only counted: no reader gets its values or time. */
  addData(record: LiveRecord): unknown
  /** The newest record; undefined until one arrives and after a reset. */
  instantSubscribe(className: string): LiveValue<StoredRecord | undefined>
  instantUnsubscribe(className: string): true
  /** Every record since the refresh before, at most one buffer full. */
  rawSubscribe(
    className: string,
    options?: PastOptions,
  ): { rawRef: LiveValue<RecordColumns | undefined>; pastData?: RecordColumns }
  rawUnsubscribe(className: string): true
  counterSubscribe(): LiveValue<RecordCounts>
  counterUnsubscribe(): true
  readRawCounts(): RecordCounts
  readBufferSize(className: string): number
  /** Records `from` up to, not including, `to`; a negative `from` counts back from the last published record. */
  readRaw(className: string, from?: number, to?: number): RecordColumns
  start(): void
  stop(): void
  /** Empties everything but the counts and the subscriptions. */
  reset(): void
  /** True when publication is now paused. */
  togglePause(): boolean
}

interface ClassEntry {
  store: RecordRingBuffer
  instantSubscribers: number
  instant: ShallowRef<StoredRecord | undefined>
  rawSubscribers: number
  raw: ShallowRef<RecordColumns | undefined>
  /** Number of the last published record. */
  atIndex: number
}

export function createLiveDataStore(stores: readonly RecordRingBuffer[], refreshPeriodMs: number): LiveDataStore {
  const entries = new Map<string, ClassEntry>()
  for (const store of stores) {
    entries.set(store.className, {
      store,
      instantSubscribers: 0,
      instant: shallowRef(),
      rawSubscribers: 0,
      raw: shallowRef(),
      atIndex: store.index,
    })
  }
  const counts = new Map<string, RecordCount>()
  const counter = shallowRef<RecordCounts>(counts)
  let counterSubscribers = 0
  let timer: ReturnType<typeof setInterval> | undefined

  function entryOf(className: string): ClassEntry {
    const entry = entries.get(className)
    if (!entry) throw new Error(`Does not have a store with this name ${className}`)
    return entry
  }

  function publish(entry: ClassEntry) {
    const { store, atIndex } = entry
    if (store.index < 0 || store.index === atIndex) return
    if (entry.instantSubscribers > 0) {
      const { lastIndex, data } = store.readInstantValue()
      entry.instant.value = data
      entry.atIndex = lastIndex
    }
    if (entry.rawSubscribers > 0) {
      // From the position before this refresh, which the newest value above has already moved.
      const { lastIndex, data } = store.readData(true, atIndex + 1)
      entry.raw.value = data
      entry.atIndex = lastIndex
    }
  }

  function refresh() {
    for (const entry of entries.values()) publish(entry)
    // The map is changed in place, which nobody would notice.
    if (counterSubscribers > 0) triggerRef(counter)
  }

  function readRaw(className: string, from = 0, to?: number): RecordColumns {
    const { store, atIndex } = entryOf(className)
    return store.readData(true, from < 0 ? atIndex + from : from, to).data
  }

  function readPast(className: string, { includePast }: PastOptions): RecordColumns {
    const { atIndex } = entryOf(className)
    return readRaw(className, includePast < 0 ? 0 : Math.max(atIndex - includePast, 0), atIndex + 1)
  }

  const liveDataStore: LiveDataStore = {
    addData(record) {
      const { className, isValid } = record
      const { store } = entryOf(className)
      const isDataValid = readDataValidity(record)
      const dateTime = isValid ? store.addData(record) : undefined
      const count = (counts.get(className)?.count ?? 0) + 1
      counts.set(className, { count, isPackageValid: isValid, ...(isDataValid !== undefined && { isDataValid }) })
      return dateTime
    },

    instantSubscribe(className) {
      const entry = entryOf(className)
      entry.instantSubscribers++
      return shallowReadonly(entry.instant)
    },
    instantUnsubscribe(className) {
      const entry = entryOf(className)
      entry.instantSubscribers = Math.max(entry.instantSubscribers - 1, 0)
      return true
    },

    rawSubscribe(className, options) {
      const entry = entryOf(className)
      entry.rawSubscribers++
      return {
        rawRef: shallowReadonly(entry.raw),
        ...(options && { pastData: readPast(className, options) }),
      }
    },
    rawUnsubscribe(className) {
      const entry = entries.get(className)
      if (!entry) throw new Error('Does not have a store with this name')
      entry.rawSubscribers = Math.max(entry.rawSubscribers - 1, 0)
      return true
    },

    counterSubscribe() {
      counterSubscribers++
      return shallowReadonly(counter)
    },
    counterUnsubscribe() {
      counterSubscribers = Math.max(counterSubscribers - 1, 0)
      return true
    },
    readRawCounts: () => counts,
    readBufferSize: className => entryOf(className).store.bufferLength,
    readRaw,

    start() {
      timer ??= setInterval(refresh, refreshPeriodMs)
    },
    stop() {
      clearInterval(timer)
      timer = undefined
    },
    reset() {
      for (const entry of entries.values()) {
        entry.store.reset()
        entry.atIndex = -1
        entry.instant.value = undefined
        entry.raw.value = undefined
      }
    },
    togglePause() {
      const isRunning = timer !== undefined
      if (isRunning) liveDataStore.stop()
      else liveDataStore.start()
      return isRunning
    },
  }
  return markRaw(liveDataStore)
}

type Flags = Record<string, boolean | undefined>

const beamsAreValid = (status: Flags) => !!(status.beam1FomValid && status.beam2FomValid && status.beam3FomValid)

/** Record id to what the record's status says about its data. */
const dataValidity = new Map<number, (status: Flags) => boolean>([
  [130, status => !!status.isValid],
  [170, status => !!(status.altimeterDistanceValid && status.altimeterQualityValid)],
  [180, beamsAreValid],
  [190, beamsAreValid],
])

function readDataValidity(record: LiveRecord): boolean | undefined {
  return dataValidity.get(record.id)?.((record as LiveRecord & { status?: Flags }).status ?? {})
}
