import { accessSync, constants } from 'node:fs'
import { posix, win32 } from 'node:path'

// Plain JavaScript: `npm start` looks for programs before anything is installed or built.

const browserNames = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'microsoft-edge',
]
const snap = '/snap/bin/chromium'

/** The browser that the environment names, or the installed Chromium, Chrome or Edge; undefined when there is none. */
export function findBrowser(system = process, isThere = isProgram) {
  const named = system.env.QUORVANE_BROWSER
  // A bare name is looked up here, for it may mean the snap.
  if (named) return (!/[\\/]/.test(named) && listOnPath([named], system).find(isThere)) || named
  const found = [...listOnPath(browserNames, system), ...listInstalledBrowsers(system)].filter(isThere)
  return found.find(file => !isSnap(file, isThere)) ?? found[0]
}

/**
 * Whether this program is Chromium as a snap, which is more confined. Some systems keep snaps in a longer path; Ubuntu
 * also starts it as "chromium-browser".
 */
export const isSnap = (program, isThere = isProgram) =>
  program.endsWith(snap) || (program.endsWith('/chromium-browser') && isThere(snap))

/** The first of these programs on the search path. */
export const findProgram = names => listOnPath(names, process).find(isProgram)

function listOnPath(names, { platform, env }) {
  const { delimiter, join } = platform === 'win32' ? win32 : posix
  const suffix = platform === 'win32' ? '.exe' : ''
  const folders = (env.PATH ?? '').split(delimiter)
  return names.flatMap(name => folders.map(folder => join(folder || '.', name + suffix)))
}

/** Where the installers of Windows and macOS put browsers, which they leave off the search path. */
function listInstalledBrowsers({ platform, env }) {
  if (platform === 'win32') {
    const folders = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter(Boolean)
    const programs = [
      'Google\\Chrome\\Application\\chrome',
      'Chromium\\Application\\chrome',
      'Microsoft\\Edge\\Application\\msedge',
    ]
    return programs.flatMap(program => folders.map(folder => `${folder}\\${program}.exe`))
  }
  if (platform === 'darwin') {
    const folders = ['/Applications', `${env.HOME}/Applications`]
    const names = ['Google Chrome', 'Chromium', 'Microsoft Edge']
    return names.flatMap(name => folders.map(folder => `${folder}/${name}.app/Contents/MacOS/${name}`))
  }
  return []
}

function isProgram(file) {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}
