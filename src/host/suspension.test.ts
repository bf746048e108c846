/*
 * Checks with a faked spawn which program is started on each system, that its last argument waits
 * for the end of a piped input, and when a failure is logged.
 */
import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { afterEach, expect, it, vi } from 'vitest'
import { preventSuspension } from '@/host/suspension'

vi.mock('node:child_process', () => ({ spawn: vi.fn() }))
afterEach(() => vi.restoreAllMocks())

it.each([
  ['linux', 'systemd-inhibit', /^cat$/],
  ['darwin', 'caffeinate', /^cat$/],
  ['win32', 'powershell.exe', /SetThreadExecutionState\(2147483649\).*In\.ReadToEnd\(\)\s*$/s],
] as const)('on %s leaves %s waiting for the end of its input, and tells when it fails', (platform, program, wait) => {
  // Stands in for the child with just what the function touches: events on both emitters, and
  // unref.
  const child = Object.assign(new EventEmitter(), { stdin: new EventEmitter(), unref: vi.fn() })
  vi.mocked(spawn).mockReturnValue(child as never)
  const log = vi.spyOn(console, 'log').mockReturnValue()
  preventSuspension(platform)
  const [called, args, { stdio }] = vi.mocked(spawn).mock.lastCall!
  expect([called, args.at(-1), stdio?.[0]]).toEqual([program, expect.stringMatching(wait), 'pipe'])

  // Code 0 logs nothing; code 1 and the failed start log one line each, which makes the two
  // expected calls.
  child.emit('exit', 0)
  expect(log).not.toHaveBeenCalled()
  child.emit('exit', 1)
  child.emit('error', new Error('ENOENT'))
  expect(log.mock.calls).toEqual(Array(2).fill([expect.stringContaining('may suspend')]))
})
