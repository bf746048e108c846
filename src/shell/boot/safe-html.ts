import type { Directive } from 'vue'
import type { BootContext } from './boot-context'

// Not yet among the types of the language.
type SafeElement = HTMLElement & { setHTML?(html: string, options: { sanitizer: object }): void }

// Scripts, frames and event handlers never pass; these would reach outside the element.
const drawingStyle = { name: 'style', namespace: 'http://www.w3.org/2000/svg' }
const sanitizer = { removeElements: ['style', drawingStyle, 'link', 'base', 'meta', 'form'] }

function show(element: SafeElement, { value }: { value: string | undefined }): void {
  const html = value ?? ''
  // Keeps in its place what an inline style would lay over the whole window.
  element.style.contain = 'paint'
  if (element.setHTML) element.setHTML(html, { sanitizer })
  // An older browser shows the words alone.
  else element.textContent = new DOMParser().parseFromString(html, 'text/html').body.textContent
}

/** `v-safe-html="text"`: shows HTML without anything that could act. */
const directive: Directive<HTMLElement, string | undefined> = {
  mounted: show,
  updated(element, binding) {
    if (binding.value !== binding.oldValue) show(element, binding)
  },
}

export function safeHtml({ app }: BootContext): void {
  app.directive('safe-html', directive)
}
