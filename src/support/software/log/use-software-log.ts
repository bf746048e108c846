import { computed, ref, shallowRef, watch } from 'vue'
import { messageOf } from '@/base/failures'
import type { LogRecord } from '@/engine/log/log-store'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'

export const levelChoices = ['ALL', 'DEBUG', 'INFO', 'ERROR'] as const

interface Paging {
  /** Counts from 1. */
  page: number
  rowsPerPage: number
  /** Newest first. */
  descending: boolean
}

/** The application log page by page. Failures are reported here; the rows then stay as they were. */
export function useSoftwareLog() {
  const level = ref<(typeof levelChoices)[number]>('ALL')
  const code = ref<number | 'All'>('All')
  const paging = ref<Paging>({ page: 1, rowsPerPage: 10, descending: true })
  const total = ref(0)
  const rows = shallowRef<LogRecord[]>([])
  const runningReads = ref(0)
  const isClearing = ref(false)

  const filter = computed(() => ({
    ...(level.value !== 'ALL' && { level: level.value }),
    ...(code.value !== 'All' && { code: code.value }),
  }))
  watch(filter, reload)

  /** A rare filter takes long to answer: what an earlier question finds must not stand under a later one. */
  function readLatest<Result>(take: (result: Result) => void) {
    let latest = 0
    return async (read: Promise<Result> | Result) => {
      const turn = ++latest
      runningReads.value++
      try {
        const result = await read
        if (turn === latest) take(result)
      } finally {
        runningReads.value--
      }
    }
  }
  const takeRows = readLatest<LogRecord[]>(found => (rows.value = found))
  const takeTotal = readLatest<number>(found => (total.value = found))

  async function showPage(wanted: Paging, failureText = 'Error loading data from local database'): Promise<void> {
    const { page, rowsPerPage: size, descending } = wanted
    paging.value = { page, rowsPerPage: size, descending }
    const direction = descending ? 'prev' : 'next'
    const read = logger.getFrom?.({ fromIndex: (page - 1) * size, size, filter: filter.value, direction })
    await takeRows(read ?? []).catch(failure => reportFailure(failure, LogMap.READ_LOCAL_DB_ERROR, failureText))
  }

  async function count(): Promise<number> {
    try {
      return (await logger.getSize?.({ filter: filter.value })) ?? 0
    } catch (failure) {
      reportFailure(failure, LogMap.READ_LOCAL_DB_ERROR, 'Error reading log database size')
      return 0
    }
  }

  /** The first page doesn't wait for the count, which looks at every record. */
  async function reload(): Promise<void> {
    await Promise.all([showPage({ ...paging.value, page: 1 }, 'Error reading local database'), takeTotal(count())])
  }

  async function clear(): Promise<void> {
    isClearing.value = true
    try {
      await logger.clearAllLogs?.()
      await reload()
    } catch (failure) {
      await logger.genericLog(messageOf(failure), {
        code: LogMap.WRITE_LOCAL_DB_ERROR,
        level: 'ERROR',
        notifyUser: true,
        notifyOptions: { message: 'Error clearing local database' },
      })
    } finally {
      isClearing.value = false
    }
  }

  const isReading = computed(() => runningReads.value > 0 || isClearing.value)
  return { level, code, paging, total, rows, isReading, isClearing, reload, showPage, clear }
}
