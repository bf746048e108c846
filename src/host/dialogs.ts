import { execFile } from 'node:child_process'
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { sleep } from '@/base/timing'
import { listDialogCalls, type DialogCall, type DialogRequest } from '@/host/dialog-programs'
import type { DialogOptions, OpenDialogResult, SaveDialogResult } from '@/host/protocol'
import { openX11 } from '@/host/window/x11'

type Mode = 'open' | 'save'

/** A younger dialog may not have its window yet. */
const startMs = 2000
/** One that was just answered has no window any more, but its program needs a moment to end. */
const endMs = 500
const openDialogs = new Set<() => void>()

/** On Linux a click on the application's window hides the dialogs behind it. */
export const bringDialogsBack = () => openDialogs.forEach(bringBack => bringBack())

/**
 * Shows the system's dialog and waits for the user; fails when there is no dialog program or it can't be shown. The
 * signal closes the dialog.
 */
export async function showOpenDialog(signal: AbortSignal, options?: DialogOptions): Promise<OpenDialogResult> {
  const filePaths = await choosePaths('open', options ?? {}, signal)
  return { canceled: filePaths.length === 0, filePaths }
}

export async function showSaveDialog(signal: AbortSignal, options?: DialogOptions): Promise<SaveDialogResult> {
  const [filePath] = await choosePaths('save', options ?? {}, signal)
  return filePath === undefined ? { canceled: true } : { canceled: false, filePath }
}

/** A relative default path is meant in the user's own folder, not where the host was started. */
export const toAbsolutePath = (path = '') => resolve(homedir(), path)

async function choosePaths(mode: Mode, options: DialogOptions, signal: AbortSignal): Promise<string[]> {
  for (const call of listDialogCalls(process.platform, toRequest(mode, options))) {
    const output = await run(call, signal)
    if (output !== undefined) return output.split(/\r?\n/).filter(path => path !== '')
  }
  const remedy =
    process.platform === 'linux' ? 'install the package "zenity" or "kdialog"' : 'its program was not found'
  throw new Error(`No file dialog can be shown: ${remedy}`)
}

function toRequest(mode: Mode, { title, defaultPath, filters = [], properties = [] }: DialogOptions): DialogRequest {
  const openKind = properties.includes('multiSelections') ? 'files' : 'file'
  return {
    kind: mode === 'save' ? 'save' : properties.includes('openDirectory') ? 'folder' : openKind,
    title: title || (mode === 'save' ? 'Quorvane: Save' : 'Quorvane: Open'),
    path: defaultPath ? toAbsolutePath(defaultPath) : undefined,
    filters,
  }
}

/** What the program printed, nothing when the user cancelled, undefined when the program isn't installed. */
function run(call: DialogCall, signal: AbortSignal): Promise<string | undefined> {
  const { program, args, env } = call
  return new Promise((resolve, reject) => {
    const startedAt = performance.now()
    const options = { signal, env: { ...process.env, ...env } }
    const dialog = execFile(program, args, options, (error, output, errorOutput) => {
      openDialogs.delete(bringBack)
      if (!error) return resolve(output)
      // By `bringBack`.
      if (error.killed) return resolve(run(call, signal))
      if (error.code === 'ENOENT') return resolve(undefined)
      // Linux's programs end with the code of a cancelled dialog also without a display; our own scripts never cancel so.
      const isWithoutDisplay = /cannot open display|could not connect to display/i.test(errorOutput)
      if (error.code === 1 && ['zenity', 'kdialog'].includes(program) && !isWithoutDisplay) return resolve('')
      reject(new Error(`The file dialog failed: ${errorOutput.trim() || error.message}`))
    })
    const bringBack = async () => {
      if ((await raiseWindows(dialog.pid)) || performance.now() - startedAt < startMs) return
      await sleep(endMs)
      // Under Wayland no program can raise the window of another: the dialog is shown anew.
      dialog.kill()
    }
    if (process.platform === 'linux') openDialogs.add(bringBack)
  })
}

async function raiseWindows(processId = 0): Promise<boolean> {
  const x11 = await openX11().catch(() => undefined)
  const isRaised = await x11?.raiseWindows(processId).catch(() => false)
  x11?.close()
  return isRaised === true
}
