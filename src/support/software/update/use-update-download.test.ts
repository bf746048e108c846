import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import { chooseFileToSave, type SaveTarget } from '@/engine/files/save-file'
import { reportFailure } from '@/instruments/logging/report-failure'
import { useUpdateDownload } from './use-update-download'

vi.mock('@/engine/files/save-file')
vi.mock('@/instruments/logging/report-failure')

const server = createServer(({ url = '' }, response) => {
  response.writeHead(url.includes('missing') ? 404 : 200, { 'Content-Length': 8 })
  if (url.includes('cut')) response.write('firm', () => response.destroy())
  else if (url.includes('silent')) response.write('firm')
  else response.end('firmware')
})
beforeAll(() => new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve)))
afterAll(() => void server.close().closeAllConnections())
afterEach(() => {
  vi.useRealTimers()
  vi.resetAllMocks()
})

const addressOf = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`

function prepare() {
  const written: string[] = []
  const writer = {
    write: async (bytes: Uint8Array) => void written.push(Buffer.from(bytes).toString()),
    close: vi.fn(),
  }
  vi.mocked(chooseFileToSave).mockResolvedValue({ createWritable: async () => writer } as unknown as SaveTarget)
  return { written, ...useUpdateDownload(key => key) }
}

it('saves the file under the last part of its path', async () => {
  const { download, state, written } = prepare()
  await download(addressOf('/files/update_2.5.0.zip?token=a/b.c#top'))
  expect(vi.mocked(chooseFileToSave).mock.calls).toMatchObject([
    [{ suggestedName: 'update_2.5.0.zip', types: [{ extensions: ['zip'] }] }],
  ])
  expect([state.value, written]).toEqual(['completed', ['firmware']])
})

it.each(['/missing.zip', '/cut.zip'])('says that %s failed, and writes nothing', async path => {
  const { download, state, written } = prepare()
  await download(addressOf(path))
  expect([state.value, written]).toEqual(['failed', []])
  expect(reportFailure).toHaveBeenCalledWith(expect.anything(), 1313, 'downloadFailed')
})

it('shows its progress, and gives up on a server that falls silent', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { download, state, percentage, written } = prepare()
  const run = download(addressOf('/silent.zip'))
  await vi.waitUntil(() => percentage.value === 50)
  expect(state.value).toBe('downloading')
  vi.advanceTimersByTime(60_000)
  await run
  expect([state.value, written]).toEqual(['failed', []])
})

it('stays on the offer after a cancel, but not after a dialog that failed', async () => {
  const { download, state } = prepare()
  vi.mocked(chooseFileToSave).mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('No dialog'))
  await download(addressOf('/a.zip'))
  expect(state.value).toBe('offered')
  expect(reportFailure).not.toHaveBeenCalled()
  await download(addressOf('/a.zip'))
  expect(state.value).toBe('failed')
})
