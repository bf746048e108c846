/** Replaces the computed properties of an object by their values; anything without properties comes back as it is. */
export function flattenGetters<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value
  const properties = Object.getOwnPropertyDescriptors(value) as Record<string, PropertyDescriptor>
  const names = Object.keys(properties)
  if (!names.some(name => properties[name].enumerable || properties[name].get)) return value
  const flat: Record<string, unknown> = {}
  for (const name of names) {
    const { enumerable, get, value: plain } = properties[name]
    if (enumerable) flat[name] = get ? flattenGetters(get.call(value) as unknown) : plain
  }
  return flat as T
}

/**
 * Makes a getter of a class compute once per object; call it after the class. No value (undefined) is not kept.
 * Fields of a record's table take `cached()` instead, which costs less.
 */
export function cachedGetter(target: { prototype: object }, property: string): void {
  const descriptor = Object.getOwnPropertyDescriptor(target.prototype, property)
  const compute = descriptor?.get
  if (!compute) throw new Error(`Property ${property} does not have a getter.`)
  const key = Symbol(property)
  Object.defineProperty(target.prototype, property, {
    ...descriptor,
    get(this: Record<symbol, unknown>) {
      const kept = this[key]
      if (kept !== undefined) return kept
      const value: unknown = compute.call(this)
      // Not enumerable, so that copies and comparisons of records do not see what was read before.
      if (value !== undefined) Object.defineProperty(this, key, { value })
      return value
    },
  })
}
