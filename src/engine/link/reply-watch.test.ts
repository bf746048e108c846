/*
 * Checks which texts count as a finished reply: true for a success, false for a refusal, undefined
 * while nothing is decided.
 */
import { expect, test } from 'vitest'
import { isOrvexReply } from './reply-watch'

// The last case has its "OK" but no line end, so more may follow.
test.each([
  ['"Ondrel",1\r\nOK\r\n', true],
  ['$PQVL,OK*33\r\n', true],
  [`OK ${'-'.repeat(200)}\r\n`, true],
  ['ERROR\r\n', false],
  ['\xf8ERROR\r\n', false],
  ['\xf8AERROR\r\n', false],
  ['\xf8\nAB ERROR\r\n', false],
  // A profile ends in percentages, which read as letters.
  ['\xf8bbbbbbbbbbERROR\r\n', false],
  ['$PQVL,ERROR*2C\r\n', false],
  ['$PQVL,GETERROR,NUM=0,STR="No error"*11\r\n', undefined],
  ['GETERROR\r\n', undefined],
  ['12:00 SENSOR ERROR 12\r\n', undefined],
  ['12:00 SENSOR ERROR\r\n', undefined],
  ['12:00 Power on\r\nFS_ERROR\r\n', undefined],
  ['1\r\nOK', undefined],
])('%j', (text, result) => expect(isOrvexReply(text)).toBe(result))
