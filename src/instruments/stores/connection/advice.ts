import { isPellixType } from '@/base/network-identity'
import { adviceMessages } from '@/i18n/connection/advice-messages'
import { createTranslator } from '@/i18n/translator'
import { commandPort, pellixCommandPort } from '@/instruments/transports/network-transport'
import { useAppStore } from '../app-store'

/** A sentence of `adviceMessages` in the user's language. */
export const advise = (key: string, values?: Record<string, unknown>): string =>
  createTranslator(adviceMessages, useAppStore().locale)(key, values)

/** The failure of a link that opened, but behind which no instrument was made out; `user` is who logged in, if anybody. */
export function explainIdentificationFailure(failure: unknown, user?: string): string {
  const hints: Hint[] = [
    [/Unknown instrument type$/, 'nothingAnswers'],
    [/Id not specified/, user === undefined ? 'noType' : 'loginFailed'],
    [/Timed out in|TIMEOUT/, 'noAnswer'],
    [/ ERROR$/, 'refusesCommands'],
    [/Invalid NMEA|Returned a none|Expected .*, got|Unexpected data/, 'disturbedReply'],
    // No model has anything but printable ASCII in its name.
    [/No matching instrument types found for id: .*[^ -~]/, 'disturbedReply'],
  ]
  // An error that wraps another begins with the word twice.
  const text = String(failure).replace(/^(Error: )+/, 'Error: ')
  return addHint(text, text, hints, { user })
}

export function explainNetworkFailure(failure: unknown, host: string | undefined, instrumentType?: string): string {
  const hints: Hint[] = [
    [/ECONNREFUSED|closed the connection/, 'addressRefuses'],
    // The address alone would not lead to a Pellix.
    [/ENOTFOUND|EAI_AGAIN/, isPellixType(instrumentType) ? 'unknownPellixName' : 'unknownName'],
    [/ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|EHOSTDOWN/, 'addressSilent'],
  ]
  const { code = '', message = '' } = failure as { code?: string; message?: string }
  const port = /:(\d+)(?: |$)/.exec(message)?.[1] ?? commandPort
  const cause = `${code} ${message}`
  const text = addHint('Error when connecting to network device', cause, hints, { host, port })
  // A typed address doesn't tell that it is a Pellix, which refuses the ports of the others.
  const mayBePellix = cause.includes('ECONNREFUSED') && Number(port) !== pellixCommandPort
  return mayBePellix ? `${text} ${advise('pellixFromList')}` : text
}

export function explainSerialFailure(failure: unknown): string {
  const hints: Hint[] = [
    [/Permission denied/, 'portForbidden'],
    [/Failed to open serial port/, 'portBusy'],
    [/No such (file|device)|File not found|Port is not found/, 'portGone'],
  ]
  const text = (failure as Error).message || 'Error when connecting to serial device'
  return addHint(text, text, hints)
}

type Hint = [cause: RegExp, key: string]

function addHint(text: string, cause: string, hints: Hint[], values?: Record<string, unknown>): string {
  const key = hints.find(([pattern]) => pattern.test(cause))?.[1]
  return key ? `${text.replace(/\.$/, '')}. ${advise(key, values)}` : text
}
