import type { ServiceFactory } from '@/host/services/service'

/** Runs a service in a test, without channel and page. */
export function runService(factory: ServiceFactory) {
  const events: [string, ...unknown[]][] = []
  const waiting = new Set<() => void>()
  const flow = { pause() {}, resume() {} }
  const service = factory({
    emit(...event) {
      events.push(event)
      waiting.forEach(look => look())
    },
    onFlow: control => Object.assign(flow, control),
  })

  /** The arguments of the first such event, which may have happened already. */
  function waitForEvent(name: string): Promise<unknown[]> {
    return waitUntil(() => events.find(event => event[0] === name)?.slice(1))
  }

  function waitUntil<T>(find: () => T | undefined): Promise<T> {
    return new Promise(resolve => {
      const look = () => {
        const found = find()
        if (found === undefined) return
        waiting.delete(look)
        resolve(found)
      }
      waiting.add(look)
      look()
    })
  }

  return {
    events,
    flow,
    dispose: async () => service.dispose(),
    call: async (operation: string, ...args: unknown[]) => service.operations[operation](...(args as never[])),
    waitForEvent,
    /** Completes with all bytes of the events when there are at least so many. */
    waitForBytes: (name: string, count: number) =>
      waitUntil(() => {
        const parts = events.filter(event => event[0] === name).map(event => event[1] as Uint8Array)
        return parts.reduce((size, part) => size + part.length, 0) >= count ? Buffer.concat(parts) : undefined
      }),
  }
}
