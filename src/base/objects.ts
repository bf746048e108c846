/** An object with named members: no list, no bytes, no date. */
export function isPlainRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false
  return !(Array.isArray(value) || ArrayBuffer.isView(value) || value instanceof Date)
}

/** Copies the values of keys that the target already has; it never gains keys. */
export function assignKnownKeys<T extends object>(target: T, source: object): T {
  for (const key of Object.keys(target)) {
    if (Object.hasOwn(source, key)) (target as Record<string, unknown>)[key] = (source as Record<string, unknown>)[key]
  }
  return target
}
