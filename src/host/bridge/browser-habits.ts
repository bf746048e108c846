/**
 * With Ctrl (or the Command key): reload, close, quit, new windows and tabs, print, find, open, save, source, history,
 * downloads, bookmarks, address bar.
 */
const browserLetters = new Set('rwqntpfgosuhjdlek')
/** With Ctrl and Shift too: developer tools, bookmarks, profiles, tab search, clearing of the stored data. */
const browserShiftKeys = new Set(['i', 'c', 'b', 'm', 'a', 'delete'])
const browserKeys = new Set(['F3', 'F5', 'F7', 'F12', 'BrowserRefresh', 'BrowserHome', 'BrowserSearch'])

/** A slip of the hand must not reload or end the page: that cuts a firmware upload, a download or a recording. */
export function keepBrowserOut(): void {
  addEventListener('keydown', event => isBrowserShortcut(event) && event.preventDefault(), { capture: true })
  addEventListener('contextmenu', event => isOnText(event) || event.preventDefault())
  // The host holds other documents back by their requests, but an empty or a made-up one needs none.
  navigation.addEventListener('navigate', event => {
    if (/^(about|blob):/.test(event.destination.url) && event.downloadRequest === null) event.preventDefault()
  })
}

/** A file that is dropped beside a drop target would open in place of the application. */
export function refuseStrayDrops(): void {
  for (const name of ['dragover', 'drop'] as const) {
    addEventListener(name, event => {
      if (event.defaultPrevented) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    })
  }
}

function isBrowserShortcut({ key = '', keyCode, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
  // Shift+Escape opens the browser's task manager, which offers to end the page.
  if (browserKeys.has(key) || (altKey && key === 'Home') || (shiftKey && key === 'Escape')) return true
  // Ctrl with Alt is how some keyboards type their third character.
  if (!(ctrlKey || metaKey) || altKey) return false
  // The browser goes by the Latin letter of the key, also on a Greek or Cyrillic keyboard.
  const name = keyCode >= 65 && keyCode <= 90 ? String.fromCharCode(keyCode).toLowerCase() : key.toLowerCase()
  return browserLetters.has(name) || name === 'f4' || (shiftKey && browserShiftKeys.has(name))
}

/** There the browser's menu offers to copy and paste. */
function isOnText({ target }: MouseEvent): boolean {
  if (!(target instanceof Element)) return false
  const selection = getSelection()
  const isSelected = selection !== null && !selection.isCollapsed && selection.containsNode(target, true)
  return isSelected || target.matches('textarea, input:read-write')
}
