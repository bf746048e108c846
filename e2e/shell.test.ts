/*
 * Tests the frame around the pages: navigation, drawer, status line, keys, guards, log, theme and
 * closing. One application with one profile serves the tests in order, so open drawers, settings
 * and connections carry over unless a test undoes them. The log is read straight from the
 * browser's database, not from the page that shows it. The last test really closes the application
 * and starts another on the same profile, which afterAll then stops.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { error } from '../simulator/peer/replies'
import { startSimulator } from '../simulator/simulator'
import { startApplication, type Application } from './harness'
import { watchNotifications } from './helpers/notifications'
import { findStores } from './helpers/stores'

let profile: string
let port: string
let application: Application
let page: Page

beforeAll(async () => {
  profile = await mkdtemp(join(tmpdir(), 'shell-'))
  // The port is a path inside the temporary profile. The application is told of it at the start,
  // but a simulator is attached to it only in the streaming test.
  port = join(profile, 'port')
  application = await startApplication({ profile, serialPorts: [port] })
  page = application.page
})

afterAll(async () => {
  await application?.stop()
  // An application that has just ended can still hold files for a moment, so removal is tried
  // again when it meets a busy or non-empty directory.
  await rm(profile, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * These helpers look up page when they are called, not when they are defined. That matters because
 * it is assigned in beforeAll and once more after the restart.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const link = (name: string) => page.getByRole('link', { name, exact: true })
const statusLine = () => page.locator('.main-footer__status').innerText()
const disabledEntries = () =>
  page.locator('.tv-rail .q-item.disabled').evaluateAll(items => items.map(item => item.textContent))

/** Type, code and message of all stored log records, from the database itself. */
function readLog(): Promise<string[]> {
  return page.evaluate(async () => {
    // Turns a database request into a promise. It is defined inside because the function passed to
    // evaluate runs in the page and cannot see anything from this module.
    const finish = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
    const database = await finish(indexedDB.open('tavrel-db'))
    const texts: string[] = []
    for (const name of database.objectStoreNames) {
      const records = await finish(database.transaction(name).objectStore(name).getAll())
      for (const { type, code, message } of records) texts.push(`${type} ${code} ${message}`)
    }
    // A connection left open would block a later upgrade or deletion of the database.
    database.close()
    return texts
  })
}

it('starts with the start page, without asking anything of the network', async () => {
  const foreign: string[] = []
  // The listener is added before the reload, so that the requests of the start itself are seen
  // too.
  page.on('request', request => {
    if (!/^(http:\/\/app\.localhost|data:|blob:)/.test(request.url())) foreign.push(request.url())
  })
  await page.reload()
  await page.getByRole('heading', { name: 'Quorvane' }).waitFor()
  const version = await page.getByText('Quorvane | Version ').innerText()
  // A time above zero shows that the video plays, not merely that its element exists.
  await expect.poll(() => page.evaluate(() => document.querySelector('video')!.currentTime)).toBeGreaterThan(0)
  expect(foreign).toEqual([])

  for (const [name, entry] of [
    ['Offline Planning', 'Load virtual instrument'],
    ['File Conversion', 'File Conversion'],
    ['Connect', 'Connection'],
  ]) {
    await link(name).click()
    await expect.poll(() => page.locator('.tv-rail .q-item--active').allInnerTexts()).toEqual([entry])
    // Connect comes last and is not left again, so the status line below is read on the connection
    // page.
    if (name !== 'Connect') await link('Go to start page').click()
  }
  // The greedy pattern removes everything up to the last space: from 'Version 1.2.3' it would
  // leave '1.2.3'.
  expect(await statusLine()).toBe(`No instrument connected | SW ${version.replace(/.* /, '')}(e) |`)
  await expect.poll(readLog).toContain('LOG 2 Application started')
})

