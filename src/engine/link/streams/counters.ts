import { ref, type Ref } from 'vue'

const refreshMs = 250

interface PublishedCounters<Name extends string> {
  readonly values: Readonly<Record<Name, Ref<number>>>
  stop(): void
}

/** Observable copies of busy counters, renewed a few times a second so that pages don't redraw for every chunk. */
export function publishCounters<Name extends string>(read: () => Record<Name, number>): PublishedCounters<Name> {
  const names = Object.keys(read()) as Name[]
  const values = Object.fromEntries(names.map(name => [name, ref(0)])) as Record<Name, Ref<number>>
  const publish = () => {
    const current = read()
    for (const name of names) if (values[name].value !== current[name]) values[name].value = current[name]
  }
  const timer = setInterval(publish, refreshMs)
  return {
    values,
    stop() {
      clearInterval(timer)
    },
  }
}
