import { execFile } from 'node:child_process'
import { homedir } from 'node:os'
import { resolve } from 'node:path'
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

const programs = [
  { name: 'zenity', getArguments: getZenityArguments },
  { name: 'kdialog', getArguments: getKdialogArguments },
]

async function choosePaths(mode: Mode, options: DialogOptions, signal: AbortSignal): Promise<string[]> {
  for (const { name, getArguments } of programs) {
    const output = await run(name, getArguments(mode, options), signal)
    if (output !== undefined) return output.split('\n').filter(path => path !== '')
  }
  throw new Error('No file dialog can be shown: install the package "zenity" or "kdialog"')
}

/** What the program printed, nothing when the user cancelled, undefined when the program isn't installed. */
function run(program: string, args: string[], signal: AbortSignal): Promise<string | undefined> {
  return new Promise((resolve, reject) => {
    execFile(program, args, { signal }, (error, output, errorOutput) => {
      if (!error) return resolve(output)
      if (error.code === 'ENOENT') return resolve(undefined)
      // Without a display these programs end with the code of a cancelled dialog.
      const isCancelled = error.code === 1 && !/cannot open display|could not connect to display/i.test(errorOutput)
      if (isCancelled) return resolve('')
      reject(new Error(`The file dialog failed: ${errorOutput.trim() || error.message}`))
    })
  })
}

function getZenityArguments(
  mode: Mode,
  { title, defaultPath, filters = [], properties = [] }: DialogOptions,
): string[] {
  const args = ['--file-selection', '--separator=\n']
  if (mode === 'save') args.push('--save', '--confirm-overwrite')
  if (properties.includes('openDirectory')) args.push('--directory')
  if (properties.includes('multiSelections')) args.push('--multiple')
  if (title) args.push(`--title=${title}`)
  if (defaultPath) args.push(`--filename=${toAbsolutePath(defaultPath)}`)
  for (const { name, extensions } of filters) args.push(`--file-filter=${name} | ${toPatterns(extensions)}`)
  return args
}

function getKdialogArguments(
  mode: Mode,
  { title, defaultPath, filters = [], properties = [] }: DialogOptions,
): string[] {
  const args = title ? ['--title', title] : []
  const path = toAbsolutePath(defaultPath)
  if (properties.includes('openDirectory')) return [...args, '--getexistingdirectory', path]
  if (properties.includes('multiSelections')) args.push('--multiple', '--separate-output')
  args.push(mode === 'save' ? '--getsavefilename' : '--getopenfilename', path)
  const filter = filters.map(({ name, extensions }) => `${toPatterns(extensions)}|${name}`).join('\n')
  return filter ? [...args, filter] : args
}

const toPatterns = (extensions: string[]) =>
  extensions.map(extension => `*${extension === '*' ? '' : `.${extension}`}`).join(' ')
