// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { confirmDialog } from '@/components/confirm-dialog'
import { mayLeave } from '@/instruments/running-work/may-leave'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useQuestionOnLeaving } from './question-on-leaving'

// Answers No, so all three ways out have to give false.
vi.mock('@/components/confirm-dialog', () => ({ confirmDialog: vi.fn(async () => false) }))
vi.mock('vue-router', () => ({ onBeforeRouteLeave: () => undefined }))

test("a link, the browser's Back and the window's Close share one question", async () => {
  setActivePinia(createPinia())
  // This work never ends, so it is still listed when the question is asked and nothing withdraws
  // the question.
  void useRunningWork().run({ name: 'download', needs: 'window' }, () => new Promise(() => undefined))
  const mayEnd = useQuestionOnLeaving('download')
  // All three are called before any answer is in: the first two meet in mayEnd, the third comes by
  // way of mayLeave.
  expect(await Promise.all([mayEnd(), mayEnd(), mayLeave('window')])).toEqual([false, false, false])
  expect(confirmDialog).toHaveBeenCalledOnce()
})
