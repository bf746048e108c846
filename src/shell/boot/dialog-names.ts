const headings = '.q-dialog__title, .tv-card-title, .tv-title, h1, h2, h3, [role="heading"]'

let lastId = 0

/**
 * Gives every dialog its heading as its name, for screen readers. The toolkit names none, and those of its dialog
 * service can't be given one.
 */
export function nameDialogs(): void {
  // The toolkit puts a holder for each dialog into the body and fills it afterwards. The pages change too often to watch.
  new MutationObserver(changes => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (!(node instanceof Element) || !node.id.startsWith('q-portal--dialog')) continue
      nameDialogIn(node)
      new MutationObserver(() => nameDialogIn(node)).observe(node, { childList: true, subtree: true })
    }
  }).observe(document.body, { childList: true })
}

function nameDialogIn(holder: Element): void {
  const dialog = holder.querySelector('[role="dialog"]:not([aria-label])')
  const heading = dialog?.querySelector(headings) ?? dialog?.querySelector('.q-dialog__message')
  if (!dialog || !heading) return
  heading.id ||= `dialog-name-${++lastId}`
  dialog.setAttribute('aria-labelledby', heading.id)
}
