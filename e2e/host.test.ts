/*
 * Runs the real host with a real browser and checks what passes between page, host and desktop:
 * dialogs, links, refused requests, restarts and endings. The tests share one folder, profile,
 * application and page and must run in order, since some build on what an earlier one left, such
 * as an answer file or a restarted application. Scripts on the search path take the place of the
 * desktop's programs and leave their arguments in files, which the tests read back. The last test
 * starts a host with a profile of its own and visits it with a separately launched browser.
 */
import { existsSync } from 'node:fs'
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { get } from 'node:http'
import { createServer, type AddressInfo, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { startApplication, startHost, stopProcess, type Application } from './harness'

const browserProgram = process.env.QUORVANE_BROWSER ?? '/usr/bin/chromium'

let folder: string
let profile: string
let application: Application
let page: Page

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'host-'))
  profile = join(folder, 'profile')
  // Stand in for the desktop's own programs: each writes down how it was called.
  await installProgram('xdg-open', 'true')
  // The file `cancel` switches the outcome: while it exists the program prints nothing and exits
  // with 1, otherwise it answers with a path. The space in that path shows whether it comes back
  // in one piece.
  await installProgram('zenity', `test -e ${folder}/cancel && exit 1; printf '/data/a b.dat\\n'`)
  // As on a small screen or with a system frame, the page area has another size at first.
  await installProgram('browser', `exec ${browserProgram} "$@" --window-size=1000,700`)
  // The folder stands first on the path, so its scripts are found before the system's programs.
  // The tests expect this locale back as `nb-NO` and use that answer as their sign that the bridge
  // works.
  const env = { PATH: `${folder}:${process.env.PATH}`, LANG: 'nb_NO.UTF-8', QUORVANE_BROWSER: join(folder, 'browser') }
  application = await startApplication({ profile, env, isFirstStart: true })
  page = application.page
})

afterAll(async () => {
  // After a failed start there is no application to stop, but the folder must still go.
  await application?.stop()
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * The arguments are written before the action runs, one on each line, so a call can be read even
 * while the program sleeps. Each call overwrites the file, which therefore tells of the latest
 * one. Installing a program again replaces its action.
 */
async function installProgram(name: string, action: string): Promise<void> {
  await writeFile(join(folder, name), `#!/bin/sh\nprintf '%s\\n' "$@" > ${folder}/${name}.called\n${action}\n`)
  await chmod(join(folder, name), 0o755)
}

const readCall = (name: string) => readFile(join(folder, `${name}.called`), 'utf8').catch(() => '')
/**
 * Read afresh at each use, because a restarted host has another port.
 */
const readLock = async () => JSON.parse(await readFile(join(profile, 'host.lock'), 'utf8'))

it('shows the page in 1200 by 800 pixels and gives it the bridge, but no frame in it', async () => {
  expect(await page.evaluate(() => [innerWidth, innerHeight])).toEqual([1200, 800])
  // Nothing lies behind the start page.
  expect(await page.goBack()).toBeNull()
  expect(await page.evaluate(() => window.runtimeBridge!.getSystemLocale())).toBe('nb-NO')
  const hasBridge = await page.evaluate(async () => {
    const frame = document.body.appendChild(document.createElement('iframe'))
    frame.src = '/blank'
    // Until the frame has loaded, its window still belongs to the empty document it began with,
    // and the check would prove nothing about a real page.
    await new Promise(resolve => (frame.onload = resolve))
    const result = 'runtimeBridge' in frame.contentWindow!
    frame.remove()
    return result
  })
  expect(hasBridge).toBe(false)
})

it('passes the options of a dialog on and its outcome back', async () => {
  const save = () =>
    page.evaluate(() => {
      const filters = [{ name: 'Data files', extensions: ['dat', 'DAT'] }]
      // The file name begins with two dashes on purpose: it has to arrive as the value of
      // `--filename=` and not as an option by itself.
      return window.fileDialogBridge!.showSaveDialog({ defaultPath: '/data/--help.dat', filters })
    })
  expect(await save()).toEqual({ canceled: false, filePath: '/data/a b.dat' })
  const call = await readCall('zenity')
  expect(call).toContain('--save\n')
  expect(call).toContain('--filename=/data/--help.dat\n')
  expect(call).toContain('--file-filter=Data files | *.dat *.DAT\n')
  // From here on the program cancels, for the save dialog and for the open dialog after it.
  await writeFile(join(folder, 'cancel'), '')
  expect(await save()).toEqual({ canceled: true })
  const open = page.evaluate(() => window.fileDialogBridge!.showOpenDialog({ properties: ['openDirectory'] }))
  expect(await open).toEqual({ canceled: true, filePaths: [] })
  expect(await readCall('zenity')).toContain('--directory\n')
})

it("answers a page's file input by the same dialog", async () => {
  await rm(join(folder, 'cancel'))
  const [chosen, answer] = [join(folder, 'chosen.deploy'), join(folder, 'answer')]
  await writeFile(chosen, 'a plan')
  await installProgram('zenity', `cat ${answer}`)
  await writeFile(answer, chosen)
  const text = await page.evaluate(async () => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept: '.deploy' })
    // The handler is in place before the click, so the change cannot be missed.
    const changed = new Promise(resolve => (input.onchange = resolve))
    input.click()
    await changed
    return input.files![0].text()
  })
  expect(text).toBe('a plan')
  // The one entry in `accept` gives the filter its label and its pattern in both cases: `.deploy`
  // becomes `*.deploy *.DEPLOY`.
  expect(await readCall('zenity')).toContain('--file-filter=.deploy | *.deploy *.DEPLOY\n')
})

