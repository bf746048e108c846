import { once } from 'node:events'
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { listen, type Line } from './peer/lines'

/** What a file server serves; a `Map` will do. */
export interface ServedFiles {
  keys(): Iterable<string>
  get(name: string): Buffer | undefined
  set(name: string, bytes: Buffer): unknown
}

/** Ways for a file server to be difficult. What is absent is as it should be. */
export interface FtpConduct {
  /** Anybody may log in without it. */
  password?: string
  /** Closes the data connection after so many bytes, and says what is given here; without a text it says nothing. */
  breakAfter?: { bytes: number; reply?: string }
  bytesPerSecond?: number
  /** Names an address for its data port that leads nowhere, and knows no other way to name the port. */
  isBehindGateway?: boolean
  /** What it says as a transfer begins. */
  beginning?: string
}

export interface FtpServerOptions extends FtpConduct {
  /** None at first when left out. */
  files?: ServedFiles
  /** Takes the received commands, for a log that outlasts the server. */
  commands?: string[]
  /** Asked at every command; what it gives holds over the conduct above. */
  conduct?(): FtpConduct
  /** Any free one when left out. */
  port?: number
  address?: string
}

export interface FtpServer extends Line {
  readonly files: ServedFiles
  /** Every command line that was received. */
  readonly commands: readonly string[]
}

const piecesPerSecond = 20

/** The plain FTP server of network instruments. */
export async function startFtpServer(options: FtpServerOptions = {}): Promise<FtpServer> {
  const { files = new Map<string, Buffer>(), commands = [], port = 0, address = '127.0.0.1' } = options
  const getConduct = (): FtpConduct => ({ ...options, ...options.conduct?.() })
  const line = await listen(control => serve(control, { files, commands, address, getConduct }), port, address)
  return { ...line, files, commands }
}

interface Site {
  files: ServedFiles
  commands: string[]
  address: string
  getConduct(): FtpConduct
}

function serve(control: Socket, { files, commands, address, getConduct }: Site): void {
  let dataServer: Server | undefined
  let dataSocket: Promise<Socket> | undefined
  let start = 0
  const reply = (text: string) => control.write(`${text}\r\n`)

  async function offerDataPort(tell: (port: number) => string) {
    dataServer?.close()
    const server = createServer().listen(0, address)
    dataServer = server
    dataSocket = new Promise(resolve => server.once('connection', socket => resolve(socket.on('error', () => {}))))
    await once(server, 'listening')
    reply(tell((server.address() as AddressInfo).port))
  }

  /** `move` gives the closing reply. */
  async function transfer(move: (socket: Socket) => Promise<string | undefined>) {
    if (!dataSocket) return reply('425 No data port')
    const socket = await dataSocket
    dataServer?.close()
    reply(getConduct().beginning ?? '150 Here it comes')
    const text = await move(socket).catch(() => '426 Connection broken')
    if (text) reply(text)
  }

  function withFile(path: string, use: (bytes: Buffer) => unknown) {
    const bytes = files.get(path) ?? files.get(path.slice(path.lastIndexOf('/') + 1))
    return bytes ? use(bytes) : reply('550 No such file')
  }

  const answers: Record<string, (argument: string, conduct: FtpConduct) => unknown> = {
    USER: () => reply('331 Password please'),
    PASS: (given, { password = given }) => reply(given === password ? '230 Welcome' : '530 Login incorrect'),
    TYPE: () => reply('200 Binary'),
    PWD: () => reply('257 "/"'),
    PASV(_, { isBehindGateway }) {
      const named = (isBehindGateway ? '10.255.255.1' : address).replaceAll('.', ',')
      return offerDataPort(port => `227 Entering passive mode (${named},${port >> 8},${port & 255})`)
    },
    EPSV: (_, { isBehindGateway }) =>
      isBehindGateway
        ? reply('502 Not known')
        : offerDataPort(port => `229 Entering extended passive mode (|||${port}|)`),
    LIST: () =>
      transfer(async socket => {
        const describe = (name: string) => `-rw-r--r-- 1 user user ${files.get(name)?.length} Jan 1 00:00 ${name}\r\n`
        await send(socket, Buffer.from([...files.keys()].map(describe).join('')))
        return '226 Done'
      }),
    SIZE: path => withFile(path, ({ length }) => reply(`213 ${length}`)),
    REST(position) {
      start = Number(position)
      reply('350 Go on')
    },
    RETR: (path, { breakAfter, bytesPerSecond }) =>
      withFile(path, bytes => {
        const rest = bytes.subarray(start)
        start = 0
        return transfer(async socket => {
          await send(socket, rest.subarray(0, breakAfter?.bytes), bytesPerSecond)
          return breakAfter ? breakAfter.reply : '226 Done'
        })
      }),
    STOR: path =>
      transfer(async socket => {
        files.set(path, Buffer.concat(await socket.toArray()))
        return '250 Stored'
      }),
    QUIT: () => control.end('221 Bye\r\n'),
  }

  reply('220-Instrument\r\n220-Files\r\n220 Ready')
  let waiting = ''
  control.on('data', (chunk: Buffer) => {
    const lines = (waiting + chunk.toString()).split('\r\n')
    waiting = lines.pop() ?? ''
    for (const line of lines) {
      commands.push(line)
      const [, keyword = '', argument = ''] = /^(\S+) ?(.*)$/.exec(line) ?? []
      const answer = answers[keyword.toUpperCase()]
      if (answer) answer(argument, getConduct())
      else reply('502 Not known')
    }
  })
  control.on('close', () => {
    dataServer?.close()
    void dataSocket?.then(socket => socket.destroy())
  })
}

/** Ends the data connection behind the bytes. */
async function send(socket: Socket, bytes: Buffer, bytesPerSecond = Infinity): Promise<void> {
  const step = Math.ceil(bytesPerSecond / piecesPerSecond)
  let sent = 0
  for (; bytes.length - sent > step; sent += step) {
    if (socket.destroyed) throw new Error('The data connection is closed')
    socket.write(bytes.subarray(sent, sent + step))
    await sleep(1000 / piecesPerSecond)
  }
  await new Promise<void>(resolve => socket.end(bytes.subarray(sent), resolve))
}
