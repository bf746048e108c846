import { readFile } from 'node:fs/promises'
import { connect, type Socket } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'

/**
 * The little of the X11 protocol that takes the title bar from a window: find the window of a process and set one
 * property on it. Window managers heed that property at any time, also after the window is shown. They also bring a
 * window back that lies behind others.
 */
interface X11 {
  findWindow(processId: number): Promise<number | undefined>
  removeFrame(window: number): Promise<void>
  /** Brings the windows of a process to the front; false when it has none. */
  raiseWindows(processId: number): Promise<boolean>
  close(): void
}

const requestCode = {
  changeProperty: 18,
  getProperty: 20,
  getInputFocus: 43,
  internAtom: 16,
  queryTree: 15,
  sendEvent: 25,
}
/** WM_CLASS has this number on every display. */
const classAtom = 67

export async function openX11(display = process.env.DISPLAY ?? ''): Promise<X11> {
  const [, host, number] = /^(.*):(\d+)(?:\.\d+)?$/.exec(display) ?? []
  if (number === undefined) throw new Error(`"${display}" names no X11 display`)
  const socket = await connectDisplay(host, Number(number))
  const reader = createReader(socket)
  const root = await setUp(socket, reader, await findCookie(number))

  const ask = async (opcode: number, detail: number, body: Buffer): Promise<Buffer> => {
    send(opcode, detail, body)
    for (;;) {
      const head = await reader.read(32)
      if (head[0] === 0) throw new Error(`X11 error ${head[1]}`)
      if (head[0] === 1) return Buffer.concat([head, await reader.read(4 * head.readUInt32LE(4))])
    }
  }
  const send = (opcode: number, detail: number, body: Buffer) => {
    const head = Buffer.from([opcode, detail, 0, 0])
    head.writeUInt16LE(1 + body.length / 4, 2)
    socket.write(Buffer.concat([head, body]))
  }
  const getAtom = async (name: string) => {
    const text = Buffer.from(name)
    const reply = await ask(requestCode.internAtom, 0, Buffer.concat([words16(text.length, 0), padded(text)]))
    return reply.readUInt32LE(8)
  }
  const processIdAtom = await getAtom('_NET_WM_PID')

  const findBelow = async (window: number, processId: number): Promise<number | undefined> => {
    const property = await ask(requestCode.getProperty, 0, words(window, processIdAtom, 0, 0, 1))
    const isOurs = property.length >= 36 && property.readUInt32LE(32) === processId
    // The browser has helper windows that are never shown; the class of the page's window names its address.
    const readClass = () => ask(requestCode.getProperty, 0, words(window, classAtom, 0, 0, 8))
    if (isOurs && (await readClass()).includes('app.localhost')) return window
    const tree = await ask(requestCode.queryTree, 0, words(window))
    for (let offset = 32; offset < tree.length; offset += 4) {
      // A window may vanish while we look.
      const found = await findBelow(tree.readUInt32LE(offset), processId).catch(() => undefined)
      if (found !== undefined) return found
    }
    return undefined
  }

  return {
    findWindow: processId => findBelow(root, processId),
    async removeFrame(window) {
      const atom = await getAtom('_MOTIF_WM_HINTS')
      // Flags 2: only the decorations count; decorations 0: none.
      const hints = words(2, 0, 0, 0, 0)
      send(requestCode.changeProperty, 0, Buffer.concat([words(window, atom, atom, 32, 5), hints]))
      // A reply to any later request proves that this one was carried out.
      await ask(requestCode.getInputFocus, 0, Buffer.alloc(0))
    },
    async raiseWindows(processId) {
      const read = (window: number, property: number) =>
        ask(requestCode.getProperty, 0, words(window, property, 0, 0, 1000))
      const activeWindowAtom = await getAtom('_NET_ACTIVE_WINDOW')
      const clientList = await read(root, await getAtom('_NET_CLIENT_LIST'))
      let isFound = false
      for (let offset = 32; offset < clientList.length; offset += 4) {
        const window = clientList.readUInt32LE(offset)
        // A window may vanish while we look.
        const owner = await read(window, processIdAtom).catch(() => undefined)
        if (!owner || owner.length < 36 || owner.readUInt32LE(32) !== processId) continue
        isFound = true
        // A client message (33) of 32-bit words, to those who manage the root's windows. The 2: the user wants it.
        const message = words(33 | (32 << 8), window, activeWindowAtom, 2, 0, 0, 0, 0)
        send(requestCode.sendEvent, 0, Buffer.concat([words(root, 0x180000), message]))
      }
      await ask(requestCode.getInputFocus, 0, Buffer.alloc(0))
      return isFound
    },
    close: () => socket.destroy(),
  }
}

