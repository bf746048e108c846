import { ref, type Ref } from 'vue'

type ObservableFields<State> = { readonly [Name in keyof State]: Ref<State[Name]> }

/** Observable fields that can outlive a run in the local storage, under a name given as text. */
export class PersistedState<State extends object> {
  readonly #key: string
  readonly #fields: ObservableFields<State>

  constructor(key: string, defaults: State) {
    this.#key = key
    const stored = this.loadState()
    const names = Object.keys(defaults) as (keyof State)[]
    this.#fields = Object.fromEntries(
      names.map(name => [name, ref(stored && Object.hasOwn(stored, name) ? stored[name] : defaults[name])]),
    ) as unknown as ObservableFields<State>
  }

  getState(): ObservableFields<State> {
    return this.#fields
  }

  storeState(): void {
    const values = Object.entries<Ref<unknown>>(this.#fields).map(([name, field]) => [name, field.value])
    globalThis.localStorage.setItem(this.#key, JSON.stringify(Object.fromEntries(values)))
  }

  /** The stored entry, or undefined when there is none or it can't be read. */
  loadState(): Partial<State> | undefined {
    try {
      const stored: unknown = JSON.parse(globalThis.localStorage?.getItem(this.#key) ?? 'null')
      return typeof stored === 'object' && stored !== null ? stored : undefined
    } catch (failure) {
      console.warn(`Ignoring the stored ${this.#key}:`, failure)
      return undefined
    }
  }
}