it("leaves the browser its folder picker beside the host's dialog", async () => {
  // Either outcome becomes text, since the picker may fail here for other reasons. What must not
  // appear is the browser's message that the picker was intercepted.
  const failure = page.evaluate(() => window.showDirectoryPicker!({}).then(String, String))
  expect(await failure).not.toContain('Intercepted')
})

it('brings a hidden dialog back by a click, and closes it with the page that asked for it', async () => {
  // `exec` keeps the process id of the shell, so the number in the file is that of the sleeping
  // dialog itself.
  await installProgram('zenity', `echo $$ > ${folder}/dialog; exec sleep 100`)
  // The dialog gives no answer by itself, so the test does not wait for it; the `catch` takes the
  // failure when the dialog is closed.
  await page.evaluate(() => void window.fileDialogBridge!.showOpenDialog().catch(() => {}))
  const readProcessId = () => readFile(join(folder, 'dialog'), 'utf8').catch(() => '')
  // The newline comes after the digits, so its presence means that the number is complete.
  await expect.poll(readProcessId).toMatch(/\n/)
  const firstProcessId = await readProcessId()
  const click = () => page.mouse.click(600, 400)
  const isAnother = (processId: string) => /\n/.test(processId) && processId !== firstProcessId
  // Each round clicks and then reads, until a process with another number has written itself down:
  // the dialog was started anew.
  await expect.poll(() => click().then(readProcessId)).toSatisfy(isAnother)
  const processId = Number(await readProcessId())
  await page.reload()
  // The entry in `/proc` goes once the process has ended and its parent has collected it, which
  // takes a moment after the reload.
  await expect.poll(() => existsSync(`/proc/${processId}`)).toBe(false)
})

it('tells a file input when another one takes its dialog away', async () => {
  const isOpen = join(folder, 'open')
  // The first call finds no marker, so it creates one and sleeps. The second finds it and prints
  // the path that the earlier file input test left in `answer`.
  await installProgram('zenity', `test -e ${isOpen} && exec cat ${folder}/answer; touch ${isOpen}; exec sleep 100`)
  const choose = () =>
    page.evaluate(() => {
      const input = Object.assign(document.createElement('input'), { type: 'file' })
      document.body.append(input)
      input.click()
      // Setting the handlers after the click is early enough, because no event for the choice can
      // arrive before this function has returned.
      return new Promise(resolve => (input.onchange = input.oncancel = ({ type }) => resolve(type)))
    })
  const first = choose()
  await expect.poll(() => existsSync(isOpen)).toBe(true)
  // The second choice is awaited first: the first dialog sleeps and ends because the second takes
  // its place.
  expect([await choose(), await first]).toEqual(['change', 'cancel'])
})

