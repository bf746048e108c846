/*
 * Drives the real application through downloads from simulated instruments, once over a serial
 * line and once over FTP, and compares what lands on disk with the simulated recorder byte for
 * byte. Each group starts one user and one page in `beforeAll`, and its tests share them, so they
 * depend on their order: checkboxes, the current page and the recorder's content carry over from
 * one test to the next. A typical test orders a misbehaviour from the simulator, calls
 * `startDownload`, waits for the result on the page and then looks into the folder. The Pellix2
 * test comes last because it exchanges the instrument for another.
 */
import { execFileSync } from 'node:child_process'
import { mkdtemp, readdir, readFile, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { Simulator, SimulatorOptions } from '../simulator/simulator'
import { startConnecting } from './helpers/connecting'
import { findStores } from './helpers/stores'

/**
 * Goes both to the host, through `startConnecting`, and to the simulated file server, through
 * `ports`. The two must agree, or the host asks a port where nobody listens.
 */
const ftpPort = 9021

let user: Awaited<ReturnType<typeof startConnecting>>

const expectResult = (text: string) => user.page.getByRole('main').getByText(text).waitFor()

/**
 * Brings the user from an instrument just plugged in to a download page that is ready. `ports`
 * replaces the defaults of `plugIn` as a whole, so the ordinary ports have to be repeated beside
 * the FTP port.
 */
async function openDownloads(options: Omit<SimulatorOptions, 'link'>): Promise<Simulator> {
  const simulator = await user.plugIn({
    ...options,
    ports: { command: 9000, data: 9002, secondary: 9003, ftp: ftpPort },
  })
  await user.goTo('/connection')
  await user.connect()
  await user.button('Disconnect').waitFor()
  await user.goTo('/downloadData')
  await user.button('Download').waitFor()
  return simulator
}

/** Into a new folder. What `prepare` puts there first may be replaced. */
async function startDownload(prepare?: (folder: string) => Promise<unknown>): Promise<string> {
  // Lies in the application's own folder, so stopping the application removes it too.
  const folder = await mkdtemp(join(user.application.folder, 'data-'))
  await prepare?.(folder)
  await user.application.answerDialog(folder)
  await user.button('Download').click()
  // The question appears only when a file is in the way. `prepare` must therefore create one under
  // a name that will be downloaded, else this click waits until it times out.
  if (prepare) await user.page.getByRole('dialog').getByRole('button', { name: 'Replace' }).click()
  return folder
}

async function expectWholeRecorder(folder: string, { instrument: { recorder } }: Simulator) {
  await expectResult(`Downloaded all ${recorder.names.length} files.`)
  // Comparing the complete lists also catches surplus files, such as parts left behind. The
  // recorder's names are copied first because `sort` works in place and would reorder the
  // simulator's own list.
  expect((await readdir(folder)).sort()).toEqual([...recorder.names].sort())
  for (const name of recorder.names) expect((await readFile(join(folder, name))).equals(recorder.read(name))).toBe(true)
}

describe('over the serial line', () => {
  let simulator: Simulator
  beforeAll(async () => {
    user = await startConnecting('serial')
    simulator = await openDownloads({ family: 'ondrel2', model: 'Current Meter' })
  })
  afterAll(() => user?.stop())

  // The recorder holds four files, one of them hidden at first. The box stays checked afterwards,
  // and the later tests of this group count on it when they expect all four.
  it('names a hidden file beside what was downloaded, until it is shown', async () => {
    const notice = user.page.getByText('1 file with burst data is hidden and was not downloaded.')
    await startDownload()
    await expectResult('Downloaded all 3 files.')
    await notice.waitFor()
    await user.page.getByRole('checkbox', { name: 'Include/show files containing burst data' }).click()
    await notice.waitFor({ state: 'detached' })
    // Showing the hidden file changes the selection, so the earlier result must be gone as well.
    expect(await user.page.getByText('Downloaded all 3 files.').count()).toBe(0)
  })

  it('gets every byte though replies are short, damaged and missing', async () => {
    simulator.instrument.recorder.longestReply = 7001
    simulator.order({ damageAt: 100, at: 'DOWNLOAD' }, 2)
    simulator.order({ silent: true, at: 'DOWNLOAD' }, 1)
    await expectWholeRecorder(await startDownload(), simulator)
  })

  it('tells of a full disk', async () => {
    const [name] = simulator.instrument.recorder.names
    // Linux lets `/dev/full` be opened, but each write to it fails with ENOSPC. Only the first
    // file is linked there, so the other three still succeed.
    await startDownload(folder => symlink('/dev/full', join(folder, name)))
    await expectResult('Downloaded 3 of 4 files; 1 failed.')
    await expectResult(`${name}: ENOSPC`)
  })

  it('packs a dataset with the logs into an archive that others can read', async () => {
    // Stays checked after this test; the next one clicks it again to get single files back.
    await user.page.getByRole('checkbox', { name: 'Group datasets for download' }).click()
    const folder = await startDownload()
    await expectResult('Downloaded all 1 files.')
    // Python reads the archive independently of the code that wrote it. `execFileSync` throws when
    // the program exits with an error, so an unreadable archive fails the test here.
    execFileSync('python3', ['-m', 'zipfile', '-e', join(folder, 'A100221_001.zip'), folder])
    const { recorder } = simulator.instrument
    for (const name of recorder.names)
      expect((await readFile(join(folder, name))).equals(recorder.read(name))).toBe(true)
    const logs = (await readdir(folder)).find(name => name.startsWith('Ondrel'))!
    expect(await readFile(join(folder, logs, 'System.log'), 'utf8')).toContain(' : Power on')
  })

  it('reports a pulled cable, keeps the beginning as a part, and leaves an earlier download as it was', async () => {
    await user.page.getByRole('checkbox', { name: 'Group datasets for download' }).click()
    const [name] = simulator.instrument.recorder.names
    // Only the first piece is answered.
    simulator.order({ silent: true, at: 'DOWNLOAD' })
    simulator.order({ at: 'DOWNLOAD' }, 1)
    const { length } = simulator.received
    const folder = await startDownload(place => writeFile(join(place, name), 'earlier'))
    // Waits for at least two further commands, so that the cable is pulled during the download and
    // not before it.
    await expect.poll(() => simulator.received.length).toBeGreaterThan(length + 1)
    await simulator.pull()
    await user.expectTold('Downloaded 0 of 4 files; 4 failed.')
    await user.page.getByText(`${name}: The connection was lost`).waitFor()
    // Without the file that was there before, exactly one entry may remain: the part. `others`
    // must be empty, so the three files that were never begun leave nothing.
    const [part, ...others] = (await readdir(folder)).filter(found => found !== name)
    const beginning = await readFile(join(folder, part))
    // The part's name carries its byte range before the extension: 500 bytes of `A1.xyz` would be
    // found as `A1.0-500.xyz`. The length comes from the file itself, since how much arrived isn't
    // fixed.
    expect([part, others]).toEqual([name.replace('.', `.0-${beginning.length}.`), []])
    expect(beginning.equals(simulator.instrument.recorder.read(name).subarray(0, beginning.length))).toBe(true)
    expect(await readFile(join(folder, name), 'utf8')).toBe('earlier')
  })
})

describe('over FTP', () => {
  let simulator: Simulator
  beforeAll(async () => {
    user = await startConnecting('network', { ftpPort })
    simulator = await openDownloads({ family: 'welm2' })
  })
  afterAll(() => user?.stop())

  it('gets every byte, and logs no account', async () => {
    await expectWholeRecorder(await startDownload(), simulator)
    expect(simulator.ftpCommands).toContain('PASS wexpon')
    expect(user.application.getOutput()).not.toMatch(/wexpon|USER tavrel/)
  })

  it.each([
    ['a refused login', { password: 'other' }, 'Set ftpUserName and ftpPassword in'],
    ['a broken transfer', { breakAfter: { bytes: 10, reply: '426 Connection broken' } }, '426 Connection broken'],
    ['a cut transfer that is confirmed', { breakAfter: { bytes: 10, reply: '226 Done' } }, "File lengths don't match"],
  ])('reports %s and leaves no file', async (_, conduct, reason) => {
    simulator.orderFileServer(conduct)
    const folder = await startDownload()
    // `nth` counts from zero: this waits for the fourth match, so the reason has to appear for all
    // four files and not just once.
    await user.page.getByText(reason).nth(3).waitFor()
    await expectResult('Downloaded 0 of 4 files; 4 failed.')
    expect(await readdir(folder)).toEqual([])
  })

  it('shows the progress of a slow transfer and cancels it at once', async () => {
    simulator.orderFileServer({ bytesPerSecond: 1000 })
    const folder = await startDownload()
    // A missing attribute gives null, which `Number` turns into 0, so polling simply goes on until
    // there is progress.
    const readProgress = async () => Number(await user.page.getByRole('progressbar').getAttribute('aria-valuenow'))
    await expect.poll(readProgress).toBeGreaterThan(0)
    await user.button('Cancel').click()
    await expectResult('Download canceled after 0 of 4 files.')
    // Polled, because the message may appear before the unfinished file is removed.
    await expect.poll(() => readdir(folder)).toEqual([])
  })

  it('asks before a download is left, and cancels it only then', async () => {
    // Slow enough that the transfer is still running while both dialogs are answered.
    simulator.orderFileServer({ bytesPerSecond: 10 })
    await startDownload()
    await user.button('Cancel').waitFor()
    const dialog = user.page.getByRole('dialog')
    async function leave(answer: string) {
      await user.page.getByRole('link', { name: 'Software' }).click()
      await dialog.getByRole('button', { name: answer }).click()
      await dialog.waitFor({ state: 'detached' })
    }
    await leave('Let it finish')
    expect(await user.button('Cancel').isEnabled()).toBe(true)
    await leave('End it now')
    // The download page has been left by now, so the outcome is looked for among the notifications
    // and not in the page's result.
    await user.expectTold('Download canceled after 0 of 4 files.')
    await user.goTo('/downloadData')
  })

  it('erases the recorder only when that is confirmed', async () => {
    const dialog = user.page.getByRole('dialog')
    // The refusal has to come first, since confirming empties the recorder for good.
    for (const [answer, left] of [
      ['Cancel', 4],
      ['OK', 0],
    ] as const) {
      await user.button('Erase recorder').click()
      await dialog.getByRole('button', { name: answer }).click()
      await dialog.waitFor({ state: 'detached' })
      await expect.poll(() => simulator.instrument.recorder.names).toHaveLength(left)
    }
    await expectResult('No files found on the recorder.')
  })

  it('reaches a Pellix2 without a login and renews its link afterwards, unless it was disconnected', async () => {
    const stores = await findStores(user.page)
    await stores.evaluate(({ connection }) => connection.disconnect())
    await user.goTo('/connection')
    const pellix = await user.plugIn({ family: 'pellix2', ports: { command: 9001, ftp: ftpPort } })
    // It has no box that would show what is hidden.
    pellix.instrument.recorder.append('A300321_001_avgd.plx2', Buffer.alloc(9))
    // Connects through the store inside the page, without the form on the connection page.
    await stores.evaluate(({ connection }) => connection.connect('network', 'pellix2'))
    // While a stream runs, the recorder is not asked.
    await stores.evaluate(({ instrument }) => void (instrument.isStreamingTestData = true))
    await user.goTo('/downloadData')
    await user.page.locator('.guard-card').waitFor()
    // The card stands in for the list while the stream runs, so by now a request for the files
    // would have been sent.
    expect(pellix.received.join()).not.toContain('LISTFILES')
    await stores.evaluate(({ instrument }) => void (instrument.isStreamingTestData = false))
    await expectWholeRecorder(await startDownload(), pellix)
    expect(pellix.ftpCommands).toContain('USER anonymous')

    // A handle keeps the very object in the page, so that the renewed link can be told from the
    // old one by identity.
    const first = await stores.evaluateHandle(({ instrument }) => instrument.instrument)
    await user.goTo('/connection')
    const isRenewed = () =>
      stores.evaluate(({ instrument }, old) => ![old, undefined].includes(instrument.instrument), first)
    await expect.poll(isRenewed).toBe(true)

    await user.goTo('/downloadData')
    await user.button('Download').waitFor()
    await stores.evaluate(({ connection }) => connection.disconnect())
    await user.goTo('/connection')
    const { length } = pellix.received
    // That nothing happens can't be waited for, so a fixed time has to pass. The count was taken
    // after disconnecting: any command beyond it would mean that the link was renewed against the
    // user's wish.
    await user.page.waitForTimeout(2500)
    expect(pellix.received).toHaveLength(length)
    await user.expectUnconnected()
  })
})
