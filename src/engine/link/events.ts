/**
 * Keeps a set of handlers for each event name and calls them when that event is emitted. The same
 * function added twice under one name is held, and called, once; removing an unknown one does
 * nothing.
 */
type Handler<Payload> = (payload: Payload) => unknown

export interface Events<Payloads> {
  addEventListener<Name extends keyof Payloads>(name: Name, handler: Handler<Payloads[Name]>): void
  removeEventListener<Name extends keyof Payloads>(name: Name, handler: Handler<Payloads[Name]>): void
  /** Completes when every handler has; fails with the first failure, but only after all of them are done. */
  emit<Name extends keyof Payloads>(name: Name, payload: Payloads[Name]): Promise<void>
}

export function createEvents<Payloads>(): Events<Payloads> {
  const handlers = new Map<keyof Payloads, Set<Handler<never>>>()

  return {
    addEventListener(name, handler) {
      const known = handlers.get(name) ?? new Set()
      handlers.set(name, known.add(handler))
    },
    removeEventListener(name, handler) {
      handlers.get(name)?.delete(handler)
    },
    async emit(name, payload) {
      // The handlers are copied first, so one that adds or removes others affects only later
      // emits. The async wrapper turns a synchronous throw into a rejection, so the remaining
      // handlers still run.
      const called = [...(handlers.get(name) ?? [])].map(async handler => (handler as Handler<typeof payload>)(payload))
      const failed = (await Promise.allSettled(called)).find(outcome => outcome.status === 'rejected')
      if (failed) throw failed.reason
    },
  }
}
