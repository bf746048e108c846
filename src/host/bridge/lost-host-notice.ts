/** In an ordinary browser a second tab takes the host away from this one, whose page would only seem to work. */
export function showLostHostNotice(): void {
  const notice = document.createElement('dialog')
  notice.textContent =
    'Quorvane runs in another tab now, or has been ended. Reload this page to take it back; its connections end then.'
  notice.style.cssText = 'max-width: 420px; padding: 24px; border: 1px solid; border-radius: 12px'
  document.body.append(notice)
  notice.showModal()
}
