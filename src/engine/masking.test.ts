/*
 * Checks that a password with an unclosed quote is masked without swallowing the lines after it.
 */
import { expect, test } from 'vitest'
import { maskPasswords } from './masking'

test.each(['\n', '\r'])('a password that is never closed ends with its line, here %j', lineEnd => {
  const masked = maskPasswords(['PASSWORD="s3cret', 'FORMAT', '// "'].join(lineEnd))
  expect(masked).toBe(['PASSWORD=********', 'FORMAT', '// "'].join(lineEnd))
})
