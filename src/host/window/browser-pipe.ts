import type { Readable, Writable } from 'node:stream'

export type BrowserRecord = Record<string, unknown>

/** The browser's remote control over two pipes, which nobody else on the machine can open. */
export interface BrowserPipe {
  /** Calls a method of the browser, or of one page when its session is given; never answered once the browser ended. */
  call<Result = BrowserRecord>(method: string, params?: BrowserRecord, sessionId?: string): Promise<Result>
  on(method: string, listener: (params: BrowserRecord, sessionId?: string) => void): void
}

interface PendingCall {
  resolve(value: never): void
  reject(error: Error): void
}

export function openBrowserPipe(input: Writable, output: Readable): BrowserPipe {
  const pendingCalls = new Map<number, PendingCall>()
  const listeners = new Map<string, ((params: BrowserRecord, sessionId?: string) => void)[]>()
  let callCount = 0
  let chunks: Buffer[] = []

  const receive = (text: string) => {
    const { id, method, params, result, error, sessionId } = JSON.parse(text)
    if (method) listeners.get(method)?.forEach(listener => listener(params, sessionId))
    const call = pendingCalls.get(id)
    if (!call) return
    pendingCalls.delete(id)
    if (error) call.reject(new Error(error.message))
    else call.resolve(result as never)
  }

  // Each message ends with a zero byte.
  output.on('data', (chunk: Buffer) => {
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0)) {
      chunks.push(chunk.subarray(0, end))
      receive(Buffer.concat(chunks).toString())
      chunks = []
      chunk = chunk.subarray(end + 1)
    }
    if (chunk.length > 0) chunks.push(chunk)
  })
  output.on('error', () => {})
  input.on('error', () => {})

  return {
    call(method, params = {}, sessionId) {
      return new Promise((resolve, reject) => {
        const id = ++callCount
        pendingCalls.set(id, { resolve, reject })
        input.write(JSON.stringify({ id, method, params, sessionId }) + '\0')
      })
    },
    on(method, listener) {
      listeners.set(method, [...(listeners.get(method) ?? []), listener])
    },
  }
}
