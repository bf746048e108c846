// @vitest-environment happy-dom
// @vitest-environment-options { "url": "http://127.0.0.1:26114/?access=sesame#/connection" }
import { afterEach, expect, test, vi } from 'vitest'
import { createTelemetry } from './telemetry'

afterEach(() => void vi.unstubAllGlobals())

test('no report holds the access token of the page', async () => {
  const bodies: string[] = []
  const sendBeacon = (_address: string, body: Blob) => {
    void body.text().then(text => bodies.push(text))
    return true
  }
  // Has to stand before the client is made, so that the reports end up in `bodies` instead of on
  // the network.
  vi.stubGlobal('navigator', { sendBeacon })
  const telemetry = createTelemetry('InstrumentationKey=1;IngestionEndpoint=http://127.0.0.1:9/')
  const failure = new Error('No such file')
  failure.stack = `Error: No such file\n    at readFailure (${location.origin}/${location.search}:371:28)`
  telemetry.trackException(failure, { source: location.href })
  // Leaving the page makes the client send what it has queued. It is repeated by the poll, as the
  // client loads lazily and a blob is read asynchronously.
  const readSent = () => (dispatchEvent(new Event('pagehide')), bodies.join())
  await expect.poll(readSent).toContain('readFailure')
  // Proves that the address was sent at all, with its query cut out and its hash kept; otherwise
  // the next check could pass on nothing.
  expect(readSent()).toContain('26114/#/connection')
  expect(readSent()).not.toContain('sesame')
})
