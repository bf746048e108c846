// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { allowStoring, storeStorage } from '@/shell/store-storage'
import { resetLocalStorage } from './resets'

vi.mock('@/instruments/logging/report-failure')
afterEach(() => allowStoring(true))

it.each([
  ['keeps the stores from writing the settings back', false, null],
  ['lets the stores write again when it fails', true, 'dark'],
])('the reset of the settings %s', async (_, fails, stored) => {
  const reload = vi.fn()
  Object.assign(window, { windowBridge: { reload } })
  for (const key of ['quorvaneAppStore', 'diagnosticsStore']) storeStorage.setItem(key, 'old')
  if (fails) vi.spyOn(logger, 'genericLog').mockRejectedValueOnce(new Error('Gone'))

  await resetLocalStorage('Done')
  storeStorage.setItem('quorvaneAppStore', 'dark')
  expect(['quorvaneAppStore', 'diagnosticsStore'].map(storeStorage.getItem)).toEqual([stored, 'old'])
  expect(reload).toHaveBeenCalledTimes(fails ? 0 : 1)
  expect(reportFailure).toHaveBeenCalledTimes(fails ? 1 : 0)
})