it('opens and closes the drawer beside a page that stays as it is', async () => {
  await application.goTo('/software')
  const drawer = page.locator('.main-layout__drawer')
  const width = async () => (await drawer.boundingBox())?.width
  await page.getByRole('heading', { name: 'Software' }).waitFor()
  // The mark lives on the element itself. If opening, resizing or closing the drawer made the page
  // render a new element, the mark would be gone at the end.
  await page.locator('.tv-page').evaluate(element => void (element.dataset.mark = 'same'))
  expect(await drawer.count()).toBe(0)
  await button('Get help for this page').click()
  await expect.poll(width).toBe(400)

  const separator = page.getByRole('separator', { name: 'Resize' })
  const { x, y } = (await separator.boundingBox())!
  await page.mouse.move(x, y + 100)
  await page.mouse.down()
  // The drawer lies to the right of the separator, so moving it 100 pixels left in two stages
  // widens the drawer from 400 to 500.
  await page.mouse.move(x - 60, y + 100, { steps: 4 })
  await page.mouse.move(x - 100, y + 100, { steps: 4 })
  await page.mouse.up()
  await expect.poll(width).toBe(500)

  await page.keyboard.press('F1')
  await expect.poll(() => drawer.count()).toBe(0)
  await expect.poll(async () => (await page.locator('.tv-page').boundingBox())!.width).toBeGreaterThan(900)
  await button('Shows issued commands').click()
  // The layout rule holds again, not the least width that the closed splitter asks for.
  await expect.poll(width).toBe(400)
  // F1 closed the drawer above while it showed help. Here it shows the commands, and the same key
  // switches to help instead.
  await page.keyboard.press('F1')
  expect(await button('Get help for this page').getAttribute('aria-pressed')).toBe('true')
  expect(await page.locator('.tv-page').getAttribute('data-mark')).toBe('same')
})

it('gives a click on the icon of a header button to the button, not to the drag area around it', async () => {
  await page.evaluate(() => {
    const added = document.createElement('button')
    added.innerHTML = '<i>Try</i>'
    added.onclick = () => added.remove()
    document.querySelector('.main-header')!.append(added)
  })
  // The click lands on the inner element and has to reach the button around it, whose handler
  // removes it. A click taken by the header would leave the button there.
  await page.getByText('Try', { exact: true }).click()
  expect(await button('Try').count()).toBe(0)
})

it('shows HTML without anything that could act or reach outside its element', async () => {
  // The first string tries to run script, the second to change the whole page through styles and a
  // base address, the third to cover the window. The bold text at the end has to survive.
  const unsafe = [
    '<img src="x:" onerror="document.title = 0"><a href="javascript:0">a</a><iframe srcdoc="b"></iframe>',
    '<style>body { display: none }</style><svg><style>body { display: none }</style></svg><base href="x:">',
    '<div style="position: fixed; inset: 0; z-index: 9999"></div><b>bold</b>',
  ]
  const shown = await page.evaluate(html => {
    const root = document.querySelector('#app') as unknown as {
      __vue_app__: { directive(name: string): { mounted(element: Element, binding: { value: string }): void } }
    }
    const element = document.body.appendChild(document.createElement('p'))
    // Calls the directive's hook directly with a hand-made binding, so no component is needed. The
    // effects are measured before the element is removed, as its styles and layout count only
    // while it is in the document.
    root.__vue_app__.directive('safe-html').mounted(element, { value: html })
    const isCovered = element.querySelector('div')!.clientHeight === innerHeight
    const result = { html: element.innerHTML, display: getComputedStyle(document.body).display, isCovered }
    element.remove()
    return result
  }, unsafe.join(''))
  expect(shown).toMatchObject({ display: 'block', isCovered: false })
  expect(shown.html).toMatch(/^<img src="x:"><a>a<\/a><svg><\/svg><div style="[^"]*"><\/div><b>bold<\/b>$/)
})

