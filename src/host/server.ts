import { createHash, timingSafeEqual } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import { serveChannel, type PageChannel } from '@/host/channel'
import { sign } from '@/host/lock'
import type { PageSource } from '@/host/pages'
import type { ServiceFactory } from '@/host/services/service'

/** By number: a browser tries "localhost" on ::1 first, where another user of this machine may listen for the token. */
export const loopback = '127.0.0.1'

/** A recorder's largest chunk is far below; whoever sends more isn't our page. */
const maximumFrameBytes = 256 * 1024 * 1024
/** A resource that can't be freed must not keep the next page from working. */
const disposalTimeoutMs = 3000

interface ServerOptions {
  pages: PageSource
  services: Record<string, ServiceFactory>
  token: string
  port: number
  /** The one origin whose pages may open the channel, known once the port is. */
  getOrigin(port: number): string
  /** In an ordinary browser the server itself puts the bridge script into the page, for who knows the token. */
  inlineScript?: string
  /** Called when a second start of the application asks for this one; gives what that one tells the user. */
  onShow(): string
}

export interface HostServer {
  port: number
  /** Ends the page's connection, frees what it holds and stops listening. */
  close(): Promise<void>
}

/** Serves the pages and the one channel, to this machine only. */
export async function startServer(options: ServerOptions): Promise<HostServer> {
  let origin = ''
  let channel: PageChannel | undefined
  /** Completes when everything of earlier pages is free. */
  let lastDisposal: Promise<unknown> = Promise.resolve()

  const replaceChannel = (next?: PageChannel) => {
    const previous = channel
    channel = next
    // A page that came and went while it waited must not hide what the one before it still holds.
    if (previous) lastDisposal = Promise.all([lastDisposal, Promise.race([previous.close(), waitForTimeout()])])
    return lastDisposal
  }

  const server = createServer((request, response) => {
    void answer(request, response, options, origin).catch(error => {
      // Without the query, which may hold the token.
      console.error(`Answering ${request.url?.replace(/\?.*/, '')} failed:`, error)
      if (!response.headersSent) response.writeHead(500)
      response.end()
    })
  })
  const channels = new WebSocketServer({
    noServer: true,
    maxPayload: maximumFrameBytes,
    perMessageDeflate: false,
    handleProtocols: () => 'bridge',
  })

  server.on('upgrade', (request, socket, head) => {
    socket.on('error', () => socket.destroy())
    const [protocol, token] = (request.headers['sec-websocket-protocol'] ?? '').split(/\s*,\s*/)
    const isOurPage = request.headers.origin === origin && request.headers.host === new URL(origin).host
    if (request.url !== '/channel' || !isOurPage || protocol !== 'bridge' || !isSameToken(token, options.token)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n')
      return
    }
    channels.handleUpgrade(request, socket, head, async connection => {
      // A reloaded page may connect before the old one's end is seen: its ports and sockets must be free first.
      connection.pause()
      const next = serveChannel(connection, options.services)
      await replaceChannel(next)
      connection.resume()
    })
  })

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(options.port, loopback, resolve)
  })
  server.on('error', error => console.error('Pages server:', error))
  const { port } = server.address() as AddressInfo
  origin = options.getOrigin(port)

  return {
    port,
    async close() {
      await replaceChannel()
      server.close()
      server.closeAllConnections()
    },
  }
}

