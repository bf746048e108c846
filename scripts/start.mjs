import { spawn } from 'node:child_process'
import { findBrowser } from '../src/host/installed-programs.mjs'
import { chromium, dialogs, installPackages, installPrograms, stop } from './setup.mjs'

installPackages()
const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
// Without a display the user's own browser is used, and the host can show no dialog.
if (hasDisplay) {
  if (process.platform === 'linux') installPrograms([chromium, dialogs])
  if (!findBrowser()) stop('Install Chrome, Chromium or Edge, or name its program in QUORVANE_BROWSER.')
}

const { buildIfNeeded, findHostProgram } = await import('./build.mjs')
await buildIfNeeded().catch(error => stop(`The build failed: ${error.message}`))

const host = spawn(process.execPath, [findHostProgram()], { stdio: ['ignore', 'inherit', 'inherit', 'ipc'] })
// The host then ends in its own order, after it has freed ports and files. On Windows a signal would kill it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => host.connected && host.disconnect())
host.on('exit', code => process.exit(code ?? 1))
