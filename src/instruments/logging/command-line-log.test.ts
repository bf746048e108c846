/*
 * Tests the transcript that the command line log keeps of a link. Most cases feed two hand-driven
 * streams and compare the lines; the last two use a real device with a test peer. They cover
 * joining chunks into lines, masking passwords, pausing and reconnecting, and the login steps. The
 * log reads asynchronously, so the tests yield after each chunk or wait for the history.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { sleep } from '@/base/timing'
import { createDevice } from '@/engine/link/device'
import { connectPeer } from '@/engine/link/test-channel'
import { useCommandLineTool } from './command-line-log'

/**
 * `in` is what the instrument sends, `out` the echo of what is written to it.
 */
type Chunk = ['in' | 'out', string | Uint8Array]

/** A log on a link whose two streams are fed by hand. */
function createLog() {
  const isConnected = ref(false)
  const streams: Partial<Record<'in' | 'out', ReadableStreamDefaultController<Uint8Array>>> = {}
  const open = (name: 'in' | 'out') => () => ({
    uuid: name,
    readStream: new ReadableStream<Uint8Array>({
      // Keeps the controller so that `feed` can push into the stream later.
      start: controller => void (streams[name] = controller),
      // A cancelled stream throws on `enqueue`. With the controller gone, the `?.` in `feed` and
      // `end` skips it.
      cancel: () => void delete streams[name],
    }),
  })
  const log = useCommandLineTool()
  log.follow({
    device: { getMainReadStream: open('in'), getEchoWriter: open('out') },
    isConnected: () => isConnected.value,
  })
  return {
    log,
    isConnected,
    async feed(...chunks: Chunk[]) {
      for (const [name, data] of chunks) {
        streams[name]?.enqueue(typeof data === 'string' ? new TextEncoder().encode(data) : data)
        // Lets the log read this chunk before the next one is pushed; otherwise the order between
        // the two streams would be undefined.
        await sleep(0)
      }
    },
    async end() {
      // The streams end before the connection state changes, which gives "Log disconnected" first
      // and "Log not connected" second.
      streams.in?.close()
      streams.out?.close()
      await sleep(0)
      isConnected.value = false
    },
    // Shortens the type to its first letter: an `INPUT` of "OK" becomes "I OK".
    getLines: () => log.history.map(({ type, value }) => `${type[0]} ${value}`),
  }
}

afterEach(() => vi.unstubAllGlobals())

// Each case has a name, the chunks in order of arrival and the expected lines. A masked value
// becomes eight asterisks whatever its length; the ninth in the `PQVL` case belongs to the
// checksum `*5A`. Where a reply has no field names, the last command tells the place: fifth after
// a plain `geteth`, first after `GETETH, PASSWORD,IP`. In the binary case the byte 10 ends no
// line, so both binary chunks make one entry.
test.each<[string, Chunk[], string[]]>([
  [
    'a line end in the next chunk',
    [
      ['in', 'OK'],
      ['in', '\r\nOK\r\n'],
    ],
    ['I OK', 'I OK'],
  ],
  [
    'a line end cut in two',
    [
      ['in', 'OK\r'],
      ['in', '\nNEXT\r\n'],
    ],
    ['I OK', 'I NEXT'],
  ],
  [
    'a line in pieces',
    [
      ['in', 'AB'],
      ['in', 'C\r\n'],
      ['in', 'DE\r\n'],
    ],
    ['I ABC', 'I DE'],
  ],
  [
    'a password in pieces',
    [
      ['in', '$PQVL,GETETH,IP="1.2.3.4",PASSWORD="se'],
      ['in', 'cr'],
      ['in', 'et"*5A\r\n'],
    ],
    ['I $PQVL,GETETH,IP="1.2.3.4",PASSWORD=*********5A'],
  ],
  [
    'a password that only its place tells, after the late end of another reply',
    [
      ['out', 'geteth\r\n'],
      ['in', 'OK\r\n"DHCP","1,2","","1.2.3.4","se,'],
      ['in', 'cret"\r\nOK\r\n'],
      ['out', 'GETETH, PASSWORD,IP\r\n'],
      ['in', '"secret","1.2.3.4"\r\n'],
      ['out', 'ID\r\n'],
      ['in', '"Drussel",58\r\n'],
    ],
    [
      ...['O geteth', 'I OK', 'I "DHCP","1,2","","1.2.3.4",********', 'I OK'],
      ...['O GETETH, PASSWORD,IP', 'I ********,"1.2.3.4"', 'O ID', 'I "Drussel",58'],
    ],
  ],
  ['a password typed carelessly', [['out', 'SETETH,password = "se,cret\r\n']], ['O SETETH,password = ********']],
  [
    'both directions',
    [
      ['in', 'ABC'],
      ['out', 'xyz\r\n'],
      ['in', 'DEF\r\n'],
    ],
    ['I ABC', 'O xyz', 'I DEF'],
  ],
  [
    'binary data',
    [
      ['in', Uint8Array.of(0xa5, 10)],
      ['in', Uint8Array.of(200)],
      ['in', 'OK\r\n'],
    ],
    ['I <binary data>', 'I OK'],
  ],
])('the transcript of %s', async (_case, chunks, lines) => {
  const { log, isConnected, feed, getLines } = createLog()
  // `feed` pushes its first chunk without waiting, so the log must open its streams in the same
  // moment as this change, or that chunk is lost.
  isConnected.value = true
  await feed(...chunks)
  expect(getLines()).toEqual(['M Not connected', 'M Log connected', ...lines])
  expect(log.historySize.value).toBe(log.history.length)
})

