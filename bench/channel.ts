/**
 * From a TCP socket into a page's stream, against the same bytes between two plain sockets of this process; and the
 * time of one call from page to host and back.
 * Run with: npx tsx bench/channel.ts
 */
import { once } from 'node:events'
import { connect, createServer, type AddressInfo } from 'node:net'
import { startApplication } from '../e2e/harness'

/**
 * A whole multiple of the block, so that the server's countdown comes out even: 512 MiB / 64 KiB =
 * 8192 blocks.
 */
const totalBytes = 512 * 1024 * 1024
const block = Buffer.alloc(64 * 1024, 7)
const callCount = 2000

void measure()

async function measure(): Promise<void> {
  const server = createServer(socket => {
    let left = totalBytes / block.length
    const send = () => {
      // A write that returns false has still taken its block, so the count goes down either way
      // and the loop goes on at the next drain. If the last write returns false, drain calls send
      // once more: left is 0, the loop is skipped and the socket ends.
      while (left-- > 0) if (!socket.write(block)) return void socket.once('drain', send)
      socket.end()
    }
    // Without a listener, an error event on this socket would end the whole process.
    socket.on('error', () => {})
    send()
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo

  const plainMs = await receivePlainly(port)
  const application = await startApplication({ isQuiet: true })
  const received = await application.page.evaluate<{ bytes: number; ms: number }>(`(async () => {
    const start = performance.now()
    const socket = socketBridge.tcpSocket.getSocket()
    const stream = new ReadableStream({
      start(controller) {
        socket.on('data', chunk => controller.enqueue(chunk))
        socket.on('end', () => controller.close())
        socket.on('error', error => controller.error(error))
      },
    })
    socket.connect(${port}, '127.0.0.1')
    let bytes = 0
    for await (const chunk of stream) bytes += chunk.length
    return { bytes, ms: performance.now() - start }
  })()`)
  const roundTripMs = await application.page.evaluate<number>(`(async () => {
    const start = performance.now()
    for (let call = 0; call < ${callCount}; call++) await runtimeBridge.getSystemLocale()
    return (performance.now() - start) / ${callCount}
  })()`)
  await application.stop()
  server.close()

  if (received.bytes !== totalBytes) throw new Error(`The page got ${received.bytes} of ${totalBytes} bytes`)
  // Both sides move the same bytes, so the times alone give the ratio: 400 ms plainly and 800 ms
  // into the page make 50 %.
  const percent = ((100 * plainMs) / received.ms).toFixed(0)
  // Bytes / 1000 / ms are MB/s: 536,870,912 bytes in 1000 ms give 537.
  const speed = (totalBytes / 1000 / received.ms).toFixed(0)
  console.log(
    `socket to page: ${speed} MB/s, ${percent} % of a plain socket; one call and its reply: ${roundTripMs.toFixed(2)} ms`,
  )
}

async function receivePlainly(port: number): Promise<number> {
  const start = performance.now()
  const socket = connect(port, '127.0.0.1')
  // Nothing reads the data here, and a socket that does not flow never comes to its end event.
  socket.resume()
  await once(socket, 'end')
  return performance.now() - start
}
