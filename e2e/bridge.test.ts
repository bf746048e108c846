/*
 * Runs the real application and drives the bridge objects of its page against servers, sockets and
 * a serial pair in this process. One application, page and folder serve all tests, and so do the
 * FTP server and the serial pair. The large transfers send numbered bytes and check them on
 * arrival, in the page with the installed helpers and here against the same buffer. Other tests
 * look at what happens at the edges: early data, refusals, reloads and lost devices. The order
 * matters at the end, as the last test pulls the serial adapter that earlier ones use.
 */
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { createReadStream, createWriteStream } from 'node:fs'
import { readFile, readlink, readdir, stat, writeFile } from 'node:fs/promises'
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startFtpServer, type FtpServer } from '../simulator/ftp-server'
import { startApplication, type Application } from './harness'
import { createSerialPair, type SerialPair } from './helpers/serial-pair'

/**
 * A multiple of every step used below, so that the loops end exactly on it: 6400 datagrams of 8192
 * bytes, 200 chunks of 256 KiB or 50 of 1 MiB.
 */
const size = 50 * 1024 * 1024
/** Each four bytes hold their own number, so that nothing can be missing, doubled or out of place unnoticed. */
const bytes = Buffer.from(Uint32Array.from({ length: size / 4 }, (_, index) => index).buffer)

let application: Application
let page: Page
let folder: string
let ftp: FtpServer
let pair: SerialPair

// The FTP server and the serial pair come first, because the application is started with their
// ports.
beforeAll(async () => {
  ftp = await startFtpServer()
  pair = await createSerialPair()
  application = await startApplication({ ftpPort: ftp.port, serialPorts: [pair.port], isQuiet: true })
  folder = application.folder
  page = application.page
  // An init script runs when a page loads, and this page has loaded already; without the reload it
  // would have no helpers.
  await page.context().addInitScript(installHelpers)
  await page.reload()
})

afterAll(async () => {
  // If the setup failed halfway, some of these were never assigned, and the others still have to
  // be closed.
  await application?.stop()
  await ftp?.close()
  await pair?.pull()
})

interface Helpers {
  /** Takes chunks of the numbered bytes and fails at the first that is wrong. */
  createCheck(): { take(chunk: Uint8Array): void; getPosition(): number }
  createBytes(start: number, size: number): Uint8Array
  choosePort(path: string): Promise<NonNullable<Awaited<ReturnType<NonNullable<Navigator['serial']>['requestPort']>>>>
}

declare global {
  interface Window {
    helpers: Helpers
  }
}

/**
 * Playwright sends this function to the page as text, so it can use nothing from this file's
 * scope.
 */
function installHelpers(): void {
  window.helpers = {
    createCheck() {
      let position = 0
      return {
        getPosition: () => position,
        take(chunk) {
          for (const byte of chunk) {
            // Works out the byte from its position alone, low byte first. Position 1029 lies in
            // number 1029 >> 2 = 257, and its byte 1029 & 3 = 1 is 257 >> 8 = 1.
            const expected = ((position >> 2) >> (8 * (position & 3))) & 0xff
            if (byte !== expected) throw new Error(`Byte ${position} is ${byte} and not ${expected}`)
            position++
          }
        },
      }
    },
    // Start and length have to be multiples of four. A start of 262,144 begins with the number
    // 65,536, so chunks made one by one join into the same sequence as the buffer of the test.
    createBytes: (start, length) =>
      new Uint8Array(Uint32Array.from({ length: length / 4 }, (_, index) => start / 4 + index).buffer),
    async choosePort(path) {
      // The listener has to be there before the port is requested, or the list could come and go
      // unheard.
      const list = new Promise<{ portId: string; portName: string }[]>(resolve => {
        window.eventsBridge!.on('uart-list', (_, ports) => resolve(ports as never))
      })
      const request = navigator.serial!.requestPort()
      const entry = (await list).find(({ portName }) => portName === path)
      // This answers the request as a user's choice would, and the promise of requestPort settles
      // after it.
      window.eventsBridge!.send('uart-selected', entry!.portId)
      return request
    },
  }
}

async function listen(server: Server): Promise<number> {
  // Port 0 lets the system pick a free one, which is known once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return (server.address() as AddressInfo).port
}

