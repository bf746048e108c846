/*
 * Tests what helps a user along: release notes, help, search, package list, privacy notice, logs,
 * and the zip file for support. Two groups each start an application of their own and put it into
 * the same two variables, so the helpers work on whichever group is running. Within a group the
 * tests build on each other: the reset at the end of the first expects the accepted privacy
 * notice, and the last support file needs the instrument connected in the test before it.
 */
import { execFileSync } from 'node:child_process'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { error } from '../simulator/peer/replies'
import type { Simulator } from '../simulator/simulator'
import { startConnecting } from './helpers/connecting'
import { startApplication, type Application } from './harness'
import { requireForeignReaders } from './readers/foreign-readers'
import { watchNotifications } from './helpers/notifications'
import { findStores } from './helpers/stores'

let application: Application
let page: Page

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Dialogs can lie on top of one another, and the last in the document is taken as the uppermost.
 */
const dialog = () => page.getByRole('dialog').last()
const helpEntries = () => page.locator('.help-entry__header .q-item__label').filter({ visible: true }).allInnerTexts()

async function closeDialog(name = 'Close') {
  // Waits for one dialog fewer rather than for none, since a confirmation may close over a dialog
  // that stays: two become one.
  const count = await page.getByRole('dialog').count()
  await dialog().getByRole('button', { name, exact: true }).last().click()
  await expect.poll(() => page.getByRole('dialog').count()).toBe(count - 1)
}

