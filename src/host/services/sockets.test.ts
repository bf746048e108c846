/*
 * Runs the TCP and UDP services against real sockets on the loopback address, which play the
 * instrument. Operations go in through `client.call`, what the service emits collects in
 * `client.events`, and `client.flow` pauses and resumes it as the channel would. Listeners on the
 * instrument's side are set before the step that triggers them, since an event that has passed
 * can't be awaited.
 */
import { execFileSync } from 'node:child_process'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import { expect, it } from 'vitest'
import { runService } from '@/host/services/test-service'
import { createTcpService } from '@/host/services/tcp-socket'
import { createUdpService } from '@/host/services/udp-socket'

/**
 * Port 0 lets the system pick a free one, which is known only once the server listens.
 */
async function listen(server: Server): Promise<number> {
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return (server.address() as AddressInfo).port
}

/**
 * Each four bytes hold their own index, so a lost, doubled or swapped block shows. The size must
 * be a multiple of four: 8 gives the numbers 0 and 1.
 */
const numbered = (size: number) => Buffer.from(Uint32Array.from({ length: size / 4 }, (_, index) => index).buffer)

it('carries TCP bytes both ways, holds the sender back on demand and frees the socket', async () => {
  const sent = numbered(8 * 1024 * 1024)
  let received = 0
  const server = createServer(socket => {
    socket.write('login: ')
    socket.on('data', chunk => (received += chunk.length))
  })
  const accepted = once(server, 'connection')
  const port = await listen(server)
  const client = runService(createTcpService)

  await client.call('connect', port, '127.0.0.1')
  expect((await client.waitForBytes('data', 7)).toString()).toBe('login: ')
  await client.call('write', new Uint8Array(100_000))
  const [instrument]: Socket[] = await accepted
  await expect.poll(() => received).toBe(100_000)

  // Drops the greeting, so that the counts below concern only the large block.
  client.events.length = 0
  client.flow.pause()
  instrument.write(sent)
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(client.events).toHaveLength(0)
  // Silence towards the page is not enough, as the service could be hoarding the bytes. Some of
  // the 8 MiB still waiting at the sender shows that reading itself has stopped.
  expect(instrument.writableLength).toBeGreaterThan(0)
  client.flow.resume()
  expect((await client.waitForBytes('data', sent.length)).equals(sent)).toBe(true)

  const closed = new Promise(resolve => instrument.once('close', resolve))
  await client.dispose()
  await closed
  await expect(client.call('write', new Uint8Array(1))).rejects.toThrow()
  server.close()
})

it('reports a refused TCP connection as an event', async () => {
  const server = createServer()
  const port = await listen(server)
  // The port was free a moment ago and nobody listens there now, so the connection is refused.
  await new Promise(resolve => server.close(resolve))
  const client = runService(createTcpService)
  // The call completes all the same; the failure comes only through the events.
  await client.call('connect', port, '127.0.0.1')
  expect(await client.waitForEvent('error')).toEqual([expect.objectContaining({ code: 'ECONNREFUSED' })])
  await client.waitForEvent('close')
})

it('keeps the order of datagrams that arrive while the page is busy', async () => {
  const instrument = createSocket('udp4')
  await new Promise<void>(resolve => instrument.bind(0, '127.0.0.1', resolve))
  const client = runService(createUdpService)
  await client.call('connect', instrument.address().port, '127.0.0.1')
  await client.waitForEvent('connect')
  const hello = new Promise<[Buffer, { port: number }]>(resolve =>
    instrument.once('message', (...args) => resolve(args)),
  )
  await client.call('send', Buffer.from('hello'))
  // The service's own port is learnt from its first datagram, and the replies go there.
  const [bytes, { port }] = await hello
  expect(bytes.toString()).toBe('hello')

  const send = (text: string) => new Promise(resolve => instrument.send(text, port, '127.0.0.1', resolve))
  await send('1')
  await client.waitForBytes('message', 1)
  client.flow.pause()
  for (const text of ['2', '3', '4']) await send(text)
  // Gives the three datagrams time to arrive during the pause. UDP can't hold its sender back, so
  // they must come out after the resume, ahead of "5".
  await new Promise(resolve => setTimeout(resolve, 50))
  client.flow.resume()
  await send('5')
  expect((await client.waitForBytes('message', 5)).toString()).toBe('12345')
  // The connect event stands first, so index 1 is the message "1", and its third item describes
  // the sender.
  expect(client.events[1][2]).toMatchObject({ address: '127.0.0.1' })
  await client.dispose()
  await client.dispose()
  instrument.close()
})

it.runIf(process.platform === 'linux')('asks after a silent partner within seconds', async () => {
  const server = createServer()
  const port = await listen(server)
  const client = runService(createTcpService)
  // Set before there is a connection, so the service has to carry it over to the one that follows.
  await client.call('setKeepAlive', true)
  await client.call('connect', port, '127.0.0.1')
  await client.waitForEvent('connect')
  const sockets = execFileSync('ss', ['-otn', 'dport', '=', String(port)], { encoding: 'utf8' })
  // Only one digit may stand before the point or unit: "8.2sec" passes, "15sec" and "119min"
  // don't.
  expect(sockets).toMatch(/keepalive,\d(\.\d+)?(ms|sec)/)
  await client.dispose()
  server.close()
})