it('carries 50 MB over TCP both ways', async () => {
  // The server sends back what it gets, so one check in the page covers both directions.
  const server = createServer(socket => socket.pipe(socket))
  const port = await listen(server)
  const ending = await page.evaluate(
    async ({ port, size }) => {
      const socket = window.socketBridge!.tcpSocket.getSocket()
      socket.setKeepAlive(true)
      await new Promise<void>(resolve => socket.connect(port, '127.0.0.1', resolve))
      const check = window.helpers.createCheck()
      const received = new Promise<void>((resolve, reject) => {
        socket.on('error', reject)
        socket.on('data', (chunk: Uint8Array) => {
          // An error thrown inside the listener would not reach the promise, and the test would
          // wait for its timeout instead of naming the wrong byte.
          try {
            check.take(chunk)
          } catch (error) {
            reject(error)
          }
          if (check.getPosition() === size) resolve()
        })
      })
      const step = 256 * 1024
      for (let start = 0; start < size; start += step) {
        const chunk = window.helpers.createBytes(start, step)
        // Each chunk waits for the callback of the one before, so the page never has more than 256
        // KiB of unconfirmed writes.
        await new Promise<void>((resolve, reject) => socket.write(chunk, error => (error ? reject(error) : resolve())))
      }
      await received
      // The listener is added before destroy, so that the close event cannot be missed.
      const closed = new Promise(resolve => socket.on('close', () => resolve('closed')))
      socket.destroy()
      return closed
    },
    { port, size },
  )
  expect(ending).toBe('closed')
  server.close()
})

it('gives the page what came before it listened, and tells of a refused connection', async () => {
  // It greets and ends at once, so both the text and the end can reach the page before anyone
  // there listens for data.
  const server = createServer(socket => socket.end('login: '))
  const port = await listen(server)
  const connect = (port: number) =>
    page.evaluate(async port => {
      const socket = window.socketBridge!.tcpSocket.getSocket()
      const failed = new Promise<string>(resolve => socket.on('error', (error: Error) => resolve(error.message)))
      const connected = new Promise<void>(resolve => socket.connect(port, '127.0.0.1', resolve))
      // connected resolves with undefined, so a text here can come from the error event alone.
      const failure = await Promise.race([connected, failed])
      if (failure) return failure
      // Time for the greeting to arrive while there is still no data listener. What came in these
      // 100 ms must be handed over when one is added.
      await new Promise(resolve => setTimeout(resolve, 100))
      let seen = ''
      socket.on('data', (chunk: Uint8Array) => (seen += new TextDecoder().decode(chunk)))
      return new Promise<string>(resolve => socket.on('close', () => resolve(seen)))
    }, port)
  expect(await connect(port)).toBe('login: ')
  // The port has to be free before the second attempt, or that would not be refused.
  await new Promise(resolve => server.close(resolve))
  expect(await connect(port)).toContain('ECONNREFUSED')
})

it('carries 50 MB over UDP both ways', async () => {
  const datagram = 8192
  const instrument = createSocket('udp4')
  instrument.bind(0, '127.0.0.1')
  await once(instrument, 'listening')
  let sent = 0
  let returned = 0
  let mistakes = 0
  const finished = new Promise<void>(resolve => {
    instrument.on('message', (message, { port }) => {
      // The page's first message is a single byte. It tells the instrument which port to send to
      // and is not counted as data.
      if (message.length === datagram) {
        // The comparison relies on order as well as content. A mistake is counted and judged at
        // the end, because an error thrown in this listener would not fail the promise.
        if (!message.equals(bytes.subarray(returned, returned + datagram))) mistakes++
        returned += datagram
      }
      // Few enough on the way for the system's smallest buffers.
      while (sent < size && sent - returned < 5 * datagram) {
        // The start is read before sent grows, so the first call sends bytes 0 to 8191 and the
        // next begins at 8192.
        instrument.send(bytes.subarray(sent, (sent += datagram)), port, '127.0.0.1')
      }
      if (returned === size) resolve()
    })
  })
  await page.evaluate(async port => {
    const socket = window.socketBridge!.udpSocket.getSocket()
    await new Promise<void>(resolve => socket.connect(port, '127.0.0.1', resolve))
    // The page returns every datagram, and each return makes room for another to be sent. The
    // listener is set before the first byte goes out, as answers follow at once.
    socket.on('message', (message: Uint8Array) => socket.send(message))
    socket.send(new Uint8Array(1))
  }, instrument.address().port)
  await finished
  expect(mistakes).toBe(0)
  instrument.close()
})

it('carries 50 MB over FTP both ways', async () => {
  ftp.files.set('/DATA/a.dat', bytes)
  const progress = await page.evaluate(async folder => {
    const client = await window.ftpBridge!.getClient('127.0.0.1', 'tavrel', 'secret', true)
    let last = 0
    client.trackProgress(({ bytes }) => (last = bytes))
    await client.downloadToDirectory(folder, '/DATA/a.dat', '/DATA/a.dat')
    // Kept before the upload starts, so that the figure belongs to the download even if the upload
    // reports progress too.
    const progress = last
    await client.uploadFrom(`${folder}/a.dat`, 'b.dat')
    client.close()
    return progress
  }, folder)
  expect(progress).toBe(size)
  expect((await readFile(join(folder, 'a.dat'))).equals(bytes)).toBe(true)
  expect(ftp.files.get('b.dat')!.equals(bytes)).toBe(true)
  // The password given to getClient must not turn up in what the application prints.
  expect(application.getOutput()).not.toContain('secret')
})

