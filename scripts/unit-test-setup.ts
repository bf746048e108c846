/** Runs before every file of unit tests, so that none of them depends on an idle machine. */
import { afterAll, inject, vi } from 'vitest'

declare module 'vitest' {
  interface ProvidedContext {
    waitLimitMs: number
  }
}

// These two give up after one second, and have no setting for it as `expect.poll` has.
for (const name of ['waitFor', 'waitUntil'] as const) {
  const wait = vi[name]
  const waitLonger = (check: () => never, options: Parameters<typeof wait>[1]) =>
    wait(check, typeof options === 'number' ? options : { timeout: inject('waitLimitMs'), ...options })
  Object.assign(vi, { [name]: waitLonger })
}

// A browser ends a page's timers with the page. Here they are Node's and run until the process is ended, which can be
// long after the document has gone: the end of a dialog's transition, say, would then fail the whole run.
let hasEnded = false
for (const name of ['setTimeout', 'setInterval', 'setImmediate'] as const) {
  const endingWithFile = new Proxy(globalThis[name], {
    apply(start, _, [callback, ...rest]) {
      const unlessEnded = (...values: unknown[]) => hasEnded || callback(...values)
      return Reflect.apply(start, globalThis, [unlessEnded, ...rest])
    },
  })
  Object.assign(globalThis, { [name]: endingWithFile })
}

// Newer versions of Node.js have a storage of their own, which hides the one of the test browser.
if ('document' in globalThis) {
  const { Window } = await import('happy-dom')
  Object.defineProperty(globalThis, 'localStorage', { value: new Window().localStorage, configurable: true })
}

// The first to be registered is the last to run.
afterAll(async () => {
  // A lazy import fails when its environment is taken away under it.
  await vi.dynamicImportSettled()
  hasEnded = true
})