it('follows the keys for the advanced and the developer mode', async () => {
  const diagnostics = page
    .locator('.tv-rail a[href="#/diagnostics"], .tv-rail .q-item')
    .filter({ hasText: 'Diagnostics' })
  // Closes the help that the drawer test left open.
  await page.keyboard.press('F1')
  await expect.poll(() => diagnostics.count()).toBe(0)
  await page.keyboard.press('Control+Alt+n')
  await page.keyboard.press('Control+Alt+d')
  await expect.poll(() => diagnostics.count()).toBe(1)
  // The letters at the front show both modes together. The same two keys pressed again have to
  // take them away, which later checks of the status line rely on.
  expect(await statusLine()).toMatch(/^AD \| No instrument connected \| /)
  await page.keyboard.press('Control+Alt+n')
  await page.keyboard.press('Control+Alt+d')
  expect(await statusLine()).toMatch(/^No instrument connected \| /)
})

it('guards pages that need an instrument, and knows which addresses lead nowhere', async () => {
  await application.goTo('/maintenance/firmware')
  await page.getByText('No instrument connected', { exact: true }).waitFor()
  await link('Go to connection').click()
  await expect.poll(() => page.url()).toMatch(/#\/connection$/)

  for (const path of ['/planning', '/conversion/extra', '/a/b/c']) {
    await application.goTo(path)
    await page.getByText('Oops. Nothing here...').waitFor()
    await expect.poll(readLog).toContain(`ERROR 1302 Missing route: ${path} redirectFrom:  none`)
    await link('Go Home').click()
    await page.getByRole('heading', { name: 'Quorvane' }).waitFor()
  }
})

it('offers with a virtual instrument what works with it', async () => {
  await application.goTo('/virtual')
  await page.getByText('2 MHz 500 m Gen2').click()
  await button('Disconnect').first().waitFor()
  // Download data is not among the disabled entries. It can be opened, and its page then explains
  // why it does not work.
  await expect.poll(disabledEntries).toEqual(['Test instrument'])
  expect(await statusLine()).toMatch(/^Ondrel .* Gen2 .* \| Virtual \| SW/)
  await link('Download data').click()
  await page.getByText('This feature is not available with a virtual instrument.').waitFor()
  await button('Disconnect').click()
  await expect.poll(() => page.url()).toMatch(/#\/virtual$/)
  await expect.poll(statusLine).toMatch(/^No instrument connected/)
})

it('keeps pages apart while an instrument streams, and leads the user out', async () => {
  const simulator = await startSimulator({ family: 'ondrel2', link: 'serial', path: port })
  const stores = await findStores(page)
  const { expectTold } = await watchNotifications(page)
  await application.goTo('/connection')
  await stores.evaluate(async ({ connection }, path) => {
    await connection.getPortList()
    // Picks the port by its path from the list just fetched, which is why getPortList has to
    // finish first. The path is passed as an argument because this function runs in the page.
    connection.serialPortInfo = { ...connection.portList.find(({ id }) => id === path) }
    await connection.connect('serial', undefined, (rate, status) => `${status} ${rate}`)
  }, port)
  await expectTold('Instrument connected')
  await page.locator('.connected-device').waitFor()
  const badge = page.locator('.main-footer .q-badge')
  expect(await badge.count()).toBe(0)
  // Starts the stream through the stores and sets the flag by hand, so the tests of leaving a
  // streaming instrument need no page that starts one.
  const stream = () =>
    stores.evaluate(async ({ instrument }) => {
      await instrument.startTestDataStream()
      instrument.isStreamingTestData = true
    })

  await stream()
  await link('Maintenance').click()
  await button('Stop streaming').click()
  await page.getByText('This page is not available while').waitFor({ state: 'detached' })
  expect(simulator.instrument.state).toBe('command')
  expect(await badge.count()).toBe(0)

  await stream()
  simulator.order({ refusal: error() })
  await button('Stop streaming').click()
  await expectTold('Could not stop data stream. ')
  // It still measures, so the card stays for another try.
  simulator.order()
  await button('Stop streaming').click()
  await page.getByText('This page is not available while').waitFor({ state: 'detached' })
  // The refused stop is the one error counted. The earlier stop that worked left no badge, and
  // opening the log sets the count back.
  expect(await badge.innerText()).toBe('1')
  await button('View application logs: 1').click()
  await expect.poll(() => badge.count()).toBe(0)

  // The start page offers nothing that goes with an open link.
  await link('Go to start page').click()
  await expect.poll(() => page.url()).toMatch(/#\/connection$/)
  await button('Disconnect').first().click()
  await expect.poll(statusLine).toMatch(/^No instrument connected/)
  await simulator.stop()
})

it('opens a page at its top, wherever the last one was left', async () => {
  const title = (name: string) => page.getByRole('heading', { name, level: 1 })
  await application.goTo('/software')
  await title('Software').waitFor()
  // Makes the page tall enough to scroll in any window. The style is removed at the end because
  // later tests use the same page.
  const tall = await page.addStyleTag({ content: 'main { height: 3000px }' })
  await page.getByRole('main').evaluate(main => main.scrollIntoView({ block: 'end' }))
  expect((await title('Software').boundingBox())?.y).toBeLessThan(0)
  await link('File Conversion').click()
  await expect.poll(async () => (await title('File Conversion').boundingBox())?.y).toBeGreaterThan(0)
  await tall.evaluate(style => (style as Element).remove())
})

it('shows the user of a keyboard where he is', async () => {
  await application.goTo('/software')
  await button('Get help for this page').focus()
  // Moving back with the keyboard, rather than by script, is what makes the browser treat the
  // focus as one to be shown.
  await page.keyboard.press('Shift+Tab')
  expect(await page.evaluate(() => getComputedStyle(document.activeElement!).outlineStyle)).toBe('solid')
})

it('keeps theme and language from one start to the next', async () => {
  await application.goTo('/')
  await link('Offline Planning').waitFor()
  const choose = async (choice: object) => {
    await page.evaluate(changed => {
      const stored = JSON.parse(localStorage.getItem('quorvaneAppStore') ?? '{}')
      // Merges the choice into what is stored, so other settings stay, and the reload makes the
      // application read it as it would at a start.
      localStorage.setItem('quorvaneAppStore', JSON.stringify({ ...stored, ...changed }))
    }, choice)
    await page.reload()
  }
  await choose({ theme: 'dark', locale: 'de' })
  await link('Verbinden').waitFor()
  expect(
    await page.evaluate(() => [document.body.className.includes('body--dark'), document.documentElement.lang]),
  ).toEqual([true, 'de'])
  await choose({ theme: 'light', locale: 'ja' })
  await link('接続').waitFor()
  expect(await page.evaluate(() => document.body.className)).not.toContain('body--dark')
  // Back to English, because the tests that follow find buttons by their English names.
  await choose({ locale: 'en' })
})

it('stays open and logs it when it cannot close', async () => {
  await page.evaluate(() => {
    const close = () => {
      throw new Error('No host')
    }
    Object.assign(window, { desktopBridge: { window: { close } } })
  })
  await button('Close').click()
  await expect.poll(readLog).toContainEqual(expect.stringMatching(/^ERROR \d+ Error: No host$/))
  // Takes the failing bridge away, so that Close in the next test can end the application.
  await page.evaluate(() => Object.assign(window, { desktopBridge: undefined }))
})

it('ends with its own close button, after the log has it', async () => {
  // Listens before the click, so that a quick exit is not missed.
  const ended = new Promise(resolve => application.host.on('exit', resolve))
  await button('Close').click()
  expect(await ended).toBe(0)
  // The same profile brings the same database, so the new application can show whether the closing
  // record was written before the old one ended.
  application = await startApplication({ profile })
  page = application.page
  expect(await readLog()).toContain('LOG 9 Application closed')
})
