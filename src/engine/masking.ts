const mask = '********'

/** What logs and transcripts may show of a text that is secret as a whole; its line end stays. */
export function maskAll(text: string): string {
  return mask + (/[\r\n]*$/.exec(text)?.[0] ?? '')
}

/** A command or a reply without the values of its password fields. What is masked already stays as it is. */
export function maskPasswords(text: string): string {
  return text.replace(/\b(PASSWORD *= *)("[^"\r\n]*"|"[^\r\n]*|\*{8}|[^,*\r\n]*)/gi, `$1${mask}`)
}

/** What a query for the network settings gives when it names nothing. */
const ethernetFields = ['IPMETHOD', 'IP', 'NETMASK', 'GATEWAY', 'PASSWORD']

/** Without NMEA a reply does not name its values: the places, from 0, at which the reply to this line holds a password. */
export function findPasswordPlaces(command: string): number[] {
  const [keyword, ...names] = command.toUpperCase().match(/[^\s,]+/g) ?? []
  if (keyword !== 'GETETH') return []
  return (names.length > 0 ? names : ethernetFields).flatMap((name, place) => (name === 'PASSWORD' ? [place] : []))
}

/** A line of bare values, whole or only begun, without those at these places. */
export function maskPlaces(line: string, places: readonly number[]): string {
  let place = 0
  return line.replace(/(?:"[^"]*"?|[^,"])+/g, value => (places.includes(place++) ? mask : value))
}

/** Whether an object's member is a password, and not for example the limits of one. */
export function isPassword(name: string, value: unknown): boolean {
  return name.toLowerCase() === 'password' && (typeof value === 'string' || typeof value === 'number')
}

/** In an ordinary browser it is part of the page's address, and so of each stack line that leads through the bridge. */
function maskAccessToken(text: string): string {
  return text.replace(/([?&]access=)\w+/g, `$1${mask}`)
}

/** A copy for logs without the host's access token, and without a password as a member or inside a command text. */
export function maskSecrets<T>(value: T): T {
  return copyMasked(value, new Map()) as T
}

// Dates, errors and byte arrays are taken over as they are; `copies` lets an object that holds itself end.
function copyMasked(value: unknown, copies: Map<object, unknown>): unknown {
  if (typeof value === 'string') return maskAccessToken(maskPasswords(value))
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
