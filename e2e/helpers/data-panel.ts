import type { Page } from 'playwright-core'
import { expect } from 'vitest'

/** The picture that a chart of the live data or the diagnostics shows at this moment. */
export function readChart(page: Page, which: 'first' | 'last' = 'first'): Promise<string> {
  const canvases = page.locator('.data-panel__charts canvas')
  return canvases[which]().evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL())
}

export async function expectMoving(read: () => Promise<unknown>): Promise<void> {
  await expect.poll(read).not.toEqual(await read())
}