async function answer(request: IncomingMessage, response: ServerResponse, options: ServerOptions, origin: string) {
  const reply = (status: number, text: string) => {
    response.writeHead(status, { 'content-type': 'text/plain; charset=utf-8' }).end(text)
  }
  // Another name in this header means that a foreign web page made its own name point to this machine.
  if (request.headers.host !== new URL(origin).host) return reply(403, 'Unknown host name')
  if (!URL.canParse(request.url ?? '/', origin)) return reply(400, 'Not an address')
  const url = new URL(request.url ?? '/', origin)
  const hasToken = isSameToken(request.headers['x-bridge-token'], options.token)

  if (request.method === 'POST' && url.pathname === '/show') {
    if (!isSameToken(request.headers['x-signature'], sign(options.token, 'show'))) return reply(403, 'Wrong signature')
    const text = options.onShow()
    response.setHeader('x-signature', sign(options.token, text))
    return reply(200, text)
  }
  if (request.method !== 'GET' && request.method !== 'HEAD') return reply(405, 'Only GET')

  if (url.pathname === '/file') {
    if (!hasToken) return reply(403, 'Wrong token')
    return sendFile(url.searchParams.get('path') ?? '', response)
  }
  if (url.pathname === '/blank') {
    response
      .writeHead(200, { 'content-type': 'text/html; charset=utf-8' })
      .end('<!doctype html><title>Quorvane</title>')
    return
  }

  const path = url.pathname === '/' ? '/index.html' : decodePath(url.pathname)
  const inlineScript = path === '/index.html' ? options.inlineScript : undefined
  // The token stays in the address, for a reload: a cookie would go to every server on this machine, whatever its port.
  if (inlineScript !== undefined && !isSameToken(url.searchParams.get('access'), options.token)) {
    return reply(403, 'Open the address that the application has printed.')
  }

  const page = await options.pages(path, url.search)
  if (!page) return reply(404, 'Not found')
  const body = inlineScript === undefined ? page.body : insertScript(page.body, inlineScript)
  // Without ranges a video can't start again at its end.
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '') ?? []
  const hasRange = first !== undefined && Number(first) < body.length
  const part = hasRange ? body.subarray(Number(first), last ? Number(last) + 1 : undefined) : body
  const end = Number(first) + part.length - 1
  response.writeHead(hasRange ? 206 : 200, {
    'content-type': page.contentType,
    'content-length': part.length,
    'accept-ranges': 'bytes',
    ...(hasRange ? { 'content-range': `bytes ${first}-${end}/${body.length}` } : {}),
    // The build names its assets after their content.
    'cache-control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    'x-content-type-options': 'nosniff',
    'referrer-policy': 'no-referrer',
    'content-security-policy': describePolicy(inlineScript),
  })
  response.end(request.method === 'HEAD' ? undefined : part)
}

function decodePath(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}

async function sendFile(path: string, response: ServerResponse): Promise<void> {
  try {
    const bytes = await readFile(path)
    response.writeHead(200, { 'content-type': 'application/octet-stream', 'content-length': bytes.length }).end(bytes)
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException
    response
      .writeHead(404, { 'content-type': 'application/json; charset=utf-8' })
      .end(JSON.stringify({ message, code }))
  }
}

/** Whatever runs in a page has the bridge: markup from outside (help, release notes, update texts) must run nothing. */
function describePolicy(inlineScript: string | undefined): string {
  const hash = inlineScript && createHash('sha256').update(escapeScript(inlineScript)).digest('base64')
  const scripts = hash ? `'self' 'sha256-${hash}'` : "'self'"
  return `script-src ${scripts}; object-src 'none'; frame-src 'self'; base-uri 'none'; frame-ancestors 'self'`
}

const escapeScript = (script: string) => script.replaceAll('</script', '<\\/script')

function insertScript(page: Uint8Array, script: string): Uint8Array {
  const tag = `<script>${escapeScript(script)}</script>`
  // A function, for "$&" in the script would be taken as a pattern.
  return Buffer.from(
    Buffer.from(page)
      .toString()
      .replace(/<head[^>]*>/i, head => head + tag),
  )
}

function isSameToken(given: unknown, token: string): boolean {
  if (typeof given !== 'string') return false
  const [a, b] = [Buffer.from(given), Buffer.from(token)]
  return a.length === b.length && timingSafeEqual(a, b)
}

const waitForTimeout = () => new Promise<void>(resolve => setTimeout(resolve, disposalTimeoutMs).unref())
