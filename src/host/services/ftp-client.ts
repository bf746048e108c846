import type { Socket } from 'node:net'
import { Writable } from 'node:stream'
import { finished } from 'node:stream/promises'
import { Client, type FTPResponse } from 'basic-ftp'
import { createQueue } from '@/base/timing'
import { joinFileName, openReplacement, writeAll } from '@/host/services/output-file'
import type { ServiceFactory } from '@/host/services/service'
import { hostSettings } from '@/host/settings'

const idleTimeoutMs = 30_000

interface FtpAccess {
  host: string
  user?: string
  password?: string
  isVerbose?: boolean
}

/** Plain FTP, for the file servers inside instruments. The progress of transfers goes out as the event "progress". */
export const createFtpService: ServiceFactory = context => {
  // The data connection goes to where the control connection went, whatever address the server names.
  const client = new Client(idleTimeoutMs, { allowSeparateTransferHost: false })
  let accessFailure: unknown
  const takeTurn = createQueue()

  /** The protocol knows one command at a time; a second one would break off a running transfer. */
  function enqueue<T>(texts: string[], task: () => Promise<T>): Promise<T> {
    refuseControlCharacters(texts)
    return takeTurn(() => {
      // Without a complete login the transfer mode is unknown, and text mode changes recordings.
      if (accessFailure) throw accessFailure
      return task()
    })
  }

  /** An older file of that name stays until the whole new one has come. */
  async function download(localPath: string, remotePath: string, leastSize: number): Promise<FTPResponse> {
    const { file, keep, drop } = await openReplacement(localPath)
    const sink = new Writable({ write: (bytes, _, done) => void writeAll(file, bytes).then(() => done(), done) })
    const written = finished(sink)
    let source: Socket | undefined
    sink.on('pipe', socket => (source = socket as Socket))
    let response: FTPResponse
    try {
      ;[response] = await Promise.all([client.downloadTo(sink, remotePath).then(requireComplete), written])
      // Servers confirm what they have sent, which need not be what has arrived. From one that announces a transfer
      // twice the library writes each block twice.
      const { size } = await file.stat()
      const received = source?.bytesRead ?? 0
      if (size !== received) throw new Error(`File lengths don't match. written: ${size} vs received: ${received}`)
      if (size < leastSize) throw new Error(`File lengths don't match. received: ${size} vs expected: ${leastSize}`)
    } catch (error) {
      sink.destroy()
      await drop()
      throw error
    }
    await keep()
    return response
  }

  return {
    operations: {
      async access({ host, user, password, isVerbose = false }: FtpAccess) {
        client.ftp.log = text => {
          // What a server says must not steer the terminal.
          const line = text.replace(/\p{Cc}+/gu, ' ')
          // The client hides the password itself, but not the user's name, which servers repeat.
          if (isVerbose) console.log(user ? maskAccount(line, user) : line)
        }
        const isAnonymous = user === undefined && password === undefined
        const login = isAnonymous
          ? { user: 'anonymous', password: 'guest' }
          : { user: user ?? '', password: password ?? '' }
        try {
          refuseControlCharacters([host, login.user, login.password])
          await client.access({ host, port: hostSettings.ftpPort, ...login, secure: false })
        } catch (error) {
          accessFailure = error
          client.close()
          throw error
        }
      },
      list: () => enqueue([], () => client.list()),
      downloadTo: (localPath: string, remotePath: string, leastSize = 0) =>
        enqueue([localPath, remotePath], () => download(localPath, remotePath, leastSize)),
      downloadToDirectory: (directory: string, name: string, remotePath: string, leastSize = 0) =>
        enqueue([directory, name, remotePath], () => download(joinFileName(directory, name), remotePath, leastSize)),
      uploadFrom: (localPath: string, remotePath: string) =>
        enqueue([localPath, remotePath], async () => requireComplete(await client.uploadFrom(localPath, remotePath))),
      trackProgress: () => client.trackProgress(progress => context.emit('progress', progress)),
    },
    async dispose() {
      accessFailure = new Error('The FTP client is closed')
      client.close()
      // A download that this breaks off still has its unfinished file to delete.
      await takeTurn(() => undefined)
    },
  }
}

/** Not inside longer words: a short name is in many. */
function maskAccount(line: string, user: string): string {
  return line.replaceAll(user, (_, at: number) =>
    /\w/.test(line.charAt(at - 1) + line.charAt(at + user.length)) ? user : '###',
  )
}

/** A line end inside a name would start a second command. */
function refuseControlCharacters(texts: string[]): void {
  if (texts.some(text => /[\r\n\0]/.test(text))) throw new Error('FTP names must not hold line ends or zero characters')
}

function requireComplete(response: FTPResponse): FTPResponse {
  if (response.code !== 226 && response.code !== 250) {
    throw new Error(`The transfer ended without its confirmation: ${response.message}`)
  }
  return response
}