it('closes developer tools, and opens the address of another page outside', async () => {
  // A session with the whole browser lists the targets of every page, which one for a single page
  // would not show.
  const browser = await page.context().browser()!.newBrowserCDPSession()
  const listAddresses = async () => (await browser.send('Target.getTargets')).targetInfos.map(({ url }) => url)
  await browser.send('Target.createTarget', { url: 'devtools://devtools/bundled/inspector.html' })
  // `void` keeps the new window from becoming the result, which could not be handed back to the
  // test.
  await page.evaluate(() => void window.open('http://127.0.0.1:1/manual'))
  await expect.poll(() => readCall('xdg-open')).toBe('http://127.0.0.1:1/manual\n')
  await expect.poll(async () => (await listAddresses()).filter(url => /devtools|manual/.test(url))).toEqual([])
  await page.evaluate(() => void (location.href = 'http://127.0.0.1:1/news'))
  // The call file was overwritten, so this is the second address alone. The page itself must have
  // stayed where it was, as the next line shows by using the bridge.
  await expect.poll(() => readCall('xdg-open')).toBe('http://127.0.0.1:1/news\n')
  expect(await page.evaluate(() => window.runtimeBridge!.getSystemLocale())).toBe('nb-NO')
})

it('runs no script that markup brings, and loads no document but the start page', async () => {
  const refusal = page.evaluate(
    () =>
      new Promise(resolve => {
        addEventListener('securitypolicyviolation', event => resolve(event.effectiveDirective))
        // The promise settles either way: with the violated directive if the policy stops the
        // handler, with `ran` if the handler runs. The property also stays on the window as a mark
        // of this document.
        Object.assign(window, { ran: () => resolve('ran') })
        document.body.appendChild(document.createElement('div')).innerHTML = '<img src="x" onerror="ran()">'
      }),
  )
  expect(await refusal).toBe('script-src-attr')
  const { port } = await readLock()
  // Chromium resolves names under `localhost` to the machine itself, so these addresses lead to
  // the host's real port. A fetch of them from the page has to fail all the same.
  for (const address of [`http://app.localhost:${port}/`, `http://x.app.localhost:${port}/`]) {
    await expect(page.evaluate(url => fetch(url).then(({ status }) => status), address)).rejects.toThrow(
      'Failed to fetch',
    )
  }
  await page.evaluate(() => void (location.href = 'about:blank'))
  // The wait begins before the navigation, otherwise the failed request could be over before
  // anyone listens.
  const refused = page.waitForEvent('requestfailed', request => request.url().endsWith('manual.html'))
  await page.evaluate(() => void (location.href = 'manual.html'))
  await refused
  // The mark set above is still there, so neither navigation has replaced the document.
  expect(await page.evaluate(() => 'ran' in window)).toBe(true)
})

it("keeps the browser's keys and menu from the page, but not those for text", async () => {
  // `dispatchEvent` returns false when a listener has prevented the default, which works only on a
  // cancelable event. The negation thus gives true for a key the page does not leave to the
  // browser.
  const isTakenAway = (type: string, init: { key?: string; ctrlKey?: boolean }) =>
    page.evaluate(
      ([type, init]) =>
        !document.body.dispatchEvent(new KeyboardEvent(type, { ...init, bubbles: true, cancelable: true })),
      [type, init] as const,
    )
  for (const keys of [
    { key: 'F5' },
    { key: 'R', ctrlKey: true, shiftKey: true },
    { key: 'w', ctrlKey: true },
    { key: 'Escape', shiftKey: true },
  ]) {
    expect(await isTakenAway('keydown', keys)).toBe(true)
  }
  // `r` and Escape appear above with modifiers and must stay usable without them; copying needs
  // Ctrl+C.
  for (const keys of [{ key: 'r' }, { key: 'Escape' }, { key: 'c', ctrlKey: true }])
    expect(await isTakenAway('keydown', keys)).toBe(false)
  expect(await isTakenAway('contextmenu', {})).toBe(true)
})

