import type { Listener } from '@/host/protocol'

export interface SocketEvents {
  on(event: string, listener: Listener): void
  once(event: string, listener: Listener): void
  off(event: string, listener: Listener): void
  emit(event: string, ...args: unknown[]): void
  /** Forgets what still waits for a listener. */
  clear(): void
}

interface Entry {
  listener: Listener
  isOnce: boolean
}

/**
 * The listeners of one socket. Instruments send their prompt right after the accept, before the page can listen:
 * data waits for its first listener, and later events behind it.
 */
export function createSocketEvents(dataEvent: string): SocketEvents {
  const listeners = new Map<string, Entry[]>()
  let held: [string, unknown[]][] = []
  let isFlowing = false

  function add(event: string, entry: Entry): void {
    listeners.set(event, [...(listeners.get(event) ?? []), entry])
    if (event !== dataEvent || isFlowing) return
    // The caller may go on to add its other listeners first.
    queueMicrotask(() => {
      while (held.length) deliver(...held.shift()!)
      isFlowing = true
    })
  }

  function off(event: string, listener: Listener): void {
    const entries = listeners.get(event) ?? []
    const index = entries.findLastIndex(entry => entry.listener === listener)
    if (index >= 0) listeners.set(event, entries.toSpliced(index, 1))
  }

  function deliver(event: string, args: unknown[]): void {
    const entries = listeners.get(event) ?? []
    if (event === 'error' && !entries.length) console.error('Socket error:', ...args)
    for (const { listener, isOnce } of entries) {
      if (isOnce) off(event, listener)
      try {
        listener(...(args as never[]))
      } catch (error) {
        reportError(error)
      }
    }
  }

  return {
    on: (event, listener) => add(event, { listener, isOnce: false }),
    once: (event, listener) => add(event, { listener, isOnce: true }),
    off,
    emit(event, ...args) {
      if (!isFlowing && (event === dataEvent || held.length)) held.push([event, args])
      else deliver(event, args)
    },
    clear: () => (held = []),
  }
}
