/*
 * These tests use the command line drawer as a user would and compare it with the lines that the
 * simulated instrument receives. Both groups share the variables user, simulator and seen, and
 * each fills them anew in its setup. Within a group the tests build on each other and must run in
 * order, because the connection, the NMEA box and the position in the received lines carry over.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { codes } from '../simulator/codes'
import type { Simulator } from '../simulator/simulator'
import { startConnecting } from './helpers/connecting'

let user: Awaited<ReturnType<typeof startConnecting>>
let simulator: Simulator
/**
 * Index into simulator.received: lines before it have been dealt with. Whoever lets other traffic
 * pass must move it on by hand.
 */
let seen = 0

const drawer = () => user.page.locator('.command-line-tool')
const tool = (name: string) => drawer().getByRole('button', { name })
const input = () => drawer().locator('.tool-row--input input')
const transcript = () => user.page.getByRole('log').innerText()
const dialog = () => user.page.getByRole('dialog')

/** What the instrument has received since the last look. */
async function expectReceived(...lines: string[]) {
  // Compares everything since the last look, so an unexpected or repeated line fails as well as a
  // missing one.
  await expect.poll(() => simulator.received.slice(seen)).toEqual(lines)
  seen = simulator.received.length
}

async function type(line: string) {
  await input().fill(line)
  await input().press('Enter')
  // The emptied field shows that the line was taken. Without this wait the next fill could come
  // too early.
  await expect.poll(() => input().inputValue()).toBe('')
}

async function start(kind: 'serial' | 'network') {
  user = await startConnecting(kind)
  await user.page.keyboard.press('Control+Alt+N')
}

describe('with an instrument on a serial line', () => {
  beforeAll(async () => {
    await start('serial')
    simulator = await user.plugIn({ family: 'ondrel2' })
    await user.connect()
    await user.page.locator('.main-footer__status', { hasText: 'S1VP' }).waitFor()
    await user.page.locator('.main-footer [aria-pressed]').first().click()
    await drawer().getByText('Execute custom command').waitFor()
    // Skips what the connecting itself has sent.
    seen = simulator.received.length
  })
  // user is undefined if the application failed to start, and the cleanup should not add a second
  // error.
  afterAll(() => user?.stop())

  it('builds a command, which is sent only when the user says so', async () => {
    await tool('Get help to build a command').click()
    for (const node of ['CONFIGURATION', 'Instrument user settings', 'setUser']) {
      await dialog().getByText(node, { exact: true }).click()
    }
    const offset = dialog().getByRole('spinbutton', { name: 'Pressure offset' })
    // 12 is refused as a pressure offset and 9.25 accepted, so the dialog checks the value before
    // it generates anything.
    await offset.fill('12')
    await dialog().getByText('INVALID COMMAND PARAMETERS').waitFor()
    await offset.fill('9.25')
    await dialog().getByRole('button', { name: 'Generate' }).click()
    await dialog().waitFor({ state: 'detached' })
    const sentence = await input().inputValue()
    expect(sentence).toMatch(/^\$PQVL,SETUSER,POFF=9\.25\*[0-9A-F]{2}$/)
    // Nothing may have been sent yet. A line that slipped out later would still show up in the
    // next expectation.
    await expectReceived()
    await tool('Execute command').click()
    await expectReceived(sentence)

    await tool('software refresh').click()
    await tool('software refresh').waitFor({ state: 'detached' })
    // The refresh may ask for more than the user settings, so this looks for one command only and
    // then skips the rest.
    expect(simulator.received.slice(seen).join()).toContain('GETUSER')
    seen = simulator.received.length
  })

  it('sends typed lines with and without NMEA, and shows what the instrument says as text', async () => {
    await type('ID // who is it?')
    // The box stays cleared for the tests that follow, which is why they expect lines without a
    // frame.
    await drawer().getByRole('checkbox', { name: 'NMEA' }).click()
    // The prepared answer contains markup, which must appear in the transcript letter by letter
    // and not as elements.
    simulator.order({ refusal: '<img src=x><b>bold</b>\r\nOK\r\n' }, 1)
    await type('GETCLOCK')
    // The remark after the slashes is cut off before sending. 3A is the NMEA checksum, the
    // exclusive or of all characters between $ and *.
    await expectReceived('$PQVL,ID*3A', 'GETCLOCK')
    await expect.poll(transcript).toMatch(/GETCLOCK\n<img src=x><b>bold<\/b>\nOK$/)
    await input().press('ArrowUp')
    expect(await input().inputValue()).toBe('GETCLOCK')
    await input().press('Escape')
    expect(await input().inputValue()).toBe('')
  })

  it('runs a script up to its refused line', async () => {
    const path = join(user.application.folder, 'plan.cfg')
    // Both kinds of remark and the blank line drop out, which leaves three commands.
    await writeFile(path, '/* For the\r\nfjord */\r\nSETPLAN,SA=30 // brackish\r\n\r\nNONSENSE\r\nSAVE,CONFIG\r\n')
    await tool('Choose script file').click()
    const field = dialog().locator('input[type=file]')
    // The tab gets this file turned down. The same dialog then takes the next file.
    await field.setInputFiles({ name: 'tab.cfg', mimeType: 'text/plain', buffer: Buffer.from('ID\t') })
    await dialog().getByText('A script file can only contains ASCII characters').waitFor()
    await field.setInputFiles(path)
    await expect
      .poll(() => dialog().getByRole('listitem').allInnerTexts())
      .toEqual(['SETPLAN,SA=30', 'NONSENSE', 'SAVE,CONFIG'])
    await dialog().getByRole('button', { name: 'Run' }).click()
    await tool('software refresh').waitFor()
    // SAVE,CONFIG must not follow the refused line. What comes next is the question for the error.
    await expectReceived('SETPLAN,SA=30', 'NONSENSE', expect.stringContaining('GETERROR'))
  })

  it('breaks into command mode, and then sends lines as they are', async () => {
    await type('START')
    await tool('Send break to instrument and enter command mode').click()
    await expectReceived('START', '@@@@@@', codes.breakString, codes.breakString, 'MC')
    await drawer().getByText('Command line connection').waitFor()
    await expect.poll(() => simulator.instrument.state).toBe('command')
    // In command mode the remark is sent along, unlike before.
    await type('ID // stays')
    await expectReceived('ID // stays')

    await simulator.pull()
    await drawer().getByText('No instrument connected').waitFor()
    expect(await input().isDisabled()).toBe(true)
  })
})

