/*
 * Serves HTTP and a WebSocket on one port. An image posted to /upload is unpacked from its form
 * and acknowledged at once; progress and outcome then go to whoever is connected to /ws. An image
 * in which a version can be read is handed to the `install` callback at the end.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { WebSocketServer } from 'ws'
import type { Line } from '../peer/lines'
import { readVersion } from './images'

const stepCount = 3
const betweenReportsMs = 150

/** The update agent of a Pellix2: takes an image by HTTP and tells of its installation over a WebSocket. */
export async function startUpdateServer(install: (image: Buffer) => void, port: number, host: string): Promise<Line> {
  const server = createServer()
  // The WebSocket server repeats the HTTP server's errors, and one without a listener would be
  // thrown. A failed listen still reaches the caller, through the `once` below.
  const sockets = new WebSocketServer({ server, path: '/ws' }).on('error', () => undefined)
  const send = (data: string | Buffer) => sockets.clients.forEach(socket => socket.send(data))
  const say = (text: string) => send(JSON.stringify({ type: 'message', text }))

  async function takeUpload(request: IncomingMessage, response: ServerResponse) {
    if (request.method !== 'POST' || request.url !== '/upload') return void response.writeHead(404).end()
    const image = await readOnlyFile(request)
    if (!image) return void response.writeHead(400).end()
    response.end()
    await reportSteps()
    const isGood = readVersion(image) !== undefined
    say(isGood ? '[run] : SWUPDATE successful !' : 'Installation failed !')
    // Success is told first, since the callback may lead to a reboot that cuts the connections.
    if (isGood) install(image)
  }

  async function reportSteps() {
    // Real agents send these too.
    send('no JSON at all')
    send(Buffer.of(1, 2, 3))
    say('Software Update started !')
    for (let step = 1; step <= stepCount; step++) {
      for (const percent of ['0', '50', '100']) {
        await sleep(betweenReportsMs)
        send(JSON.stringify({ type: 'step', step: String(step), number: String(stepCount), percent }))
      }
    }
  }

  // A body that cannot be parsed as a form rejects, and the client then sees its connection break
  // instead of a status.
  server.on('request', (request, response) => void takeUpload(request, response).catch(() => response.destroy()))
  server.listen(port, host)
  await once(server, 'listening')
  return {
    port: (server.address() as AddressInfo).port,
    async close() {
      // closeAllConnections leaves upgraded sockets alone, so these are ended here; otherwise the
      // wait for 'close' could hang.
      for (const socket of sockets.clients) socket.terminate()
      server.close().closeAllConnections()
      await once(server, 'close')
    },
  }
}

/** The bytes of a form that has one part, a file named "file". */
async function readOnlyFile(request: IncomingMessage): Promise<Buffer | undefined> {
  // The content type carries the boundary between the form's parts, without which the body cannot
  // be split.
  const headers = { 'content-type': request.headers['content-type'] ?? '' }
  const parts = [...(await new Response(new Uint8Array(await buffer(request)), { headers }).formData())]
  const [name, file] = parts[0] ?? []
  if (parts.length !== 1 || name !== 'file' || typeof file === 'string') return undefined
  return Buffer.from(await file.arrayBuffer())
}
