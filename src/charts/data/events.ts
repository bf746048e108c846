import type { Disposer } from '../chart-types'

/** Named events without data. Listeners are called at once, in the order in which they were added. */
export class Events<Name extends string> {
  readonly #listeners = new Map<Name, Set<() => void>>()

  on(name: Name, listener: () => void): Disposer {
    this.#listeners.set(name, (this.#listeners.get(name) ?? new Set()).add(listener))
    return () => this.off(name, listener)
  }

  off(name: Name, listener: () => void): void {
    this.#listeners.get(name)?.delete(listener)
  }

  protected emit(name: Name): void {
    this.#listeners.get(name)?.forEach(listener => listener())
  }

  // Vue makes no proxy of an object with a tag of its own: wherever one of these is put, it stays out of reactivity.
  get [Symbol.toStringTag](): string {
    return this.constructor.name
  }
}

/** One disposer that runs the given ones in their order. */
export function disposeAll(...disposers: Disposer[]): Disposer {
  return () => disposers.forEach(dispose => dispose())
}
