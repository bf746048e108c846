/*
 * Runs the close handler against fake steps and watches their order and number. Fake timers are on
 * in every test, so the pause after a disconnect passes only when a test moves the clock. The
 * tests without a disconnect step never enter that pause and need no clock.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createCloser } from './close-application'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('disconnects, waits, logs and only then closes, once for two clicks', async () => {
  const done: string[] = []
  const step = (name: string) => async () => void done.push(name)
  const close = createCloser(() => ({
    disconnect: step('disconnect'),
    logUnmountApp: step('log'),
    close: () => done.push('close'),
  }))
  // The second call finds the first one running and returns at once, so each step is recorded
  // once.
  const clicks = Promise.all([close(), close()])
  // One millisecond short of the pause of 1000: the link has ended, but nothing is logged or
  // closed yet.
  await vi.advanceTimersByTimeAsync(999)
  expect(done).toEqual(['disconnect'])
  await vi.advanceTimersByTimeAsync(1)
  await clicks
  expect(done).toEqual(['disconnect', 'log', 'close'])
})

it('closes at once without a link', async () => {
  const close = vi.fn()
  await createCloser(() => ({ logUnmountApp: async () => {}, close }))()
  expect(close).toHaveBeenCalledOnce()
})

it('keeps link and window when the user would rather not', async () => {
  const step = vi.fn()
  await createCloser(
    () => ({ disconnect: step, logUnmountApp: step, close: step }),
    async () => false,
  )()
  expect(step).not.toHaveBeenCalled()
})

it('leaves the window open after a failure, and tries again on the next click', async () => {
  const close = vi.fn()
  const logUnmountApp = vi.fn().mockRejectedValueOnce(new Error('disk full')).mockResolvedValue(undefined)
  const click = createCloser(() => ({ logUnmountApp, close }))
  await expect(click()).rejects.toThrow('disk full')
  expect(close).not.toHaveBeenCalled()
  // This works only because the handler resets its running flag in `finally`, after a failure too.
  await click()
  expect(close).toHaveBeenCalledOnce()
})
