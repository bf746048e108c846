import { createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import type { Recorder } from './instrument/recorder'
import { listen, type Line } from './peer/lines'

/** The file server of network instruments: lists and sends what is on the recorder. Anybody may log in. */
export function startFtpServer(recorder: Recorder, port = 0, address = '127.0.0.1'): Promise<Line> {
  return listen(
    control => {
      let dataServer: Server | undefined
      let dataSocket: Promise<Socket> | undefined
      let start = 0
      const reply = (text: string) => control.write(`${text}\r\n`)
      const offer = async (tell: (port: number) => string) => {
        dataServer?.close()
        const server = createServer().listen(0, address)
        dataServer = server
        dataSocket = new Promise(resolve =>
          server.once('connection', socket => {
            socket.on('error', () => undefined)
            resolve(socket)
          }),
        )
        await new Promise(resolve => server.once('listening', resolve))
        reply(tell((server.address() as AddressInfo).port))
      }
      const send = async (bytes: string | Buffer) => {
        reply('150 Here it comes')
        const socket = await dataSocket
        dataServer?.close()
        socket?.end(bytes, () => reply('226 Done'))
      }
      const withFile = (name: string, use: (bytes: Buffer) => unknown) =>
        recorder.names.includes(name) ? use(recorder.read(name)) : reply('550 No such file')

      const answers: Record<string, (argument: string) => unknown> = {
        USER: () => reply('331 Password please'),
        PASS: () => reply('230 Welcome'),
        TYPE: () => reply('200 Binary'),
        PWD: () => reply('257 "/"'),
        PASV: () => offer(at => `227 Entering passive mode (${address.replaceAll('.', ',')},${at >> 8},${at & 255})`),
        EPSV: () => offer(at => `229 Entering extended passive mode (|||${at}|)`),
        LIST: () =>
          send(
            recorder
              .listLong()
              .map(line => `${toUnixListing(line)}\r\n`)
              .join(''),
          ),
        SIZE: name => withFile(withoutFolder(name), ({ length }) => reply(`213 ${length}`)),
        REST: position => {
          start = Number(position)
          reply('350 Go on')
        },
        RETR: name =>
          withFile(withoutFolder(name), bytes => {
            const rest = bytes.subarray(start)
            start = 0
            return send(rest)
          }),
        QUIT: () => control.end('221 Bye\r\n'),
      }

      reply('220 Ready')
      let waiting = ''
      control.on('data', (chunk: Buffer) => {
        const lines = (waiting + chunk.toString()).split('\r\n')
        waiting = lines.pop() ?? ''
        for (const line of lines) {
          const [, command, argument] = /^(\S+) ?(.*)$/.exec(line) ?? []
          const answer = command && answers[command.toUpperCase()]
          if (answer) answer(argument)
          else reply('502 Not known')
        }
      })
      control.on('close', () => {
        dataServer?.close()
        void dataSocket?.then(socket => socket.destroy())
      })
    },
    port,
    address,
  )
}

const withoutFolder = (path: string) => path.slice(path.lastIndexOf('/') + 1)

/** Recorders write the time before the year; FTP clients expect one of the two, and an owner and a group. */
const toUnixListing = (line: string) => line.replace(/^(\S+) 1 user (.*) \d+:\d+ (\d{4})/, '$1 1 user user $2 $3')
