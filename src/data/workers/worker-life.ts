import type { Converter, PageMessage } from './converter'

// No event tells a page that its worker is gone. But a lock is freed when its holder ends, for whatever reason: so a
// worker holds the lock of its name from its first message on.

/** The whole program of a conversion's worker. */
export function runWorker(converter: Converter): void {
  const holding = holdOwnLock()
  self.onmessage = (event: MessageEvent<PageMessage>) => holding.then(() => converter.handleMessage(event))
}

/** Completes when this worker has the lock, which it never gives back. */
function holdOwnLock(): Promise<void> {
  return new Promise(resolve => {
    if (!navigator.locks || self.name === '') return resolve()
    void navigator.locks.request(self.name, () => new Promise(() => resolve()))
  })
}

/** Completes when the worker of that name has ended. Ask only after something was heard of it. */
export function waitForWorkerEnd(name: string): Promise<void> {
  return new Promise(resolve => void globalThis.navigator?.locks?.request(name, () => resolve()))
}
