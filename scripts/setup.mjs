import './check-node.cjs'
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { findBrowser, findProgram } from '../src/host/installed-programs.mjs'

const root = fileURLToPath(new URL('..', import.meta.url))

/** Runs a program with its output on ours; gives its exit code. */
export function run(program, args, options = {}) {
  const result = spawnSync(program, args, { cwd: root, stdio: ['ignore', 'inherit', 'inherit'], ...options })
  if (result.error) throw result.error
  return result.status ?? 1
}

/** Installs the npm packages of the lock file unless exactly these are there. */
export function installPackages() {
  if (hasPackages()) return
  console.log('Installing npm packages ...')
  const shell = process.platform === 'win32'
  const code = run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error'], { shell })
  if (code !== 0) stop('The npm packages could not be installed.')
}

/**
 * Sees to programs that the system must have: `names` is what may stand on the search path, `debianPackage` what brings
 * it; `isThere` looks for what is no program. As root on Debian they are installed, else one line says what to do. Gives
 * true when all are there.
 */
export function installPrograms(programs) {
  const getMissing = () => programs.filter(program => !isInstalled(program)).map(({ debianPackage }) => debianPackage)
  let missing = getMissing()
  if (missing.length > 0 && process.getuid?.() === 0 && findProgram(['apt-get'])) {
    console.log(`Installing ${missing.join(', ')} ...`)
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    run('apt-get', ['update', '-qq'], { env })
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], { env })
    missing = getMissing()
  }
  if (missing.length > 0) console.log(`Please install what is missing: ${missing.join(' ')}`)
  return missing.length === 0
}

const isInstalled = ({ names, isThere }) => (isThere ? isThere() : findProgram(names))

export const chromium = { isThere: findBrowser, debianPackage: 'chromium' }
export const dialogs = { names: ['zenity', 'kdialog'], debianPackage: 'zenity' }
export const pseudoTerminals = { names: ['socat'], debianPackage: 'socat' }
/** The simulated instruments read their line's baud rate with it. */
export const python = { names: ['python3'], debianPackage: 'python3' }
/** Reads the converters' MAT-files in the tests. Debian's package serves only Debian's own Python. */
export const scipy = {
  isThere: () => ['/usr/bin/python3', 'python3'].some(name => spawnSync(name, ['-c', 'import scipy.io']).status === 0),
  debianPackage: 'python3-scipy',
}
/** Makes networks of their own, where discovery is tried. */
export const networks = { names: ['ip'], debianPackage: 'iproute2' }

export function stop(reason) {
  console.error(reason)
  process.exit(1)
}

function hasPackages() {
  const installedFile = join(root, 'node_modules/.package-lock.json')
  if (!existsSync(installedFile)) return false
  const installed = JSON.parse(readFileSync(installedFile, 'utf8')).packages
  const wanted = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
  )
}
