import { spawnSync } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, type AddressInfo, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { takeLock } from '@/host/lock'

it('takes over from a dead host whose port a silent stranger has, but not from a hanging one', async () => {
  const sockets: Socket[] = []
  const silent = createServer(socket => sockets.push(socket))
  await new Promise<void>(resolve => silent.listen(0, '127.0.0.1', resolve))
  const entry = { processId: process.pid, port: (silent.address() as AddressInfo).port, hostName: 'host', token: 'x' }
  const takeFrom = async (processId: number) => {
    const profile = await mkdtemp(join(tmpdir(), 'lock-'))
    await writeFile(join(profile, 'host.lock'), JSON.stringify({ ...entry, processId }))
    return takeLock(profile, entry).finally(() => rm(profile, { recursive: true }))
  }
  const fromDead = takeFrom(spawnSync(process.execPath, ['--version']).pid)
  await expect(takeFrom(process.pid)).rejects.toThrow(`End its process ${process.pid} first`)
  expect(await fromDead).toHaveProperty('release')
  sockets.forEach(socket => socket.destroy())
  silent.close()
})
