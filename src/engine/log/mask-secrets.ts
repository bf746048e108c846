import { maskPasswords } from '@/engine/link/masking'

const mask = '********'

/** A copy for storage in which no password stands, neither as a field nor inside a command text. */
export function maskSecrets<T>(value: T): T {
  return copyMasked(value, new Map()) as T
}

// Dates, errors and byte arrays are taken over as they are; `copies` lets an object that holds itself end.
function copyMasked(value: unknown, copies: Map<object, unknown>): unknown {
  if (typeof value === 'string') return maskPasswords(value)
  if (typeof value !== 'object' || value === null) return value
  if (copies.has(value)) return copies.get(value)
  if (Array.isArray(value)) {
    const list: unknown[] = []
    copies.set(value, list)
    for (const item of value) list.push(copyMasked(item, copies))
    return list
  }
  if (Object.getPrototypeOf(value) !== Object.prototype) return value
  const copy: Record<string, unknown> = {}
  copies.set(value, copy)
  for (const [key, field] of Object.entries(value)) {
    const isSecret = key.toLowerCase() === 'password' && (typeof field === 'string' || typeof field === 'number')
    copy[key] = isSecret ? mask : copyMasked(field, copies)
  }
  return copy
}
