import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import type { LogRecord } from '@/engine/log/log-store'
import { logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { useSoftwareLog } from './use-software-log'

vi.mock('@/instruments/logging/report-failure')
afterEach(() => {
  Object.assign(logger, { getFrom: undefined, getSize: undefined })
  vi.clearAllMocks()
})

it('goes back to the first page with a new filter, whose rows no slower read replaces', async () => {
  const answers: ((rows: LogRecord[]) => void)[] = []
  logger.getFrom = vi.fn(() => new Promise<LogRecord[]>(resolve => answers.push(resolve)))
  logger.getSize = vi.fn(async () => 7)
  const log = useSoftwareLog()

  const slow = log.showPage({ page: 2, rowsPerPage: 20, descending: false })
  expect(logger.getFrom).toHaveBeenLastCalledWith({ fromIndex: 20, size: 20, filter: {}, direction: 'next' })
  expect(logger.getSize).not.toHaveBeenCalled()
  log.level.value = 'ERROR'
  log.code.value = 1000
  await nextTick()
  const filter = { level: 'ERROR', code: 1000 }
  expect(logger.getFrom).toHaveBeenLastCalledWith({ fromIndex: 0, size: 20, filter, direction: 'next' })

  answers[1]([{ id: 'filtered' }])
  answers[0]([{ id: 'stale' }])
  await slow
  expect([log.rows.value, log.total.value, log.isReading.value]).toEqual([[{ id: 'filtered' }], 7, false])
})

it('keeps its rows when a read fails, and is empty without a database', async () => {
  const log = useSoftwareLog()
  await log.reload()
  expect([log.rows.value, log.total.value]).toEqual([[], 0])
  expect(reportFailure).not.toHaveBeenCalled()

  const failure = new Error('Gone')
  logger.getFrom = vi
    .fn()
    .mockResolvedValueOnce([{ id: 1 }])
    .mockRejectedValue(failure)
  await log.reload()
  await log.showPage({ page: 2, rowsPerPage: 10, descending: true })
  expect([log.rows.value, log.paging.value.page, log.isReading.value]).toEqual([[{ id: 1 }], 2, false])
  expect(reportFailure).toHaveBeenCalledExactlyOnceWith(failure, 1905, 'Error loading data from local database')
})
