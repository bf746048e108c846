import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/** What a test sees of the desktop around the application: the system's file dialogs and its opener of links. */
export interface Desktop {
  /** What every file dialog answers from now on; undefined cancels, as at first. */
  answerDialog(path: string | undefined): Promise<void>
  /** The arguments of each dialog so far, a line each. */
  getDialogCalls(): Promise<string[]>
  getOpenedLinks(): Promise<string[]>
}

/** Fills the folder with programs that stand in for the desktop's own, once it is first on the search path. */
export async function standInForDesktop(folder: string): Promise<Desktop> {
  await mkdir(folder)
  const answerFile = join(folder, 'answer')
  const install = (name: string, action: string) => {
    // The call is noted last: a test that sees it may change the answer for the next one.
    const note = `printf '%s\\0' "$(printf '%s\\n' "$@")" >> "$0.calls"`
    const script = `#!/bin/sh\n${action}\nstatus=$?\n${note}\nexit $status\n`
    return writeFile(join(folder, name), script, { mode: 0o755 })
  }
  const readCalls = async (name: string) =>
    (await readFile(join(folder, `${name}.calls`), 'utf8').catch(() => '')).split('\0').slice(0, -1)

  await install('zenity', `cat "${answerFile}" 2>/dev/null`)
  await install('xdg-open', 'true')
  return {
    answerDialog: path => (path === undefined ? rm(answerFile, { force: true }) : writeFile(answerFile, `${path}\n`)),
    getDialogCalls: () => readCalls('zenity'),
    getOpenedLinks: () => readCalls('xdg-open'),
  }
}