async function connectDisplay(host: string, number: number): Promise<Socket> {
  const tryConnect = (target: { path: string } | { host: string; port: number }) =>
    new Promise<Socket>((resolve, reject) => {
      const socket = connect(target)
      socket.once('error', reject)
      socket.once('connect', () => {
        socket.on('error', () => {})
        resolve(socket)
      })
    })
  if (host && host !== 'unix') return tryConnect({ host, port: 6000 + number })
  const path = `/tmp/.X11-unix/X${number}`
  // Some servers listen only in Linux's own name space, which has no file.
  return tryConnect({ path }).catch(() => tryConnect({ path: `\0${path}` }))
}

function createReader(socket: Socket) {
  let buffer = Buffer.alloc(0)
  let waiting: { size: number; resolve(bytes: Buffer): void; reject(error: Error): void } | undefined
  const serve = () => {
    if (!waiting || buffer.length < waiting.size) return
    const { size, resolve } = waiting
    waiting = undefined
    const bytes = buffer.subarray(0, size)
    buffer = buffer.subarray(size)
    resolve(bytes)
  }
  socket.on('data', chunk => {
    buffer = Buffer.concat([buffer, chunk])
    serve()
  })
  socket.on('close', () => waiting?.reject(new Error('The X11 server has closed the connection')))
  return {
    read: (size: number) =>
      new Promise<Buffer>((resolve, reject) => {
        waiting = { size, resolve, reject }
        serve()
      }),
  }
}

/** Gives the root window of the first screen. */
async function setUp(socket: Socket, reader: ReturnType<typeof createReader>, cookie?: Buffer): Promise<number> {
  const name = Buffer.from(cookie ? 'MIT-MAGIC-COOKIE-1' : '')
  const data = cookie ?? Buffer.alloc(0)
  const littleEndian = Buffer.from('l\0')
  socket.write(Buffer.concat([littleEndian, words16(11, 0, name.length, data.length, 0), padded(name), padded(data)]))
  const head = await reader.read(8)
  const body = await reader.read(4 * head.readUInt16LE(6))
  if (head[0] !== 1) throw new Error(`X11 refused the connection: ${body.toString('latin1', 0, head[1])}`)
  const vendorSize = body.readUInt16LE(16)
  const formatCount = body[21]
  return body.readUInt32LE(32 + 4 * Math.ceil(vendorSize / 4) + 8 * formatCount)
}

/** The secret that the X11 server shares with this user's programs; entries are lists of length-prefixed fields. */
async function findCookie(display: string): Promise<Buffer | undefined> {
  const file = await readFile(process.env.XAUTHORITY ?? join(homedir(), '.Xauthority')).catch(() => Buffer.alloc(0))
  let offset = 0
  const readField = () => {
    const start = offset + 2
    offset = start + file.readUInt16BE(offset)
    return file.subarray(start, offset)
  }
  while (offset + 2 < file.length) {
    offset += 2
    const [, number, name, data] = [readField(), readField().toString(), readField().toString(), readField()]
    if ((number === display || number === '') && name === 'MIT-MAGIC-COOKIE-1') return data
  }
  return undefined
}

function words(...values: number[]): Buffer {
  return Buffer.from(Uint32Array.from(values).buffer)
}

function words16(...values: number[]): Buffer {
  return Buffer.from(Uint16Array.from(values).buffer)
}

function padded(bytes: Buffer): Buffer {
  return Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)])
}
