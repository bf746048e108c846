import { spawn } from 'node:child_process'
import { chromium, dialogs, installPackages, installPrograms, isInstalled, stop } from './setup.mjs'

installPackages()
const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
// Without a display the user's own browser is used, and the host can show no dialog.
if (hasDisplay && process.platform === 'linux') {
  const needsBrowser = !process.env.QUORVANE_BROWSER
  installPrograms(needsBrowser ? [chromium, dialogs] : [dialogs])
  if (needsBrowser && !isInstalled(chromium)) process.exit(1)
}

const { buildIfNeeded, findHostProgram } = await import('./build.mjs')
await buildIfNeeded().catch(error => stop(`The build failed: ${error.message}`))

const host = spawn(process.execPath, [findHostProgram()], { stdio: ['ignore', 'inherit', 'inherit', 'ipc'] })
// The host ends in its own order, after it has freed ports and files.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => host.kill(signal))
host.on('exit', code => process.exit(code ?? 1))
