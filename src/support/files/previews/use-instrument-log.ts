import { ref, shallowRef } from 'vue'
import { messageOf } from '@/base/failures'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { Instrument } from '@/instruments/objects/class-lookup'
import { getLogDisplayName, type InstrumentLogItem } from '@/instruments/objects/read-outs'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import { readLogItems, withLogs } from '../connected-instrument'

/** The instrument takes no more characters. */
export const longestEntry = 120

/** One log of an instrument, for a dialog. Failures are reported here; the items then stay as they were. */
export function useInstrumentLog(instrument: Instrument, logId: string) {
  const logName = getLogDisplayName(logId, true)
  const items = shallowRef<InstrumentLogItem[]>([])
  const isReading = ref(false)
  const isAdding = ref(false)
  const newEntry = ref('')

  async function succeeds(work: () => Promise<unknown>, message: string): Promise<boolean> {
    try {
      await work()
      return true
    } catch (failure) {
      reportFailure(failure, LogMap.COMMAND_ERROR, `${message}. ${messageOf(failure)}`)
      return false
    }
  }

  const refresh = () =>
    succeeds(async () => (items.value = await readLogItems(instrument, logId)), `Failed to read ${logName} log entries`)

  async function read(): Promise<void> {
    isReading.value = true
    await refresh()
    isReading.value = false
  }

  async function add(): Promise<void> {
    // A second Enter while the instrument answers would write the entry twice.
    if (isAdding.value || newEntry.value.trim() === '') return
    isAdding.value = true
    const write = () => {
      if (newEntry.value.includes('"')) throw new Error('The instrument takes no double quote (") in an entry')
      return withLogs(instrument).addToLog(logId, newEntry.value)
    }
    if (await succeeds(write, `Failed to update the ${logName} log entry`)) {
      newEntry.value = ''
      await refresh()
    }
    isAdding.value = false
  }

  async function clear(): Promise<void> {
    await succeeds(async () => {
      if (instrument.isVirtual) throw new Error('Not possible with virtual instrument')
      const live = withLogs(instrument)
      await requireSameInstrument(live)
      await live.clearLog(logId)
    }, `Failed to clear the ${logName} log`)
    await read()
  }

  return { logName, items, isReading, isAdding, newEntry, read, add, clear }
}
