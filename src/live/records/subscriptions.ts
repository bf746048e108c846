import { onScopeDispose, shallowRef, watch } from 'vue'
import type { LiveDataStore, LiveValue } from '@/instruments/objects/live-data-store'
import { readRawSafe } from './columns'
import type { Columns, LiveRecords, RecordClassName } from './records'

/** The newest record of a class, for as long as the calling component lives. It may hold one at once. */
export function useLatestRecord<Name extends RecordClassName>(store: LiveDataStore, className: Name) {
  const latest = store.instantSubscribe(className)
  onScopeDispose(() => store.instantUnsubscribe(className))
  return latest as LiveValue<LiveRecords[Name] | undefined>
}

/** The records since the refresh before, for as long as the calling component lives; at first the newest ones held. */
export function useRecordBatches<Name extends RecordClassName>(store: LiveDataStore, className: Name) {
  type Batch = Columns<LiveRecords[Name]> | undefined
  const { rawRef } = store.rawSubscribe(className)
  onScopeDispose(() => store.rawUnsubscribe(className))
  // Not the shared value, which stands where its last subscriber left it.
  const batch = shallowRef(readRawSafe(store, className, -1))
  watch(rawRef, columns => (batch.value = columns as Batch), { flush: 'sync' })
  return batch as LiveValue<Batch>
}
