import type { Page } from 'playwright-core'

declare global {
  interface Window {
    /** The notifications that have appeared and that the test has not asked for yet. */
    unreadNotifications: Set<Element>
  }
}

/** A notification leaves after some seconds, which a busy machine may need for the steps before the test looks. */
export async function watchNotifications(page: Page) {
  await page.addInitScript(keepNotifications)
  await page.evaluate(keepNotifications)
  return {
    /** Waits for one that is shown, or that has come and gone since `forget`. */
    async expectTold(message: string | RegExp): Promise<void> {
      const found = page.waitForFunction(wanted => {
        const told = [...window.unreadNotifications, ...document.querySelectorAll('.q-notification')].find(
          ({ textContent }) => (typeof wanted === 'string' ? textContent.includes(wanted) : wanted.test(textContent)),
        )
        if (told) window.unreadNotifications.delete(told)
        return told !== undefined
      }, message)
      await found.catch(async cause => {
        const others = await page.evaluate(() => [...window.unreadNotifications].map(told => told.textContent))
        throw new Error(`The user was not told "${message}", but: ${JSON.stringify(others)}`, { cause })
      })
    },
    forget: () => page.evaluate(() => window.unreadNotifications.clear()),
  }
}

function keepNotifications(): void {
  window.unreadNotifications = new Set()
  new MutationObserver(changes => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (node instanceof Element && node.matches('.q-notification')) window.unreadNotifications.add(node)
    }
  }).observe(document, { subtree: true, childList: true })
}
