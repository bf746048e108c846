/*
 * Checks the command lines built for file dialogs on three platforms. A request full of quotes and
 * script syntax is compared with a plain one, to show that its texts travel as data and never
 * become part of the script.
 */
import { homedir } from 'node:os'
import { expect, it } from 'vitest'
import { listDialogCalls, type DialogRequest } from '@/host/dialog-programs'

const name = `a"; $(evil) '.csv`
const hostile: DialogRequest = {
  kind: 'save',
  title: '" & (do shell script "evil")',
  path: `/data/${name}`,
  filters: [{ name: 'Tables | text', extensions: ['csv', 'txt'] }],
}
const harmless: DialogRequest = { kind: 'folder', title: 'Choose', filters: [] }

it('gives PowerShell one fixed script, and the names in its environment', () => {
  const [{ program, args, env }] = listDialogCalls('win32', hostile)
  expect(program).toBe('powershell.exe')
  // Equal arguments for two quite different requests prove that nothing from either gets into the
  // script.
  expect(args).toEqual(listDialogCalls('win32', harmless)[0].args)
  // The filter uses "|" between name and patterns, so the one in "Tables | text" becomes a space,
  // which makes three in a row.
  expect(env).toEqual({
    DIALOG_KIND: 'save',
    DIALOG_TITLE: hostile.title,
    DIALOG_FOLDER: '/data',
    DIALOG_NAME: name,
    DIALOG_FILTER: 'Tables   text|*.csv;*.txt',
  })
})

it('gives AppleScript one fixed script, and the names as its arguments', () => {
  const [{ program, args }] = listDialogCalls('darwin', hostile)
  const script = listDialogCalls('darwin', harmless)[0].args[1]
  expect([program, ...args]).toEqual(['osascript', '-e', script, 'save', hostile.title, '/data', name])
})

it('begins the choice of a folder in a real one', () => {
  // The request has no path, so the home folder stands in, with a slash at its end.
  expect(listDialogCalls('linux', harmless)[0].args).toContain(`--filename=${homedir()}/`)
})
