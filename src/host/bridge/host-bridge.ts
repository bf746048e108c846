/*
 * Offers the page the host's dialogs, window actions and runtime facts over one shared remote. In
 * an ordinary browser, dialogs become text prompts for a path, and a reload is done by the page
 * itself; otherwise the host does the work. Loading this module already reads the boot data and
 * starts the connection, so the boot data must be in place before it.
 */
import { getBoot } from '@/host/bridge/boot'
import { createRemote } from '@/host/bridge/channel'
import { fileWriterBridge } from '@/host/bridge/file-bridge'
import type { BridgeApi, DialogOptions, OpenDialogResult, SaveDialogResult } from '@/host/protocol'

export const hostRemote = createRemote('host')

const { versions, hasSystemFrame, isPlainBrowser } = getBoot()

export const runtimeBridge: BridgeApi['runtimeBridge'] = {
  getSystemLocale: () => hostRemote.call('locale:getSystemLocale') as Promise<string>,
  versions,
  hasSystemFrame,
  isPlainBrowser,
}

export const fileDialogBridge: BridgeApi['fileDialogBridge'] = {
  async showOpenDialog(options = {}) {
    if (!isPlainBrowser) return hostRemote.call('dialog:showOpenDialog', options) as Promise<OpenDialogResult>
    const path = await askForPath(options)
    // A cancelled prompt and an empty answer both count as cancelled.
    return { canceled: !path, filePaths: path ? [path] : [] }
  },
  async showSaveDialog(options = {}) {
    if (!isPlainBrowser) return hostRemote.call('dialog:showSaveDialog', options) as Promise<SaveDialogResult>
    let path = await askForPath(options)
    // Repeats until the path is free, its replacement is confirmed or the prompt is cancelled. A
    // refused path is offered again as the default, so the user can just alter the name.
    while (path && (await fileWriterBridge.exists(path)) && !confirm(`${path} already exists. Replace?`)) {
      path = await askForPath({ ...options, defaultPath: path })
    }
    return path ? { canceled: false, filePath: path } : { canceled: true }
  },
}

/** Without a display the host can show no dialog, and the browser's own ones tell no path. */
async function askForPath({ title, defaultPath }: DialogOptions): Promise<string | undefined> {
  // The host resolves the path twice: once for the default that is shown, and once for the answer,
  // so that a relative path typed here is already absolute when its existence is checked.
  const answer = prompt(title ?? 'Path on this computer:', String(await hostRemote.call('toAbsolutePath', defaultPath)))
  return answer ? String(await hostRemote.call('toAbsolutePath', answer)) : undefined
}

export const windowBridge: BridgeApi['windowBridge'] = {
  minimize: () => sendWindowAction('minimize'),
  maximize: () => sendWindowAction('maximize'),
  fullscreen: () => sendWindowAction('fullscreen'),
  toggle: () => sendWindowAction('toggle'),
  close: () => sendWindowAction('close'),
  reload: () => sendWindowAction('reload'),
}

/** Answers at once, whether or not the window allows the action. */
function sendWindowAction(action: string): boolean {
  // Only the reload has a local equivalent here; other actions go to the host even from an
  // ordinary browser. A failure there is just logged, as the caller already has its answer.
  if (isPlainBrowser && action === 'reload') location.reload()
  else hostRemote.call('windowActions', action).catch(error => console.warn(`Window action "${action}":`, error))
  return true
}
