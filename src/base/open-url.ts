/** Opens the address in the system's browser; nothing tells whether that worked. */
export function openUrl(url: string): void {
  if (window.urlBridge) {
    window.urlBridge.openURL(url).catch(() => {})
    return
  }
  window.open(url, '_blank', 'noopener,noreferrer')
}