it('keeps everybody out who is not its own page, and lives on', async () => {
  const { port, token } = await readLock()
  const ask = (path: string, host: string) =>
    new Promise<number | undefined>(resolve => {
      // `get` sends the path as it is written, whereas a URL parser would resolve `/../` before it
      // reached the host. `resume` discards the body so that the response can end.
      get({ port, path, headers: { host } }, response => resolve(response.resume().statusCode))
    })
  expect(await ask('/', 'app.localhost')).toBe(200)
  expect(await ask('/', 'evil.example')).toBe(403)
  expect(await ask('/file?path=/etc/passwd', 'app.localhost')).toBe(403)
  expect(await ask('/../host/main.js', 'app.localhost')).toBe(404)
  expect(await ask('/%2e%2e%2fhost/main.js', 'app.localhost')).toBe(404)
  expect(await ask('/%', 'app.localhost')).toBe(404)
  expect(await ask('//', 'app.localhost')).toBe(400)

  // The defaults are those of the real page. Each refused attempt below changes one of the three
  // values, so a refusal can be put down to that value.
  const connect = (secret: string, origin = 'http://app.localhost', host = 'app.localhost') =>
    new Promise<WebSocket | string>(resolve => {
      const socket = new WebSocket(`ws://127.0.0.1:${port}/channel`, ['bridge', secret], { origin, headers: { host } })
      socket.on('open', () => resolve(socket))
      socket.on('error', error => resolve(error.message))
    })
  const refused = 'Unexpected server response: 403'
  // As long as the real token, so that its length alone is no reason for the refusal.
  expect(await connect('0'.repeat(token.length))).toBe(refused)
  expect(await connect(token, 'http://evil.example')).toBe(refused)
  expect(await connect(token, 'http://app.localhost', 'evil.example')).toBe(refused)
  expect(await page.evaluate(() => window.runtimeBridge!.getSystemLocale())).toBe('nb-NO')

  const hugeFrame = Buffer.from([0x82, 0xff, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0])
  const unknownMessage = Buffer.from('\x0d\0\0\0\0\0\0\0{"type":"x!"}')
  for (const [frame, isRaw] of [
    [Buffer.from('nonsense'), false],
    [unknownMessage, false],
    [hugeFrame, true],
  ] as const) {
    const socket = (await connect(token)) as WebSocket
    const closed = new Promise(resolve => socket.on('close', resolve))
    // `send` would wrap the bytes in a well-formed frame of its own, so a broken frame has to go
    // straight to the underlying connection.
    if (isRaw) (socket as unknown as { _socket: NodeJS.WritableStream })._socket.write(frame)
    else socket.send(frame)
    // The host must close the connection after each kind of bad input; if it did not, the test
    // would hang here.
    await closed
  }
  await page.reload()
  expect(await page.evaluate(() => window.runtimeBridge!.getSystemLocale())).toBe('nb-NO')
})