it('carries 50 MB over a serial port both ways', async () => {
  const output = createWriteStream(pair.instrument)
  // Not awaited: the write can finish only as the page reads, and the page has not opened its port
  // yet.
  output.write(bytes)
  // A handle keeps the port object alive in the page, so that it can be closed in a later call.
  const exchanged = page.evaluateHandle(
    async ({ path, size }) => {
      const port = await window.helpers.choosePort(path)
      await port.open({ baudRate: 1250000, bufferSize: 8388608 })
      const check = window.helpers.createCheck()
      const reader = port.readable!.getReader()
      while (check.getPosition() < size) check.take((await reader.read()).value!)

      // One after the other: the joined pseudo-terminals block for good when both directions are full.
      const writer = port.writable!.getWriter()
      const step = 1024 * 1024
      for (let start = 0; start < size; start += step) await writer.write(window.helpers.createBytes(start, step))
      await reader.cancel()
      reader.releaseLock()
      await writer.close()
      writer.releaseLock()
      return port
    },
    { path: pair.port, size },
  )
  const receiveAll = async () => {
    let position = 0
    for await (const chunk of createReadStream(pair.instrument) as AsyncIterable<Buffer>) {
      // The stream cuts chunks as it likes, so each is compared with the stretch of equal length
      // at the current position.
      if (!chunk.equals(bytes.subarray(position, position + chunk.length)))
        throw new Error(`Wrong bytes after ${position}`)
      position += chunk.length
      if (position === size) return
    }
  }
  // Together, so that a failure of the page ends the test at once.
  const [opened] = await Promise.all([exchanged, receiveAll()])
  // Not before all has arrived: a pseudo-terminal calls bytes sent that still wait in it, and drops them at its closing.
  const closed = await opened.evaluate(async port => {
    // Opening an open port has to fail and leave the first opening usable. After close both
    // streams are null.
    const second = await port.open({ baudRate: 9600 }).catch(error => error.message)
    await port.close()
    return [second, port.readable, port.writable]
  })
  expect(closed).toEqual(['The port is already open', null, null])
  output.destroy()
})

it('frees everything that a page had open when it is reloaded', async () => {
  const connections: Socket[] = []
  const server = createServer(socket => {
    connections.push(socket)
    // Keeps data flowing, so that the reload hits a connection in use and not an idle one.
    const timer = setInterval(() => socket.write(bytes.subarray(0, 4096)), 1)
    socket.on('error', () => {})
    socket.on('close', () => clearInterval(timer))
  })
  const port = await listen(server)
  const openAll = () =>
    page.evaluate(
      async ({ port, path, folder }) => {
        const socket = window.socketBridge!.tcpSocket.getSocket()
        await new Promise<void>(resolve => socket.connect(port, '127.0.0.1', resolve))
        // Goes on once data has really arrived in the page.
        await new Promise(resolve => socket.on('data', resolve))
        const serial = await window.helpers.choosePort(path)
        await serial.open({ baudRate: 115200 })
        // Never answered.
        void navigator.serial!.requestPort()
        const ftp = await window.ftpBridge!.getClient('127.0.0.1')
        // Not awaited, nor is the write below: the reload is meant to come while work may still be
        // under way.
        void ftp.downloadTo(`${folder}/c.dat`, '/DATA/a.dat')
        const handle = await window.fileWriterBridge!.open(`${folder}/d.dat`)
        void window.fileWriterBridge!.write(handle, new Uint8Array(1000))
        // Another application's discovery on this machine may have the port for some seconds.
        for (let attempt = 1; ; attempt++) {
          const failure = await window.udpConfiguratorBridge!.init().then(
            () => undefined,
            error => error,
          )
          if (!failure) return handle
          // 120 attempts half a second apart give up after about a minute, with the error of the
          // last one.
          if (attempt === 120) throw failure
          await new Promise(resolve => setTimeout(resolve, 500))
        }
      },
      { port, path: pair.port, folder },
    )

  expect(await openAll()).toBe(1)
  await page.reload()
  // The second round opens the same serial port and files again, which needs the first page's to
  // be free, and expects the same handle number as the first.
  expect(await openAll()).toBe(1)
  // The first connection belongs to the page before the reload. The server sees its end a little
  // later, hence the poll.
  await expect.poll(() => connections[0].destroyed).toBe(true)
  await page.reload()
  const descriptors = `/proc/${application.host.pid}/fd`
  const listOpenFiles = async () => {
    // The links under /proc name what each descriptor of the host points to. One that closes
    // between the listing and the reading gives an empty text, which the filter drops.
    const targets = await Promise.all(
      (await readdir(descriptors)).map(name => readlink(join(descriptors, name)).catch(() => '')),
    )
    return targets.filter(target => target.startsWith(folder) || target.startsWith('/dev/pts'))
  }
  await expect.poll(listOpenFiles).toEqual([])
  server.close()
  connections.forEach(socket => socket.destroy())
})

