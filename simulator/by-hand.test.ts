/*
 * Checks the choice of link, the start line and the datagram sender. The platform is an argument,
 * so the cases for Windows and macOS run on any system.
 */
import { expect, it, vi } from 'vitest'
import { chooseLink, writeStartLine } from './by-hand'
import { openDatagramSender } from './datagrams'

// Nothing is found in the file system here, so even on Linux the sender meets a system without a
// list of sockets.
vi.mock('node:fs', () => ({
  existsSync: () => false,
  readFileSync(path: string) {
    throw new Error(`ENOENT: ${path}`)
  },
}))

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

it('sends no datagrams where the system has no list of its sockets', async () => {
  const sender = await openDatagramSender(0, '127.0.0.1')
  expect(sender.send([Buffer.from('record')])).toBe(false)
  await sender.close()
})
