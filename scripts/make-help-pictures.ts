// Makes the pictures of the help articles anew: `npx tsx scripts/make-help-pictures.ts` (needs Chromium, socat and
// ImageMagick; about two minutes). The drawings are the files in `help-pictures/`; the screenshots are taken of the real
// application with a simulated instrument. Run it when one of these pages has changed, and look at the results.
import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Locator, Page } from 'playwright-core'
import { makeProfiles, opening, useConversionPage } from '../e2e/helpers/converting'
import { startApplication, type Application } from '../e2e/harness'
import { startSimulator } from '../simulator/simulator'

/** The folder of each picture, as the articles name it. */
const folders = {
  'beams-and-cells': 1,
  blanking: 2,
  mounting: 3,
  tilt: 4,
  'serial-connection': 5,
  'virtual-instrument': 6,
  summary: 7,
  measurements: 8,
  'live-velocity': 9,
  download: 10,
  conversion: 11,
  spectrum: 12,
}
type Picture = keyof typeof folders

/** Long enough for the charts over time to show something. */
const streamingMs = 60_000
const afterMotionMs = 1000

const portFolder = await mkdtemp(join(tmpdir(), 'pictures-'))
const port = join(portFolder, 'ttyUSB0')
const application = await startApplication({ serialPorts: [port], isQuiet: true })
const { page } = application
const main = page.getByRole('main')
const button = (name: string) => main.getByRole('button', { name, exact: true })
const goTo = (route: string) => page.evaluate(hash => void (location.hash = hash), route)
const simulator = await startSimulator({ family: 'ondrel2', link: 'serial', path: port })
try {
  await page.setViewportSize({ width: 1200, height: 800 })
  await page.emulateMedia({ colorScheme: 'light' })
  await page.addStyleTag({ content: '.q-notifications, .q-tooltip { display: none }' })
  await showOfflinePlanning()
  await showConversion(application)
  await showInstrument()
  await renderDrawings(page)
} finally {
  await application.stop()
  await simulator.stop()
  await rm(portFolder, { recursive: true, force: true })
}

async function showOfflinePlanning() {
  await goTo('/virtual')
  await main
    .getByText(/Profiler/)
    .first()
    .click()
  await main.getByText(/1 MHz/).filter({ visible: true }).first().click()
  await save('virtual-instrument', page.locator('.virtual-selector'))
  await button('Disconnect').click()
}

async function showConversion(application: Application) {
  await goTo('/conversion')
  await writeFile(join(application.folder, 'A400123001_bay.odl'), Buffer.concat([opening, ...makeProfiles(480)]))
  const { choose } = useConversionPage(application)
  await choose('A400123001_bay.odl')
  await button('Configuration').waitFor()
  await save('conversion', page.locator('.converter'), { margin: 8 })
}

async function showInstrument() {
  await goTo('/connection/serial')
  await button('Refresh ports').click()
  await page.getByRole('combobox', { name: 'Port', exact: true }).click()
  await page.getByRole('option', { name: port }).click()
  // The user's port will not lie in a temporary folder.
  await main.getByText(port).evaluate(shown => void (shown.textContent = '/dev/ttyUSB0'))
  await save('serial-connection', page.locator('.connect-form'))
  await button('Connect').click()
  await button('Disconnect').waitFor()

  await goTo('/downloadData')
  await button('Download').waitFor()
  await save('download', page.locator('main .tv-card'))

  await goTo('/planning/measurements')
  await page.locator('.planning-card:not([inert])').waitFor()
  await save('measurements', page.locator('.planning-content__step'), { margin: 8 })
  await save('summary', page.locator('.summary-drawer'), {
    lastPart: main.getByText('Plan with a wide battery margin'),
  })

  await goTo('/testInstrument')
  await button('Start function test').click()
  await page.waitForTimeout(streamingMs)
  await save('live-velocity', page.locator('.data-panel'))
  await button('Stop the instrument and return to command mode').click()
  await button('Start function test').and(page.locator(':enabled')).waitFor()

  await page.keyboard.press('Control+Alt+N')
  await goTo('/diagnostics')
  await button('Start spectrum analyzer').click()
  await page.locator('.data-panel canvas').first().waitFor()
  await save('spectrum', page.locator('.data-panel'))
}

/** In the application's page, for its typeface; at twice their size, for sharp lines. */
async function renderDrawings(page: Page) {
  for (const name of ['beams-and-cells', 'blanking', 'mounting', 'tilt'] as const) {
    const drawing = await readFile(new URL(`help-pictures/${name}.svg`, import.meta.url), 'utf8')
    await page.evaluate(markup => {
      document.body.innerHTML = `<div style="zoom: 2; background: white">${markup}</div>`
    }, drawing)
    await save(name, page.locator('svg'))
  }
}

/** The element with a margin in pixels; with `lastPart`, only down to the end of that. */
async function save(name: Picture, element: Locator, { margin = 0, lastPart = element } = {}) {
  await page.mouse.move(0, 0)
  await page.evaluate(() => (document.activeElement as HTMLElement | null)?.blur())
  await page.waitForTimeout(afterMotionMs)
  const [box, last] = [await element.boundingBox(), await lastPart.boundingBox()]
  if (!box || !last) throw new Error(`Nothing is shown for the picture ${name}`)
  const height = last.y + last.height - box.y + (lastPart === element ? 0 : 8)
  const clip = { x: box.x - margin, y: box.y - margin, width: box.width + 2 * margin, height: height + 2 * margin }
  const folder = fileURLToPath(new URL(`../public/images/zendesk/${folders[name]}/`, import.meta.url))
  await mkdir(folder, { recursive: true })
  // A palette makes it a third of the size, and these pages have few colours.
  const options = ['+dither', '-colors', '255', '-strip']
  execFileSync('convert', ['png:-', ...options, `png8:${join(folder, `${name}.png`)}`], {
    input: await page.screenshot({ clip }),
  })
}
