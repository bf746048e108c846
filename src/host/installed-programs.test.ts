import { expect, it } from 'vitest'
import { findBrowser } from '@/host/installed-programs.mjs'

const windows = {
  PATH: 'C:\\Windows;D:\\tools',
  ProgramFiles: 'C:\\Program Files',
  'ProgramFiles(x86)': 'C:\\Program Files (x86)',
  LOCALAPPDATA: 'C:\\Users\\Åse\\AppData\\Local',
}
const edge = 'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe'
const chrome = 'C:\\Users\\Åse\\AppData\\Local\\Google\\Chrome\\Application\\chrome.exe'
const snap = '/snap/bin/chromium'
const ubuntu = { PATH: '/usr/bin:/snap/bin' }
const macChrome = '/Users/ase/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'

it.each([
  ['win32', windows, [edge], edge],
  ['win32', windows, [edge, chrome], chrome],
  ['win32', windows, [chrome, 'D:\\tools\\chromium.exe'], 'D:\\tools\\chromium.exe'],
  ['darwin', { PATH: '/usr/bin', HOME: '/Users/ase' }, [macChrome], macChrome],
  ['linux', { PATH: '/usr/bin:/opt/bin' }, ['/opt/bin/google-chrome'], '/opt/bin/google-chrome'],
  ['linux', ubuntu, [snap, '/usr/bin/chromium-browser', '/usr/bin/microsoft-edge'], '/usr/bin/microsoft-edge'],
  ['linux', ubuntu, [snap], snap],
  ['linux', { PATH: '/x/snap/bin:/bin' }, ['/x/snap/bin/chromium', '/bin/chrome'], '/bin/chrome'],
  ['linux', { ...ubuntu, QUORVANE_BROWSER: 'chromium' }, [snap, '/usr/bin/google-chrome'], snap],
  ['linux', ubuntu, ['/usr/bin/google-chrome', '/usr/bin/chromium-browser'], '/usr/bin/chromium-browser'],
  ['linux', {}, [], undefined],
] as const)('finds the browser where %s has it', (platform, env, installed: readonly string[], found) => {
  expect(findBrowser({ platform, env }, file => installed.includes(file))).toBe(found)
})
