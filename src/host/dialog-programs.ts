import { homedir } from 'node:os'
import { basename, dirname } from 'node:path'
import type { DialogFilter } from '@/host/protocol'

/** What a dialog is to ask for. */
export interface DialogRequest {
  kind: 'save' | 'file' | 'files' | 'folder'
  title: string
  /** Absolute; undefined where nothing is proposed. */
  path?: string
  filters: DialogFilter[]
}

/**
 * A call that shows a dialog and prints the chosen paths, a line each. Names and paths are arguments or environment,
 * never part of a script's text: they come from instruments and from files.
 */
export interface DialogCall {
  program: string
  args: string[]
  env?: Record<string, string>
}

/** The calls to try, in this order, until one finds its program. */
export function listDialogCalls(platform: NodeJS.Platform, request: DialogRequest): DialogCall[] {
  if (platform === 'win32') return [callPowerShell(request)]
  if (platform === 'darwin') return [callAppleScript(request)]
  return [callZenity(request), callKdialog(request)]
}

function callZenity({ kind, title, path, filters }: DialogRequest): DialogCall {
  const args = ['--file-selection', '--separator=\n', `--title=${title}`]
  if (kind === 'save') args.push('--save', '--confirm-overwrite')
  if (kind === 'folder') args.push('--directory')
  if (kind === 'files') args.push('--multiple')
  // Without a place it would open on "Recent", where no folder can be made and a typed one is not accepted.
  args.push(`--filename=${path ?? `${homedir()}/`}`)
  for (const { name, extensions } of filters) args.push(`--file-filter=${name} | ${toPatterns(extensions, ' ')}`)
  return { program: 'zenity', args }
}

function callKdialog({ kind, title, path = homedir(), filters }: DialogRequest): DialogCall {
  const args = ['--title', title]
  if (kind === 'folder') return { program: 'kdialog', args: [...args, '--getexistingdirectory', path] }
  if (kind === 'files') args.push('--multiple', '--separate-output')
  args.push(kind === 'save' ? '--getsavefilename' : '--getopenfilename', path)
  const filter = filters.map(({ name, extensions }) => `${toPatterns(extensions, ' ')}|${name}`).join('\n')
  return { program: 'kdialog', args: filter ? [...args, filter] : args }
}

const powerShellScript = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
Add-Type -AssemblyName System.Windows.Forms
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
if ($env:DIALOG_KIND -eq 'folder') {
  $dialog = New-Object Windows.Forms.FolderBrowserDialog -Property @{ Description = $env:DIALOG_TITLE }
  if ($dialog.ShowDialog($owner) -eq 'OK') { [Console]::WriteLine($dialog.SelectedPath) }
  exit 0
}
if ($env:DIALOG_KIND -eq 'save') { $dialog = New-Object Windows.Forms.SaveFileDialog }
else { $dialog = New-Object Windows.Forms.OpenFileDialog -Property @{ Multiselect = $env:DIALOG_KIND -eq 'files' } }
$dialog.Title = $env:DIALOG_TITLE
$dialog.InitialDirectory = $env:DIALOG_FOLDER
$dialog.FileName = $env:DIALOG_NAME
$dialog.Filter = $env:DIALOG_FILTER
if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileNames | ForEach-Object { [Console]::WriteLine($_) } }
`

function callPowerShell({ kind, title, path, filters }: DialogRequest): DialogCall {
  const filter = filters.map(({ name, extensions }) => `${name.replaceAll('|', ' ')}|${toPatterns(extensions, ';')}`)
  return {
    program: 'powershell.exe',
    args: ['-NoProfile', '-STA', '-Command', powerShellScript],
    env: {
      DIALOG_KIND: kind,
      DIALOG_TITLE: title,
      DIALOG_FOLDER: path ? dirname(path) : '',
      DIALOG_NAME: path ? basename(path) : '',
      DIALOG_FILTER: filter.join('|'),
    },
  }
}

const appleScript = `
on run {dialogKind, dialogTitle, folderPath, fileName}
  activate
  try
    set startFolder to (POSIX file folderPath) as alias
  on error
    set startFolder to path to home folder
  end try
  try
    if dialogKind is "save" then
      return POSIX path of (choose file name with prompt dialogTitle default name fileName default location startFolder)
    else if dialogKind is "folder" then
      return POSIX path of (choose folder with prompt dialogTitle default location startFolder)
    else if dialogKind is "file" then
      return POSIX path of (choose file with prompt dialogTitle default location startFolder)
    end if
    set chosenPaths to ""
    repeat with chosen in (choose file with prompt dialogTitle default location startFolder with multiple selections allowed)
      set chosenPaths to chosenPaths & POSIX path of chosen & linefeed
    end repeat
    return chosenPaths
  on error number -128
    return ""
  end try
end run
`

function callAppleScript({ kind, title, path }: DialogRequest): DialogCall {
  // The kind comes first: behind it nothing is taken for an option.
  return {
    program: 'osascript',
    args: ['-e', appleScript, kind, title, path ? dirname(path) : '', basename(path ?? '')],
  }
}

const toPatterns = (extensions: string[], separator: string) =>
  extensions.map(extension => (extension === '*' ? '*' : `*.${extension}`)).join(separator)
