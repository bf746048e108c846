import { expect, it } from 'vitest'
import { getSystemLocale } from '@/host/locale'

it.each([
  [{ LANG: 'nb_NO.UTF-8' }, 'nb-NO'],
  [{ LANG: 'sr_RS@latin' }, 'sr-Latn-RS'],
  [{ LANG: 'de_DE.ISO-8859-1@euro' }, 'de-DE'],
  [{ LANG: 'C.UTF-8' }, 'en-US'],
  [{ LANG: 'en_US.UTF-8', LC_TIME: 'da_DK.UTF-8' }, 'da-DK'],
  [{ LANG: 'en_US.UTF-8', LC_TIME: 'da_DK.UTF-8', LC_ALL: 'POSIX' }, 'en-US'],
  [{}, 'en-US'],
])('turns %o into the tag %s', (env, tag) => {
  expect(getSystemLocale(env, 'linux')).toBe(tag)
  expect(() => new Intl.DateTimeFormat(tag)).not.toThrow()
})
