const headings = '.q-dialog__title, .tv-card-title, .tv-title, h1, h2, h3, [role="heading"]'

/**
 * Gives every dialog its heading as its name, for screen readers, at the moment when it takes the focus. The toolkit
 * names none, and those of its dialog service can't be given one.
 */
export function nameDialogs(): void {
  document.addEventListener('focusin', ({ target }) => {
    const dialog = target instanceof Element && target.closest('[role="dialog"]:not([aria-label], [aria-labelledby])')
    if (!dialog) return
    const heading = dialog.querySelector(headings) ?? dialog.querySelector('.q-dialog__message')
    if (heading?.textContent) dialog.setAttribute('aria-label', heading.textContent.trim())
  })
}