describe('on a network link for the command line alone', () => {
  beforeAll(() => start('network'))
  afterAll(() => user?.stop())

  it('lets the user log in and change a password, which neither transcript nor storage keeps', async () => {
    simulator = await user.plugIn({ family: 'drussel', login: { user: 'ada', password: 'sesame-one' } })
    await user.page.getByRole('checkbox', { name: 'Connect to command line only' }).check()
    await user.connect()
    await drawer().getByText('Command line connection').waitFor()
    // The login has taken the break of the connect for a name: who overlooks that gives the password at "Username:".
    await type('ada')
    await expect.poll(transcript).toMatch(/Username: $/)
    await type('sesame-one')
    await expect.poll(transcript).toMatch(/Password: $/)
    // An empty password fails the login and brings back the name prompt, so that the proper login
    // can follow.
    await type('')
    await expect.poll(transcript).toMatch(/Username: $/)
    await type('ada')
    await expect.poll(transcript).toMatch(/Password: $/)
    await type('sesame-one')
    await type('SETETH,PASSWORD="sesame-two"')
    await type('GETETH')
    // The instrument's answer shows eight asterisks in place of the password, while the simulator
    // holds the real one.
    await expect.poll(transcript).toMatch(/"DHCP",.*,\*{8}\nOK$/)
    expect(simulator.instrument.settings.get('ETH')?.get('PASSWORD')?.value).toContain('sesame-two')

    seen = simulator.received.length
    await tool('Send break to instrument. ').click()
    // On this link the button sends the break string alone, without the other lines seen on the
    // serial line.
    await expectReceived(codes.breakString)

    const stored = await user.page.evaluate(() => JSON.stringify(localStorage))
    // GETETH proves that typed lines are stored at all, so the missing passwords are not due to an
    // empty storage. Both contain "sesame", and one check covers them.
    expect(stored).toContain('GETETH')
    expect(stored + (await transcript())).not.toContain('sesame')
  })
})
