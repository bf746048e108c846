export const crlf = '\r\n'

/** Data lines and the closing "OK". */
export const ok = (...lines: string[]) => [...lines, 'OK', ''].join(crlf)

export const error = () => `ERROR${crlf}`

/** The acknowledge of binary commands, behind its payload (one character for each byte). */
export const ack = (payload = '') => `${payload}\x06\x06`

export const nack = () => '\x15\x15'

const banner = 'PQVL,'

/** A text as a proprietary NMEA sentence with its line end. */
export function toNmea(text: string): string {
  const body = banner + text
  return `$${body}*${checksum(body)}${crlf}`
}

/** A text reply as sentences. Data lines carry the keyword of the command; what is in sentences already stays. */
export function toNmeaReply(reply: string, command: string): string {
  if (reply.startsWith(`$${banner}`)) return reply
  const keyword = command.split(',')[0]
  const lines = reply.split(crlf).slice(0, -1)
  return lines.map(line => toNmea(isStatus(line) ? line : `${keyword},${line}`)).join('')
}

const isStatus = (line: string) => /^(OK|ERROR|CONFIRM|CRITICAL SYSTEM ERROR)/.test(line)

/** The content of a sentence with a right checksum; undefined for everything else. */
export function unwrapNmea(line: string): string | undefined {
  const [, body, digits] = /^\$(PQVL,.*)\*([0-9A-Fa-f]{2})$/s.exec(line) ?? []
  return body !== undefined && digits?.toUpperCase() === checksum(body) ? body.slice(banner.length) : undefined
}

function checksum(text: string) {
  const sum = Buffer.from(text, 'latin1').reduce((xor, byte) => xor ^ byte, 0)
  return sum.toString(16).toUpperCase().padStart(2, '0')
}