describe('for a new user', () => {
  beforeAll(async () => {
    application = await startApplication({ isFirstStart: true })
    page = application.page
  })
  afterAll(() => application?.stop())

  it('shows the release log once, and then the help beside the page', async () => {
    await dialog()
      .getByRole('heading', { name: /^Version / })
      .waitFor()
    // The s flag lets the dot match line breaks, as the greeting stands on a later line than the
    // title.
    expect(await dialog().innerText()).toMatch(/^What's New in Quorvane.*Welcome to version \d/s)
    await closeDialog()
    // The notes must not come back after a reload. The count of dialogs at the end checks this.
    await page.reload()
    await page.getByRole('link', { name: 'Connect', exact: true }).click()
    await expect.poll(helpEntries).toContain('Connect to Welm 2')
    await application.goTo('/software')
    await expect.poll(helpEntries).toEqual(['Settings, version and reset'])
    expect(await page.getByRole('dialog').count()).toBe(0)
  })

  it('opens links outside, enlarges pictures, and stays where it is', async () => {
    await page.getByText('Settings, version and reset').click()
    // Replaces the article with one link of each kind and a picture, so the result does not depend
    // on the wording of the real help.
    await page.locator('.help-guide .support-article').evaluate(article => {
      const links = '<a href="#part">part</a> <a href="a.html">page</a> <a href="https://example.org/a">outside</a>'
      article.innerHTML = `${links} <img src="icons/icon.png" alt="Drawing" width="20">`
    })
    for (const name of ['part', 'page', 'outside']) await page.getByRole('link', { name, exact: true }).click()
    // All three links were clicked, but exactly one may be handed on. The address checked next
    // shows that the other two did not move the application either.
    await expect.poll(application.getOpenedLinks).toEqual(['https://example.org/a'])
    expect(page.url()).toMatch(/#\/software$/)
    await page.getByAltText('Drawing').click()
    // The first click opened the picture enlarged in a dialog, and a click on the enlarged one
    // closes it.
    await dialog().getByAltText('Drawing').click()
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  })

  it('finds an answer in spite of a typing error', async () => {
    await application.goTo('/support')
    // A double click must not open the search twice. A second dialog would remain after the one
    // Cancel and be found by the count at the end.
    await button('FAQ Search').dblclick()
    await dialog().getByLabel('Search').fill('xylophone')
    await dialog().getByText('The search gave an empty result').waitFor()
    await dialog().getByLabel('Search').fill('bauud')
    await dialog().locator('.faq__question', { hasText: 'baud rate' }).first().click()
    await dialog().locator('.faq__answer:visible', { hasText: 'baud' }).waitFor()
    await closeDialog('Cancel')
    expect(await page.locator('.faq').count()).toBe(0)
  })

  it('lists the packages that are shipped, and records the privacy notice only when it is accepted', async () => {
    await application.goTo('/software')
    await button('Third party packages').click()
    await dialog().getByText('Website: https://quasar.dev').first().click()
    const names = await dialog().locator('.packages__name').allInnerTexts()
    expect(names).toEqual(expect.arrayContaining(['vue', 'quasar', 'ws', '@quasar/extras']))
    expect(names).not.toContain('vitest')
    await expect.poll(application.getOpenedLinks).toContain('https://quasar.dev/')
    await closeDialog()

    const stores = await findStores(page)
    // The order matters: Close has to come first, while the version is still 0. Once Ok has
    // recorded version 1, closing could no longer show that it records nothing.
    for (const [answer, version] of Object.entries({ Close: 0, Ok: 1 })) {
      await button('GDPR').click()
      await dialog().getByRole('heading', { name: 'Your rights' }).waitFor()
      await closeDialog(answer)
      expect(await stores.evaluate(({ app }) => app.privacyState.version)).toBe(version)
    }
  })

  it('pages, filters and clears the application log', async () => {
    const { expectTold } = await watchNotifications(page)
    // The search for instruments fails while another application has its port, which is an error in the log.
    await button('Reset software log').click()
    await closeDialog('Clear log')
    await expectTold('Software log cleared')
    // Twelve errors are more than the ten of one page. With the newest first, the second page
    // holds Fault 1 and Fault 0.
    for (let round = 0; round < 12; round++) {
      // The rejection is left unhandled on purpose, to reach the log as an error. The void keeps
      // evaluate from waiting for it and failing the test.
      await page.evaluate(text => void Promise.reject(text), `Fault ${round}`)
    }
    // Clearing the command log writes a record of its own to the application log. It is the newest
    // entry there, and the filter for errors then has to hide it.
    await button('Reset command log').click()
    await closeDialog('Clear log')
    await expectTold('Command log cleared')
    // Matched without exact, because the button's name goes on with the number of new errors.
    await page.getByRole('button', { name: 'View application logs' }).click()
    const messages = () => dialog().locator('tbody td:nth-child(3)').allInnerTexts()
    await expect.poll(async () => (await messages())[0]).toBe('Command line log cleared')
    await dialog().getByRole('combobox', { name: 'Log level' }).click()
    await page.getByRole('option', { name: 'ERROR' }).click()
    await dialog().getByText('1–10 of 12').waitFor()
    await button('Next page').click()
    await expect.poll(messages).toEqual(['Fault 1', 'Fault 0'])
    await dialog().getByText('When').click()
    await expect.poll(async () => (await messages())[0]).toBe('Fault 0')

    await dialog().getByText('Fault 0').click()
    await dialog().getByText('"quorvane"').waitFor()
    await closeDialog()
    await button('Clear log').click()
    await dialog().getByText('Do you want to clear the local logs?').waitFor()
    await closeDialog('Clear log')
    await dialog().getByText('No application logs found').waitFor()
    expect(await button('Clear log').isDisabled()).toBe(true)
    await closeDialog()
  })

  it('is as new after a reset of the settings', async () => {
    await button('Dark').click()
    await page.getByRole('group', { name: 'Automatically check' }).getByText('Off').click()
    await page.getByRole('combobox', { name: 'Language' }).click()
    await page.getByRole('option', { name: 'German*' }).click()
    await button('Softwareeinstellungen zurücksetzen').click()
    // Looks the stores up anew on each call, because the reset loads the page again and a handle
    // from before would no longer work.
    const readSettings = async () =>
      (await findStores(page)).evaluate(({ app }) => [
        app.locale,
        app.theme,
        app.isAutoCheckingForFwUpdates,
        app.privacyState.version,
      ])
    expect(await readSettings()).toEqual(['de', 'dark', false, 1])
    // A store that goes on changing until the page ends.
    await (await findStores(page)).evaluate(({ app }) => void setInterval(() => app.rightDrawerWidth++, 1))
    await button('Reset settings').click()
    await page.getByText("What's New in Quorvane").waitFor()
    // If one of the constant changes had written the old settings back during the reset, they
    // would show up here.
    expect(await readSettings()).toEqual(['en', 'system', true, 0])
  })
})

describe('the support files', () => {
  const password = 'kelp-forest'
  let user: Awaited<ReturnType<typeof startConnecting>>
  // Set by the test of the deployment log and used again by the one after it.
  let simulator: Simulator

  beforeAll(async () => {
    user = await startConnecting('network')
    ;({ application, page } = user)
  })
  afterAll(() => user?.stop())

  async function openSupportFiles() {
    await application.goTo('/support')
    await button('Get support files').click()
  }

  /** The texts in the saved file by their names, as Python finds them. */
  async function save(name: string): Promise<Record<string, string>> {
    const path = join(application.folder, name)
    await application.answerDialog(path)
    // The dialog shrinks under the first click, and the second one falls beside it.
    await button('Download support files').dblclick()
    await page.getByText('The zip-file is now ready and can be send to Tavrel support.').waitFor()
    await closeDialog()
    // Python is an independent reader of the zip format. It keeps the order of the entries, and so
    // does the parsed object, which is why tests can compare the names as a list.
    const script =
      'import json, sys, zipfile; z = zipfile.ZipFile(sys.argv[1]); print(json.dumps({n: z.read(n).decode() for n in z.namelist()}))'
    return JSON.parse(execFileSync('python3', ['-c', script, path], { encoding: 'utf8' }))
  }

  it('are not called ready after a cancel or when the file could not be written', async () => {
    await openSupportFiles()
    // No answer has been prepared, so this dialog counts as cancelled. The button has to come back
    // for the second attempt.
    await button('Download support files').click()
    await expect.poll(application.getDialogCalls).toEqual([expect.stringMatching(/Diagnostics offline \d{8}T\d{6}UTC/)])
    await button('Download support files').waitFor()
    // The folder 'missing' does not exist, so writing fails after the dialog was answered. Nothing
    // may be left in the application's folder either.
    await application.answerDialog(join(application.folder, 'missing', 'files.zip'))
    await button('Download support files').click()
    await dialog().getByText('Failed to download and zip all log entries').waitFor()
    expect(await dialog().innerText()).not.toContain('ready')
    expect(await readdir(application.folder)).toEqual([])
    await closeDialog()
  })

  it("hold the application's logs without an instrument, also a record that JSON has no form for", async context => {
    requireForeignReaders(context)
    // JSON.stringify throws on a BigInt and on an object that contains itself, and this one is
    // both. The log is expected to hold the number as the text 5 and an ellipsis in place of the
    // cycle.
    await page.evaluate('{ const odd = { size: 5n }; odd.whole = odd; void Promise.reject(odd) }')
    await openSupportFiles()
    const files = await save('offline.zip')
    expect(Object.keys(files)).toEqual(['SoftwareLogs.json', 'CommandLog.json'])
    expect(JSON.parse(files['SoftwareLogs.json'])[0]).toMatchObject({ code: 2, when: expect.stringMatching(/Z$/) })
    expect(files['SoftwareLogs.json']).toContain('"message":{"size":"5","whole":"…"}')
    expect(JSON.parse(files['CommandLog.json'])[0]).toMatchObject({ type: 'META', value: 'Not connected' })
  })

  it('let the user write to the deployment log and clear it', async () => {
    simulator = await user.plugIn({ family: 'welm2' })
    await application.goTo('/connection/network')
    await user.connect()
    await user.expectConnected('Welm')
    await openSupportFiles()
    await button('Preview: Deployment Log').click()
    await dialog().getByText('No log entries found').waitFor()
    const field = dialog().getByLabel('Add log entry')
    // Enter in the empty field must send nothing, and the text with quotes is refused before it is
    // sent. Of three attempts the instrument therefore receives a single ADDLOG.
    await field.press('Enter')
    await field.fill('Buoy "7"')
    await field.press('Enter')
    await user.expectTold(/Failed to update the DEPLOYMENT log entry.*double quote/)
    expect(await field.inputValue()).toBe('Buoy "7"')
    await field.fill('Buoy 7')
    await field.press('Enter')
    await dialog().getByRole('cell', { name: 'Buoy 7' }).waitFor()
    expect(simulator.received.filter(line => line.includes('ADDLOG'))).toHaveLength(1)
    await button('Clear log').click()
    await dialog().getByText('This will clear the DEPLOYMENT log').waitFor()
    await closeDialog('OK')
    await dialog().getByText('No log entries found').waitFor()
    await closeDialog()
    // The first call closes the preview of the log, the second the dialog of support files beneath
    // it.
    await closeDialog()
  })

  it("hold the instrument's settings and the logs that it gives, but no password", async context => {
    requireForeignReaders(context)
    const stores = await findStores(page)
    await stores.evaluate(({ instrument: { instrument } }, password) => {
      // Puts a password into the settings held by the application, so there is something to mask.
      // It is passed in because the function runs in the page.
      instrument!.config.value.ethernet = { password }
    }, password)
    // One log is refused, and the file still has to be saved with the others. The message names
    // the log that failed.
    simulator.order({ at: 'PRINTLOG', refusal: error() }, 1)
    await openSupportFiles()
    const files = await save('instrument.zip')
    await user.expectTold('Error while downloading log: DEPLOYMENT')
    expect((await application.getDialogCalls()).at(-1)).toMatch(/Diagnostics Welm.* SN\d{6} \d{8}T/)
    expect(Object.keys(files).slice(0, 3)).toEqual(['Instrument Log.log', 'System Log.log', 'InstrumentSettings.json'])
    expect(files['System Log.log']).toMatch(/^\d.* : Power on$/)
    const settings = JSON.parse(files['InstrumentSettings.json'])
    expect(Object.keys(settings)).toEqual(['software', 'firmware', 'hardware', 'config'])
    expect(settings.config.ethernet).toEqual({ password: '********' })
    // Searches all the files together, since the password could also turn up outside the settings,
    // for example in a log.
    expect(JSON.stringify(files)).not.toContain(password)
  })
})
