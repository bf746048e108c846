/*
 * Sends HTTPS requests through one agent that belongs to the service and keeps connections open
 * for later calls. Each answer is collected in memory and handed over whole.
 */
import { Agent, request } from 'node:https'
import type { IncomingHttpHeaders } from 'node:http'
import type { ServiceFactory } from '@/host/services/service'

interface SecureRequest {
  method?: string
  headers?: Record<string, string>
  body?: Uint8Array | string
}

/**
 * Measures silence on the connection, not the length of the request: a download that keeps flowing
 * may take longer than 30 seconds.
 */
const idleTimeoutMs = 30_000

/** Web requests from the host's own network stack, which always checks the server's certificates. */
export const createTlsAgentService: ServiceFactory = () => {
  const agent = new Agent({ keepAlive: true, rejectUnauthorized: true })
  return {
    operations: {
      request: (url: string, { method = 'GET', headers, body }: SecureRequest = {}) =>
        new Promise<{ status: number; headers: IncomingHttpHeaders; body: Uint8Array }>((resolve, reject) => {
          const sent = request(url, { method, headers, agent, timeout: idleTimeoutMs }, response => {
            const parts: Buffer[] = []
            response.on('data', part => parts.push(part))
            response.on('error', reject)
            // An error status such as 404 resolves as well, so the caller must look at the status.
            response.on('end', () =>
              resolve({ status: response.statusCode ?? 0, headers: response.headers, body: Buffer.concat(parts) }),
            )
          })
          // The event by itself ends nothing; destroying the request raises the error that rejects
          // the promise.
          sent.on('timeout', () => sent.destroy(new Error(`${new URL(url).host} does not answer`)))
          sent.on('error', reject)
          sent.end(body)
        }),
    },
    dispose: () => agent.destroy(),
  }
}