it('holds a fast sender back while the page is busy', async () => {
  let sender: Socket | undefined
  const server = createServer(socket => {
    sender = socket
    // Writes one MiB after the other as long as the socket takes them, and waits for `drain` when
    // it is full. A receiver that stops reading therefore stops the sender too.
    const send = () => void (socket.write(Buffer.alloc(1024 * 1024)) ? setImmediate(send) : socket.once('drain', send))
    socket.on('error', () => {})
    send()
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  await page.evaluate(
    port => {
      const socket = window.socketBridge!.tcpSocket.getSocket()
      // Each piece of data keeps the page busy for 20 ms, so in the three seconds below it can
      // handle about 150 of them at most.
      socket.on('data', () => {
        const end = performance.now() + 20
        while (performance.now() < end);
      })
      socket.connect(port, '127.0.0.1')
    },
    (server.address() as AddressInfo).port,
  )
  // The three seconds start once data flows, so they do not pass while the connection is still
  // being made.
  await expect.poll(() => sender?.bytesWritten ?? 0).toBeGreaterThan(0)
  await new Promise(resolve => setTimeout(resolve, 3000))
  // What waits in buffers along the way counts as written too, so the limit of 40 MiB leaves room
  // for it.
  expect(sender!.bytesWritten).toBeLessThan(40 * 1024 * 1024)
  // The reload ends the page's connection; `close` on the server merely stops it from accepting
  // new ones.
  await page.reload()
  server.close()
})

it('leaves a second start to the first, keeps what pages stored, and takes over after a crash', async () => {
  await page.evaluate(() => localStorage.setItem('kept', 'yes'))
  const second = startHost({ QUORVANE_PROFILE: profile, QUORVANE_HEADLESS: '1' })
  // `close` comes after the output streams have ended, unlike `exit`, so the message checked next
  // is complete.
  expect(await new Promise(resolve => second.process.on('close', resolve))).toBe(0)
  expect(second.getOutput()).toContain('Quorvane runs already')

  const { port } = await readLock()
  // Written settings reach the disk when the browser has time for it.
  await application.stop()
  application = await startApplication({ profile })
  page = application.page
  expect((await readLock()).port).not.toBe(port)
  expect(await page.evaluate(() => localStorage.getItem('kept'))).toBe('yes')

  const ended = new Promise(resolve => application.host.on('exit', resolve))
  // SIGKILL leaves the host no time to tidy up, so the next start meets the lock of a process that
  // is gone.
  application.host.kill('SIGKILL')
  await ended
  await application.stop()
  application = await startApplication({ profile })
  page = application.page
})

it('ends with its window', async () => {
  const ended = new Promise(resolve => application.host.on('exit', resolve))
  // The page may vanish before it can answer the call, and that is no failure here.
  await page.evaluate(() => window.windowBridge!.close()).catch(() => {})
  expect(await ended).toBe(0)
})

it('tells of a browser that died', async () => {
  await application.stop()
  application = await startApplication({ profile })
  const ended = new Promise(resolve => application.host.on('exit', resolve))
  const browser = await application.page.context().browser()!.newBrowserCDPSession()
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo')
  // The browser has several processes; the one of type `browser` is the parent whose end takes the
  // others along. The host then has to exit with 1, not with 0 as after a closed window.
  process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
  expect(await ended).toBe(1)
  await expect.poll(application.getOutput).toContain("Quorvane can't run")
})

it('serves an ordinary browser where there is no display, but only by the printed address', async () => {
  // The empty variables take the display away, and the separate profile keeps this host apart from
  // the application that still runs.
  const host = startHost({ QUORVANE_PROFILE: join(folder, 'plain'), DISPLAY: '', WAYLAND_DISPLAY: '' })
  const browser = await chromium.launch({ executablePath: browserProgram })
  try {
    await host.waitFor('and leave this program running')
    const address = /http:\S+/.exec(host.getOutput())![0]
    expect(new URL(address).hostname).toBe('127.0.0.1')
    const plainPage = await browser.newPage()
    // Reduces the printed address to its root, which has to be refused: the rest of the address is
    // what lets a browser in.
    expect((await plainPage.goto(new URL('/', address).href))?.status()).toBe(403)
    await plainPage.goto(address)
    await plainPage.reload()
    expect(await plainPage.evaluate(() => window.runtimeBridge!.hasSystemFrame)).toBe(true)
    expect(await plainPage.evaluate(() => window.os!.getOs())).toMatchObject({ platform: process.platform })

    const [present, free] = [join(folder, 'present'), join(folder, 'free')]
    await writeFile(present, '')
    // A path for a prompt, yes or no for the question whether to replace.
    const answers = [present, false, free, present, true]
    plainPage.on('dialog', dialog => {
      const answer = answers.shift()
      // For a yes or no question the text given to `accept` has no effect; it matters for a
      // prompt.
      void (answer ? dialog.accept(String(answer)) : dialog.dismiss())
    })
    const save = () => plainPage.evaluate(async () => (await window.fileDialogBridge!.showSaveDialog()).filePath)
    // The first save is given `present`, declines to replace it and is asked again, which yields
    // `free`. The second is given `present` and agrees to replace it. The array is the same object
    // that the handler empties, so `[]` means that no question was missing.
    expect([await save(), await save(), answers]).toEqual([free, present, []])

    // A second tab takes the host over, and the first one has to say so.
    await (await browser.newPage()).goto(address)
    await plainPage.getByText('Quorvane runs in another tab').waitFor()
  } finally {
    await browser.close()
    await stopProcess(host.process)
  }
})
