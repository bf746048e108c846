import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { UpdateImageClient } from './update-image-client'

const options = { swuFile: new File(['image'], 'a.swu'), hostName: 'h', port: 8443, ssl: 'insecure' } as const
const success = '{"type":"message","text":"[run] SWUPDATE successful !"}'

function startUpdate() {
  const request = { open() {}, setRequestHeader() {}, send() {}, upload: {}, status: 0, onload() {} }
  const socket = { close: vi.fn(), onmessage(_: { data: unknown }) {}, onerror() {} }
  for (const [name, object] of Object.entries({ XMLHttpRequest: request, WebSocket: socket })) {
    vi.stubGlobal(name, function () {
      return object
    })
  }
  const reports: unknown[] = []
  return {
    socket,
    reports,
    result: new UpdateImageClient(options).update(120_000, (...report) => reports.push(report)),
    answer: (status: number) => Object.assign(request, { status }).onload(),
    say: (...messages: unknown[]) => messages.forEach(data => socket.onmessage({ data })),
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('has other paths for a secure server', () => {
  const client = new UpdateImageClient({ ...options, ssl: 'secure', path: '/api' })
  expect([client.urlUpload, client.urlStatus]).toEqual(['https://h:8443/api/upload', 'wss://h:8443/api/wss'])
})

it('reports steps and passes over what it does not understand', () => {
  const { say, reports } = startUpdate()
  say('no JSON', 'null', '3', new Blob([success]), '{"type":"step"}', '{"type":"message"}')
  say('{"type":"step","step":"2","number":"3","percent":"50"}', '{"type":"step","step":2,"number":3,"percent":100}')
  expect(reports).toEqual([
    ['50% (2 of 3)', 50],
    ['67% (2 of 3)', 67],
  ])
})

it.each([
  ['success before the upload is answered', success, 200, true],
  ['a failed installation', '{"type":"message","text":"Installation failed !"}', 200, false],
  ['an upload answered with 204', success, 204, false],
  ['a refused upload', '', 500, false],
  ['a broken socket', undefined, 200, false],
])('ends at once, with nothing left open, after %s', async (_, message, status, isInstalled) => {
  const { say, answer, result, socket } = startUpdate()
  if (message === undefined) socket.onerror()
  else say(message)
  answer(status)
  expect(await result).toBe(isInstalled)
  await vi.advanceTimersByTimeAsync(0)
  expect([socket.close.mock.calls.length, vi.getTimerCount()]).toEqual([1, 0])
})

it('counts the upload against its time', async () => {
  const { answer, result, reports } = startUpdate()
  await vi.advanceTimersByTimeAsync(100_000)
  answer(200)
  await vi.advanceTimersByTimeAsync(20_000)
  expect([await result, reports]).toEqual([false, [['Timeout error']]])
})
