/*
 * Gathers chunks, however they are cut, into lines and takes them in turns as user name and
 * password; a wrong pair starts over. Each line taken is also added to `received`.
 */
import type { Socket } from 'node:net'

export interface Account {
  user: string
  password: string
}

/** Asks for user name and password, each ended by LF, until they are right. */
export function askForLogin(socket: Socket, account: Account, received: string[]): Promise<void> {
  socket.write('Username: ')
  return new Promise(resolve => {
    let waiting = ''
    let user: string | undefined
    const read = (chunk: Buffer) => {
      waiting += chunk.toString('latin1')
      for (let end = waiting.indexOf('\n'); end >= 0; end = waiting.indexOf('\n')) {
        const line = waiting.slice(0, end).replace(/\r$/, '')
        waiting = waiting.slice(end + 1)
        received.push(line)
        if (user === undefined) {
          user = line
          socket.write('Password: ')
          continue
        }
        if (user === account.user && line === account.password) {
          // Paused and without this listener, the socket keeps what comes next for its next
          // reader; bytes that came along behind the password are put back first.
          socket.off('data', read).pause()
          if (waiting) socket.unshift(Buffer.from(waiting, 'latin1'))
          socket.write('\r\n')
          return resolve()
        }
        user = undefined
        socket.write('Login incorrect\r\nUsername: ')
      }
    }
    socket.on('data', read)
  })
}
