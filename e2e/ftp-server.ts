/*
 * Serves files from memory over FTP's passive mode, on a loopback port that the system picks. Each
 * control connection has its own data listener, while files, the command log and the set of open
 * sockets are shared by all connections. A client must send PASV before LIST, RETR or STOR,
 * because `transfer` waits for the data connection that PASV prepares.
 */
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net'

export interface FtpServer {
  port: number
  files: Map<string, Buffer>
  /** Every command line that was received. */
  commands: string[]
  close(): Promise<void>
}

export interface FtpServerOptions {
  /**
   * Left out, any password is accepted.
   */
  password?: string
  /** Closes the data connection after so many bytes, and says what is given here; without a text it says nothing. */
  breakAfter?: { bytes: number; reply?: string }
}

/** A plain FTP server with a name for its data port that leads nowhere, as instruments behind a gateway give. */
export async function startFtpServer({ password, breakAfter }: FtpServerOptions = {}): Promise<FtpServer> {
  const files = new Map<string, Buffer>()
  const commands: string[] = []
  const sockets = new Set<Socket>()

  const server = createServer(control => {
    track(control)
    let dataServer: Server | undefined
    let dataSocket: Promise<Socket> | undefined
    const reply = (text: string) => control.write(`${text}\r\n`)
    // A hyphen after the code means that more lines follow; the client must take all three as one
    // greeting.
    reply('220-Instrument\r\n220-Files\r\n220 Ready')

    const transfer = async (action: (socket: Socket) => Promise<string | undefined>) => {
      const socket = await dataSocket!
      reply('150 Here it comes')
      const text = await action(socket)
      dataServer?.close()
      // Without a text the client is left waiting for the end of the transfer.
      if (text) reply(text)
    }

    const answers: Record<string, (argument: string) => unknown> = {
      USER: () => reply('331 Password please'),
      PASS: given => reply(password === undefined || given === password ? '230 Welcome' : '530 Login incorrect'),
      TYPE: () => reply('200 Binary'),
      PASV() {
        dataServer = createServer().listen(0, '127.0.0.1', () => {
          const { port } = dataServer!.address() as AddressInfo
          // The port is sent as two bytes: 40000 becomes 156,64, as 156 × 256 + 64. It is known
          // only once the server listens, hence the reply in this callback.
          reply(`227 Entering passive mode (10,255,255,1,${port >> 8},${port & 255})`)
        })
        dataSocket = new Promise(resolve => dataServer!.once('connection', socket => resolve(track(socket))))
      },
      LIST: () =>
        transfer(async socket => {
          const lines = [...files].map(([name, { length }]) => `-rw-r--r-- 1 a a ${length} Jan 1 00:00 ${name}\r\n`)
          socket.end(lines.join(''))
          return '226 Done'
        }),
      RETR(name) {
        const file = files.get(name)
        if (!file) return reply('550 No such file')
        void transfer(async socket => {
          // Without `breakAfter` the end is undefined, and `subarray` gives the whole file.
          await new Promise<void>(resolve => socket.end(file.subarray(0, breakAfter?.bytes), resolve))
          return breakAfter ? breakAfter.reply : '226 Done'
        })
      },
      STOR: name =>
        transfer(async socket => {
          const parts: Buffer[] = []
          // The client ends an upload by closing the data connection; the file is stored only
          // then.
          for await (const part of socket) parts.push(part as Buffer)
          files.set(name, Buffer.concat(parts))
          return '250 Stored'
        }),
      QUIT: () => control.end('221 Bye\r\n'),
    }

    let rest = ''
    control.on('data', chunk => {
      const lines = (rest + chunk.toString()).split('\r\n')
      // A chunk may end within a line. The unfinished end, or an empty string, is kept for the
      // next chunk.
      rest = lines.pop()!
      for (const line of lines) {
        commands.push(line)
        const [, name, argument] = /^(\S+) ?(.*)$/.exec(line) ?? []
        if (name in answers) answers[name](argument)
        else reply('502 Not known')
      }
    })
  })

  function track(socket: Socket): Socket {
    sockets.add(socket)
    // An error event that nobody listens to would end the process.
    socket.on('error', () => {})
    socket.on('close', () => sockets.delete(socket))
    return socket
  }

  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return {
    port: (server.address() as AddressInfo).port,
    files,
    commands,
    close() {
      // `close` completes only when no connection is left, so open ones are cut first.
      sockets.forEach(socket => socket.destroy())
      return new Promise(resolve => server.close(() => resolve()))
    },
  }
}