it('writes more than one message may hold', async () => {
  const path = join(folder, 'large')
  await page.evaluate(async path => {
    const bridge = window.fileWriterBridge!
    const handle = await bridge.openReplacement(path)
    // A single write of 257 MiB; the size of the file then shows whether all of it arrived.
    await bridge.write(handle, new Uint8Array(257 * 1024 * 1024))
    await bridge.close(handle)
  }, path)
  expect((await stat(path)).size).toBe(257 * 1024 * 1024)
})

it('answers on the other bridge objects', async () => {
  // All 256 byte values, so that a detour through text would show as changed bytes.
  await writeFile(join(folder, 'all'), Buffer.from(Array.from({ length: 256 }, (_, index) => index)))
  const result = await page.evaluate(async folder => {
    // Gives the result of the call, or the code of the error it throws, since the code is what the
    // test compares.
    const failureOf = (run: () => unknown) => {
      try {
        return run()
      } catch (error) {
        return (error as Error & { code: string }).code
      }
    }
    const agent = window.tlsBridge!.Agent('any') as { request(url: string): Promise<unknown>; destroy(): void }
    const insecure = await agent.request('http://127.0.0.1/').catch((error: Error) => error.message)
    agent.destroy()
    window.fileExplorerBridge!.openFileExplorer(`${folder}/all`)
    return {
      file: [...window.fileSystemBridge!.readFileSync(`${folder}/all`)],
      missing: failureOf(() => window.fileSystemBridge!.readFileSync(`${folder}/none`)),
      links: [
        await window.urlBridge!.openURL('https://example.com/a?b=$(id)'),
        await window.urlBridge!.openURL('file:///etc/passwd'),
        await window.urlBridge!.openURL('--help'),
      ],
      os: await window.os!.getOs(),
      insecure,
    }
  }, folder)
  // The web address is opened, while the file address and the text that looks like an option are
  // turned down. Further fields in os do not matter to this comparison.
  expect(result).toMatchObject({
    file: Array.from({ length: 256 }, (_, index) => index),
    missing: 'ENOENT',
    links: [true, false, false],
    os: { platform: process.platform },
    insecure: expect.stringContaining('not supported'),
  })
  // The address has to arrive letter for letter, with $(id) still as text and not replaced by a
  // shell.
  await expect.poll(application.getOpenedLinks).toContain('https://example.com/a?b=$(id)')
})

it('lets no writer of a closed port write into its next opening', async () => {
  const outcome = await page.evaluate(async path => {
    const port = await window.helpers.choosePort(path)
    await port.open({ baudRate: 115200 })
    // This writer belongs to the first opening and is kept across the closing. Its write must be
    // refused, although the same port is open again by then.
    const writer = port.writable!.getWriter()
    await port.close()
    await port.open({ baudRate: 115200 })
    const outcome = await writer.write(new Uint8Array(1)).then(
      () => 'written',
      () => 'refused',
    )
    await port.close()
    return outcome
  }, pair.port)
  expect(outcome).toBe('refused')
})

it('tells the page when the adapter is pulled', async () => {
  await page.evaluate(async path => {
    const port = await window.helpers.choosePort(path)
    await port.open({ baudRate: 115200 })
    const reading = port.readable!.getReader().read()
    const removed = new Promise(resolve => navigator.serial!.addEventListener('disconnect', resolve))
    // The promise is stored on the window and not returned: evaluate would wait for it, and it
    // settles only after the pull that comes next.
    Object.assign(window, {
      ending: Promise.all([reading.catch(error => error.message), removed]).then(([text]) => [text, port.readable]),
    })
  }, pair.port)
  await pair.pull()
  // This evaluate does wait, until the pending read has failed and the disconnect event has come.
  const ending = await page.evaluate(() => (window as unknown as { ending: Promise<unknown[]> }).ending)
  expect(ending).toEqual(['The device has been lost.', null])
})
