import { existsSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium, type BrowserContextOptions, type Page } from 'playwright-core'
import { build } from 'vite'

const root = fileURLToPath(new URL('../..', import.meta.url))
const entry = 'src/charts/gallery/index.html'

export interface ChartGallery {
  /** A new page at 1200 × 800; `address` is what follows the file's name, such as "?dark#lines". */
  open(address: string, options?: BrowserContextOptions): Promise<{ page: Page; errors: string[] }>
  stop(): Promise<void>
}

/** Builds the gallery of charts and starts a browser without a graphics card for it. No server is involved. */
export async function startChartGallery(): Promise<ChartGallery> {
  const folder = await mkdtemp(join(tmpdir(), 'quorvane-charts-'))
  await build({
    root,
    logLevel: 'error',
    publicDir: false,
    // Under a test runner the development build of Vue would be taken, which keeps components for its tools.
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { outDir: folder, emptyOutDir: true, rolldownOptions: { input: join(root, entry) } },
  })
  const browser = await chromium.launch({
    executablePath: process.env.QUORVANE_BROWSER ?? findChromium(),
    args: ['--disable-gpu'],
  })
  return {
    async open(address, options) {
      const page = await browser.newPage({ viewport: { width: 1200, height: 800 }, locale: 'en-GB', ...options })
      page.setDefaultTimeout(60_000)
      const errors: string[] = []
      page.on('pageerror', error => errors.push(error.stack ?? error.message))
      await page.route('**/*', route => route.fulfill({ path: join(folder, new URL(route.request().url()).pathname) }))
      await page.goto(`http://gallery.localhost/${entry}${address}`)
      await page.locator('main').waitFor()
      return { page, errors }
    },
    async stop() {
      await browser.close()
      await rm(folder, { recursive: true, force: true })
    },
  }
}

function findChromium() {
  const folders = (process.env.PATH ?? '').split(delimiter)
  const names = ['chromium', 'chromium-browser', 'google-chrome']
  return names.flatMap(name => folders.map(folder => join(folder, name))).find(existsSync)
}
