/**
 * The browser shows the address of the link under the pointer in a bubble, on top of our status line. A link to one of
 * our pages does without its address meanwhile: it is the router that follows a click on it.
 */
export function hideLinkAddresses(): void {
  document.addEventListener('pointerover', ({ target }) => {
    const link =
      target instanceof Element ? target.closest<HTMLElement>('a[href^="#/"]:is(.q-item, .q-btn, .q-tab)') : null
    if (!link) return
    const address = link.getAttribute('href') ?? ''
    // Both come with the address, and would go with it.
    link.role ||= 'link'
    link.setAttribute('tabindex', String(link.tabIndex))
    link.removeAttribute('href')
    const restore = () => link.hasAttribute('href') || link.setAttribute('href', address)
    link.addEventListener('pointerleave', restore, { once: true })
  })
}
