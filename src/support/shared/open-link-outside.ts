import { openUrl } from '@/base/open-url'

/**
 * Click listener for an element that holds a text with links. Followed in the window, a "#part" link would be taken for
 * a route and a relative one would replace the application; outside they lead nowhere either.
 */
export function openLinkOutside(click: MouseEvent): void {
  const link = click.target instanceof Element ? click.target.closest('a') : null
  if (!link?.hasAttribute('href')) return
  click.preventDefault()
  if (link.href && link.origin !== location.origin) openUrl(link.href)
}
