/*
 * Runs the FTP service against a simulated server on the loopback address, with a fresh folder for
 * local files. The tests put content into the server's files and read there what was uploaded,
 * while its list of commands shows what really went over the connection. The server is kept
 * outside the tests so that the cleanup can close it even when a test fails halfway.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createFtpService } from '@/host/services/ftp-client'
import { runService } from '@/host/services/test-service'
import { startFtpServer, type FtpServer, type FtpServerOptions } from '../../../simulator/ftp-server'

const host = '127.0.0.1'
let folder: string
let server: FtpServer | undefined

beforeEach(async () => (folder = await mkdtemp(join(tmpdir(), 'ftp-'))))
afterEach(async () => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  await server?.close()
  await rm(folder, { recursive: true })
})

async function start(options?: FtpServerOptions) {
  server = await startFtpServer({ isBehindGateway: true, ...options })
  // Comes before the service is created, so that the port of this test's server is already in the
  // environment whenever the service reads it.
  vi.stubEnv('QUORVANE_FTP_PORT', String(server.port))
  return { server, client: runService(createFtpService) }
}

it('transfers both ways, reports progress and shows no account', async () => {
  const { server, client } = await start({ password: 'secret' })
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  // Values wrap at 256, so index 37 gives 259 and is stored as 3. Lost or shifted bytes would
  // therefore show in the comparison.
  const bytes = Buffer.from(Uint8Array.from({ length: 300_000 }, (_, index) => index * 7))
  server.files.set('/DATA/one.dat', bytes)

  await client.call('access', { host, user: 'tavrel', password: 'secret', isVerbose: true })
  await client.call('trackProgress')
  await client.call('downloadToDirectory', folder, '/DATA/one.dat', '/DATA/one.dat')
  expect((await readFile(join(folder, 'one.dat'))).equals(bytes)).toBe(true)
  expect(client.events.at(-1)![1]).toMatchObject({ name: '/DATA/one.dat', type: 'download', bytes: bytes.length })

  await writeFile(join(folder, 'up'), 'firmware')
  // The second one waits for the first.
  await Promise.all([client.call('uploadFrom', join(folder, 'up'), 'up.bin'), client.call('list')])
  expect(server.files.get('up.bin')?.toString()).toBe('firmware')

  const shown = log.mock.calls.flat().join('\n')
  // Proves that commands were logged at all; with an empty log the check for the account below
  // would pass for nothing.
  expect(shown).toContain('RETR /DATA/one.dat')
  expect(shown).not.toMatch(/secret|tavrel/)
  await client.dispose()
})

it('masks a short account, and no word that holds it', async () => {
  const { client } = await start()
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  await client.call('access', { host, user: 'u', isVerbose: true })
  // The account "u" also occurs inside "Instrument", which must stay readable while the USER
  // command is masked. The s flag lets the dot cross the line ends between the two.
  expect(log.mock.calls.flat().join('\n')).toMatch(/220-Instrument.*USER ###/s)
  await client.dispose()
})

it('logs in as anonymous when no account is given', async () => {
  const { server, client } = await start()
  await client.call('access', { host })
  expect(server.commands).toContain('USER anonymous')
  await client.dispose()
})

it('lets no name carry a second command', async () => {
  const { server, client } = await start()
  await client.call('access', { host })
  // An FTP command ends at its line end, so the first name would reach the server as two commands,
  // the second being DELE b.
  for (const name of ['a\r\nDELE b', 'a\nDELE b', 'a\0']) {
    await expect(client.call('downloadTo', join(folder, 'a'), name)).rejects.toThrow('must not hold line ends')
  }
  expect(server.commands.some(command => command.startsWith('DELE'))).toBe(false)
  await client.dispose()
})

it('fails every operation after a refused login', async () => {
  const { client } = await start({ password: 'right' })
  await expect(client.call('access', { host, user: 'a', password: 'wrong' })).rejects.toThrow('530')
  // A page that overlooks the refused login must get an error here too, with the same reply code.
  await expect(client.call('downloadTo', join(folder, 'a'), 'a')).rejects.toThrow('530')
})

// Each row gives the title, the text that the error must contain and, in the last one, the replies
// that open the transfer. The 200 row matters because that code means success in general, yet
// doesn't confirm a transfer.
it.each([
  ['refused by the server at the end', '426 Connection broken'],
  ['ended with another reply than the confirmation', '200 Whatever'],
  ['announced twice', "lengths don't match", '125 Open\r\n150 Here it comes'],
])('fails a transfer that is %s', async (_, reply, beginning?) => {
  // Without a special beginning the server breaks off after 1000 of the 5000 bytes, so part of the
  // file has already been sent when the reply comes.
  const { server, client } = await start(beginning ? { beginning } : { breakAfter: { bytes: 1000, reply } })
  server.files.set('a', Buffer.alloc(5000))
  await client.call('access', { host })
  await writeFile(join(folder, 'a'), 'older')
  await expect(client.call('downloadTo', join(folder, 'a'), 'a')).rejects.toThrow(reply)
  // A failed download must leave the earlier file whole, and the listing below shows that no
  // partial file stays beside it.
  expect(await readFile(join(folder, 'a'), 'utf8')).toBe('older')
  expect(await readdir(folder)).toEqual(['a'])
  await client.dispose()
})

it('breaks off a running transfer when the page closes the client', async () => {
  const { server, client } = await start({ breakAfter: { bytes: 1000 } })
  server.files.set('a', Buffer.alloc(5000))
  await client.call('access', { host })
  const transfer = client.call('downloadTo', join(folder, 'a'), 'a')
  // Attached before dispose, so that the rejection has a handler when it comes; otherwise Node
  // would report it as unhandled.
  const failed = expect(transfer).rejects.toThrow()
  // Waits until the server has received the request. Disposing earlier could end the client before
  // there is a transfer to break off.
  await expect.poll(() => server.commands.at(-1)).toBe('RETR a')
  await client.dispose()
  await failed
})
