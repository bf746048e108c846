import { execFile } from 'node:child_process'
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { listDialogCalls, type DialogCall, type DialogRequest } from '@/host/dialog-programs'
import type { DialogOptions, OpenDialogResult, SaveDialogResult } from '@/host/protocol'

type Mode = 'open' | 'save'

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
function run({ program, args, env }: DialogCall, signal: AbortSignal): Promise<string | undefined> {
  return new Promise((resolve, reject) => {
    execFile(program, args, { signal, env: { ...process.env, ...env } }, (error, output, errorOutput) => {
      if (!error) return resolve(output)
      if (error.code === 'ENOENT') return resolve(undefined)
      // Linux's programs end with the code of a cancelled dialog also without a display; our own scripts never cancel so.
      const isWithoutDisplay = /cannot open display|could not connect to display/i.test(errorOutput)
      if (error.code === 1 && ['zenity', 'kdialog'].includes(program) && !isWithoutDisplay) return resolve('')
      reject(new Error(`The file dialog failed: ${errorOutput.trim() || error.message}`))
    })
  })
}
