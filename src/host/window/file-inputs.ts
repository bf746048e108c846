import { showOpenDialog } from '@/host/dialogs'
import { findProgram } from '@/host/installed-programs.mjs'
import type { DialogFilter } from '@/host/protocol'
import type { BrowserPipe } from '@/host/window/browser-pipe'

/**
 * Lets the host's own dialog answer the page's file inputs on Linux: without a desktop portal, the browser's dialog
 * takes a double click on a file, or Enter, for a cancel. The browser then refuses to show its folder picker too: hence
 * the switch that this gives.
 */
export async function answerFileInputs(
  pipe: BrowserPipe,
  sessionId: string,
): Promise<(isOn: boolean) => Promise<void>> {
  const hasDialog = process.platform === 'linux' && findProgram(['zenity', 'kdialog']) !== undefined
  const turn = async (isOn: boolean) => {
    await pipe.call('Page.setInterceptFileChooserDialog', { enabled: isOn && hasDialog }, sessionId)
  }
  let dialog = new AbortController()
  let lastPath: string | undefined

  /** As the browser does it: the page may wait for one answer or the other. */
  const cancel = async (backendNodeId: unknown) => {
    const { object } = await pipe.call<{ object: object }>('DOM.resolveNode', { backendNodeId }, sessionId)
    const functionDeclaration = "function () { this.dispatchEvent(new Event('cancel', { bubbles: true })) }"
    await pipe.call('Runtime.callFunctionOn', { ...object, functionDeclaration }, sessionId)
  }

  const choose = async (backendNodeId: unknown, isMultiple: boolean, signal: AbortSignal) => {
    const input = { backendNodeId }
    const { node } = await pipe.call<{ node: { attributes: string[] } }>('DOM.describeNode', input, sessionId)
    const filters = toFilters(node.attributes)
    const properties = isMultiple ? ['multiSelections'] : []
    const { filePaths: files } = await showOpenDialog(signal, { defaultPath: lastPath, filters, properties })
    if (files.length === 0) return cancel(backendNodeId)
    lastPath = files[0]
    await pipe.call('DOM.setFileInputFiles', { ...input, files }, sessionId)
  }

  pipe.on('Page.fileChooserOpened', ({ backendNodeId, mode }) => {
    // A second click brings a dialog back that lies behind the window.
    dialog.abort()
    const { signal } = (dialog = new AbortController())
    choose(backendNodeId, mode === 'selectMultiple', signal).catch(error => {
      if (!signal.aborted) console.error('No file could be chosen:', error.message)
      // Also when another input's dialog has taken the place of this one. The input may be gone with its page.
      return cancel(backendNodeId).catch(() => undefined)
    })
  })
  pipe.on('Page.frameNavigated', () => {
    dialog.abort()
    void turn(true)
  })
  await turn(true)
  return turn
}

/** From the names and values, in turn, of an input's attributes. */
function toFilters(attributes: string[]): DialogFilter[] {
  const at = attributes.indexOf('accept')
  const accept = at < 0 ? '' : attributes[at + 1]
  const extensions = Array.from(accept.matchAll(/\.(\w+)/g), ([, extension]) => extension)
  if (extensions.length === 0) return []
  // The dialogs heed the case.
  const eitherCase = extensions.flatMap(extension => [extension, extension.toUpperCase()])
  return [
    { name: accept, extensions: eitherCase },
    { name: '*', extensions: ['*'] },
  ]
}