test('the log can be paused and follows the next link by itself', async () => {
  const { log, isConnected, feed, end, getLines } = createLog()
  isConnected.value = true
  log.pause()
  // No stream is open during the pause, so this text is dropped and not shown later.
  await feed(['in', 'unseen\r\n'])
  log.resume()
  log.pause()
  // Before the readers of the pause have ended.
  log.resume()
  await feed(['in', 'seen\r\n'])
  await end()
  const paused = ['M Log paused', 'M Log resumed', 'M Log connected']
  const whole = ['M Not connected', 'M Log connected', ...paused, ...paused, 'I seen']
  expect(getLines()).toEqual([...whole, 'M Log disconnected', 'M Log not connected'])

  log.clearHistory()
  isConnected.value = true
  // Pausing has already closed the streams, so the end of this link adds "Log not connected"
  // without "Log disconnected".
  log.pause()
  await end()
  isConnected.value = true
  // A new link lifts the pause of the previous one.
  expect(log.isPaused.value).toBe(false)
  await feed(['out', 'GETCLOCK\r\n'], ['in', 'OK\r\n'])
  const writeText = vi.fn()
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  await log.copyHistoryToClipboard()
  // In the copied text a space before the line marks input; commands and messages have none.
  expect(writeText).toHaveBeenCalledWith('Log connected\nLog paused\nLog not connected\nLog connected\nGETCLOCK\n OK')
})

test('a login is followed also where its next prompt is late, and ends with its link', async () => {
  const { log, isConnected, feed, end } = createLog()
  isConnected.value = true
  // Each chunk stands with the step expected after it; none means that no login is going on. The
  // prompt counts only once "User" and "name: " are joined. After the name is sent the step is
  // already `password`, before any prompt for it.
  const steps: [Chunk, string?][] = [
    [['in', 'Tavrel\r\nUser']],
    [['in', 'name: '], 'name'],
    [['out', '********\r\n'], 'password'],
    [['in', '\r\n'], 'password'],
    [['out', '********\r\n']],
    [['in', 'Password: '], 'password'],
  ]
  for (const [chunk, step] of steps) {
    await feed(chunk)
    expect(log.loginStep.value, `${chunk}`).toBe(step)
  }
  await end()
  expect(log.loginStep.value).toBeUndefined()
})

test('a reply that comes before the write is confirmed stands below its command, and is masked', async () => {
  const { connection, close } = await connectPeer({ answer: () => '"DHCP","","","","sesame"\r\n' })
  const line = connection.commandConnection.writable.getWriter()
  let confirm = () => {}
  const confirmed = new Promise<void>(resolve => (confirm = resolve))
  // Passes the bytes on at once but holds back the confirmation, so the reply arrives while
  // `writeText` is still pending.
  const writable = new WritableStream<Uint8Array>({ write: bytes => line.write(bytes).then(() => confirmed) })
  const device = createDevice()
  await device.setConnection({ ...connection, commandConnection: { ...connection.commandConnection, writable } })
  device.start()
  const log = useCommandLineTool()
  log.follow({ device, isConnected: () => device.isConnected })
  const written = device.writeText('GETETH\r\n')
  // Must come before `confirm`, as it proves that the reply was logged during the unfinished
  // write.
  await vi.waitFor(() => expect(log.history.at(-1)?.type).toBe('INPUT'))
  confirm()
  await written
  // Skips the two messages about the connection.
  expect(log.history.slice(2).map(({ type }) => type)).toEqual(['OUTPUT', 'INPUT'])
  expect(JSON.stringify(log.history)).not.toContain('sesame')
  await device.disconnect()
  await close()
})

test('a password never stands in the transcript', async () => {
  const { connection, close } = await connectPeer({ answer: () => undefined })
  const device = createDevice()
  await device.setConnection(connection)
  const log = useCommandLineTool()
  log.follow({ device, isConnected: () => device.isConnected })
  await device.writeText('tavrel\n')
  // Nothing in this text marks it as a password, so only the `masked` option can hide it; the next
  // command is recognised by its `PASSWORD` field.
  await device.writeText('open sesame\n', undefined, { masked: true })
  await device.writeText('SETNET,PASSWORD="open sesame"\r\n')
  // Two connection messages and three writes.
  await vi.waitFor(() => expect(log.history).toHaveLength(5))
  // Shows that writes do get recorded, so the check below can't pass on an empty transcript.
  expect(JSON.stringify(log.history)).toContain('tavrel')
  expect(JSON.stringify(log.history)).not.toContain('sesame')
  await device.disconnect()
  await close()
})
