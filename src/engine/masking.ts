const mask = '********'

/** What logs and transcripts may show of a text that is secret as a whole; its line end stays. */
export function maskAll(text: string): string {
  return mask + (/[\r\n]*$/.exec(text)?.[0] ?? '')
}

/** A command or a reply without the values of its password fields. What is masked already stays as it is. */
export function maskPasswords(text: string): string {
  return text.replace(/\b(PASSWORD=)("[^"]*"|\*{8}|[^,*\r\n]*)/gi, `$1${mask}`)
}

/** Whether an object's member is a password, and not for example the limits of one. */
export function isPassword(name: string, value: unknown): boolean {
  return name.toLowerCase() === 'password' && (typeof value === 'string' || typeof value === 'number')
}

/** A copy for logs in which no password stands, neither as a member nor inside a command text. */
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
  for (const [name, member] of Object.entries(value)) {
    copy[name] = isPassword(name, member) ? mask : copyMasked(member, copies)
  }
  return copy
}
