import { once } from 'node:events'
import { open } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { WebSocketServer } from 'ws'

/** Source of a function for page and worker: writes so many bytes, three pieces under way, and gives the time in ms. */
export const writeInPieces = `async (totalBytes, write) => {
  const piece = new Uint8Array(512 * 1024).fill(55)
  const start = performance.now()
  const underWay = []
  for (let sent = 0; sent < totalBytes; sent += piece.length) {
    if (underWay.push(write(piece)) === 3) await underWay.shift()
  }
  await Promise.all(underWay)
  return performance.now() - start
}`

/** MB/s from a worker of the page over a bare WebSocket into the file: what nothing that saves can beat. Reloads the page. */
export async function measureBareWrite(page: Page, path: string, totalBytes: number): Promise<number> {
  const file = await open(path, 'w')
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  server.on('connection', socket => {
    let lastWrite = Promise.resolve()
    socket.on('message', (bytes: Buffer) => {
      lastWrite = lastWrite.then(() => file.write(bytes)).then(() => socket.send(''))
    })
  })
  await once(server, 'listening')
  const source = `
    const socket = new WebSocket('ws://127.0.0.1:${(server.address() as AddressInfo).port}')
    const waiting = []
    socket.onmessage = () => waiting.shift()()
    const write = piece => new Promise(resolve => { waiting.push(resolve); socket.send(piece) })
    socket.onopen = async () => postMessage(await (${writeInPieces})(${totalBytes}, write))`

  // The application runs no scripts but its own files.
  const debug = await page.context().newCDPSession(page)
  await debug.send('Page.enable')
  await debug.send('Page.setBypassCSP', { enabled: true })
  await page.reload()
  const ms = await page.evaluate<number>(`new Promise((resolve, reject) => {
    const worker = new Worker(URL.createObjectURL(new Blob([${JSON.stringify(source)}])))
    worker.onmessage = ({ data }) => { worker.terminate(); resolve(data) }
    worker.onerror = () => reject(new Error('The bare writer failed'))
  })`)
  await debug.detach()
  server.close()
  await file.close()
  return totalBytes / 1000 / ms
}
