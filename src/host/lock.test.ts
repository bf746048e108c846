import { spawnSync } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, type AddressInfo, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { sign, takeLock } from '@/host/lock'

const deadProcess = spawnSync(process.execPath, ['--version']).pid
const invitation = 'HTTP/1.1 200 OK\r\nContent-Length: 19\r\n\r\nOpen http://a.local'
const echo = `HTTP/1.1 200 OK\r\nX-Signature: ${sign('x', 'show')}\r\nContent-Length: 4\r\n\r\nshow`

it.concurrent.each([
  ['a dead host whose port a silent stranger has', deadProcess, '', true],
  ['one whose stranger never ends its answer', deadProcess, invitation.slice(0, -1), true],
  ['one whose stranger answers like a host, though its number runs again', process.pid, invitation, true],
  ['one whose stranger sends the question back', process.pid, echo, true],
  ['no hanging host', process.pid, '', false],
])('takes over from %s', async (_, processId, answer, isTaken) => {
  const sockets: Socket[] = []
  const other = createServer(socket => {
    sockets.push(socket)
    socket.on('error', () => {}).write(answer)
  })
  await new Promise<void>(resolve => other.listen(0, '127.0.0.1', resolve))
  const entry = { processId, port: (other.address() as AddressInfo).port, hostName: 'host', token: 'x' }
  const profile = await mkdtemp(join(tmpdir(), 'lock-'))
  await writeFile(join(profile, 'host.lock'), JSON.stringify(entry))
  const taking = takeLock(profile, entry)
  if (isTaken) expect(await taking).toHaveProperty('release')
  else await expect(taking).rejects.toThrow(`End its process ${processId} first`)
  await rm(profile, { recursive: true })
  sockets.forEach(socket => socket.destroy())
  other.close()
})

it.each(['', 'null', '{}'])('takes a lock that holds "%s" for none', async text => {
  const profile = await mkdtemp(join(tmpdir(), 'lock-'))
  await writeFile(join(profile, 'host.lock'), text)
  expect(await takeLock(profile, { processId: 1, port: 1, hostName: 'host', token: 'x' })).toHaveProperty('release')
  await rm(profile, { recursive: true })
})
