import { expect, it } from 'vitest'
import { chooseLink, writeStartLine } from './by-hand'

it.each([
  ['linux', 'serial', 'PORT=9021 npm start'],
  ['darwin', 'network', 'PORT=9021 npm start'],
  ['win32', 'network', 'cmd /c "set PORT=9021&& npm start"'],
])('starts on %s over a link that it has, and says how to go on there', (platform, link, line) => {
  expect(chooseLink({ hasNetwork: true }, platform)).toBe(link)
  expect(writeStartLine('PORT=9021', platform)).toBe(line)
})

it('makes no serial port outside Linux', () => {
  expect(() => chooseLink({ hasNetwork: false }, 'win32')).toThrow('on Linux only')
})
