import type { CommandRequest } from '@/engine/protocol/types'

const mask = '********'

/** What logs and transcripts may show of a text that is secret as a whole; its line end stays. */
export function maskAll(text: string): string {
  return mask + (/[\r\n]*$/.exec(text)?.[0] ?? '')
}

/** A command text without the values of its password arguments. */
export function maskPasswords(text: string): string {
  return text.replace(/\b(PASSWORD=)("[^"]*"|[^,*\r\n]*)/gi, `$1${mask}`)
}

/** The request as logs may show it: the very same one unless it carries a password. */
export function maskRequest(request: CommandRequest): CommandRequest {
  const { commandString, arguments: values } = request
  const maskedText = typeof commandString === 'string' ? maskPasswords(commandString) : commandString
  if (maskedText === commandString && !hasPassword(values)) return request
  return {
    ...request,
    commandString: maskedText,
    arguments: hasPassword(values) ? { ...values, password: mask } : values,
  }
}

function hasPassword(values: unknown): values is { password: unknown } {
  return typeof values === 'object' && values !== null && 'password' in values
}
