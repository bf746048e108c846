// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { hideLinkAddresses } from './link-addresses'

it('takes the address of a page away only while the pointer is on its link, and leaves other links alone', () => {
  hideLinkAddresses()
  // Both addresses begin with "#/", but only the first link has one of the toolkit classes looked
  // for.
  document.body.innerHTML = '<a class="q-btn" href="#/support"><i></i></a><a href="#/software"><i></i></a>'
  const links = [...document.querySelectorAll('a')]
  const listAddresses = () => links.map(link => link.getAttribute('href'))
  // Sent from the icon inside, so the link has to be found from a descendant.
  for (const link of links) link.firstChild?.dispatchEvent(new Event('pointerover', { bubbles: true }))
  expect([listAddresses(), links[0].role]).toEqual([[null, '#/software'], 'link'])
  // Goes to the link itself, where the one-time listener that restores the address sits.
  links[0].dispatchEvent(new Event('pointerleave'))
  expect(listAddresses()).toEqual(['#/support', '#/software'])
})
