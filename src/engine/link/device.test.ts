/*
 * Tests the device against a scripted peer: commands, plain texts, breaks, scripts and connection
 * changes. `connect` opens a line to the peer, hands it to the device and starts it; `peer.behave`
 * then disturbs the answers by cutting, delaying, replacing or silencing them. Many tests finish
 * with `expectUsable`, because a failed exchange must leave neither a held lock, nor a copy
 * reader, nor stray reply bytes for the next command.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { settings } from '@/base/settings'
import { sleep } from '@/base/timing'
import type { CommandRequest } from '@/engine/protocol/types'
import { responseParsers } from '@/engine/replies/response-parsers'
import { ack, error, nack, ok, toNmea } from '../../../simulator/peer/replies'
import type { Conduct, PeerScript } from '../../../simulator/peer/peer'
import { createDevice, type Device } from './device'
import { connectPeer, skipWaiting, type TestConnection } from './test-channel'

/**
 * Commands starting with BAD are refused, NONE and @@@@@@ get no answer, and whatever isn't listed
 * is accepted. `unterminated` gives the byte lengths of commands that are sent without a line end,
 * such as 2 for GH.
 */
const script: PeerScript = {
  answer(command, _, isNmea) {
    if (command.startsWith('GETCLOCK')) return ok(isNmea ? 'YEAR=2026,MONTH=3' : '2026,3')
    if (command === 'ID') return ok('"Ondrel 500 ABC"')
    if (command === 'LIST') return ok('one', 'two')
    // The low byte comes first: 0x34, 0x12 is read as 0x1234.
    if (command === 'GH') return ack('\x34\x12')
    if (command === 'NONE' || command === '@@@@@@') return undefined
    return command.startsWith('BAD') ? error() : ok()
  },
  unterminated: { GH: 2, '@@@@@@': 6, [settings.breakString]: 6 },
}

/**
 * Sets no time-out of its own, so the parser gets the one given to `executeCommand`, or the
 * default.
 */
const request = (commandString: string | Uint8Array, more: Partial<CommandRequest> = {}): CommandRequest => ({
  commandString,
  parser: timeout => responseParsers.multipleLinesStringOK({ timeout }),
  apiName: 'test',
  commandName: 'TEST',
  ...more,
})
/**
 * Yields the given values and ends, in place of a parser's real output.
 */
const streamOf = (values: unknown[]) =>
  new ReadableStream<unknown>({
    start(queue) {
      for (const value of values) queue.enqueue(value)
      queue.close()
    },
  })

const idRequest = request('ID')
const listRequest = request('LIST', { multipleResponse: true })
/**
 * A byte command is written as it is, while a text command gets a line end from the exchange.
 */
const headRequest = request(new TextEncoder().encode('GH'), {
  parser: timeout => responseParsers.wordACK({ timeout }),
})

let device: Device
const open: TestConnection[] = []

beforeEach(() => {
  skipWaiting()
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  device = createDevice()
})

afterEach(async () => {
  await device.disconnect()
  await Promise.all(open.splice(0).map(line => line.close()))
  vi.restoreAllMocks()
})

async function connect(options?: { withData: boolean }) {
  const line = await connectPeer(script, options)
  open.push(line)
  // The order matters: `start` throws as long as there is no connection.
  await device.setConnection(line.connection)
  device.start()
  return line
}

/** Nothing is left of earlier commands: the next ones work, the lock is free and no copy reader remains. */
async function expectUsable() {
  expect(await device.executeCommand(idRequest, { timeout: 2000 })).toBe('"Ondrel 500 ABC"')
  const writer = device.getMainWriter()
  // A lock left behind by an earlier command would keep this from being acquired.
  writer.releaseLock(await writer.acquireLock())
  // Gives copy readers that are ended late the time to go before they are counted.
  await sleep(1000)
  expect(device.connectionStats?.listeners.mainReader).toBe(0)
}

test('replies cut at every byte are read whole', async () => {
  const { peer } = await connect()
  // The list reply has 5 + 5 + 4 = 14 bytes with its line ends, so cuts at 1 to 13 hit every place
  // inside it. The word reply has two data and two acknowledge bytes, hence the cuts below 4.
  for (let cutAt = 1; cutAt < 14; cutAt++) {
    peer.behave({ cutAt })
    expect(await device.executeCommand(listRequest)).toEqual(['one', 'two'])
    if (cutAt < 4) expect(await device.executeCommand(headRequest)).toBe(0x1234)
  }
  peer.behave({ cutEvery: 1 })
  expect(await device.executeCommand(request('START'))).toBe(true)
  // A refused text resolves with `success: false`, whereas a refused command rejects.
  expect(await device.writeTextWaitAck('BAD\r\n')).toMatchObject({ success: false, devicePlatform: 'orvex' })
})

test.each<[string, Conduct, string | RegExp]>([
  ['refuses', { refusal: error() }, 'ERROR'],
  ['is silent', { silent: true }, /^TIMEOUT/],
  ['answers too late', { delayMs: 250 }, /^TIMEOUT/],
  ['stops in the middle', { refusal: 'one\r\ntw' }, /^TIMEOUT/],
])('a command fails and the next works when the instrument %s', async (_, conduct, message) => {
  const { peer } = await connect()
  const failures: string[] = []
  device.addEventListener('COMMANDERROR', failure => failures.push(failure.message))
  // The disturbance holds for one answer only, so the command after it meets the usual script.
  peer.behave(conduct, 1)
  const failing = device.executeCommand(listRequest, { timeout: 101 })
  await expect(failing).rejects.toThrow(message)
  // One failure is told exactly once, with the message that the caller gets.
  expect(failures).toEqual([expect.stringMatching(message)])
  // Let a late answer pass: nothing tells it from the answer to the next command.
  await sleep(100)
  await expectUsable()
})

test('noise before a reply does not hide it', async () => {
  const { peer } = await connect()
  peer.behave({ noise: '\0\xff~~', cutEvery: 3 }, 1)
  expect(await device.writeTextWaitAck('START\r\n')).toMatchObject({ success: true, devicePlatform: 'orvex' })
  // The zero byte in front of the refusal must hide neither the result nor the platform, which is
  // told from the kind of acknowledge.
  peer.behave({ refusal: `\0${nack()}` }, 1)
  expect(await device.writeTextWaitAck('GH')).toMatchObject({ success: false, devicePlatform: 'tessel' })
  await expectUsable()
})

// None of these replies ends in a carriage return and line feed, so it is taken as complete once
// nothing more comes, and its text is handed over unchanged.
test.each([
  ['OK', true],
  ['OK\n', true],
  ['ERROR\n', false],
])('silence ends %j', async (refusal, success) => {
  const { peer } = await connect()
  peer.behave({ refusal })
  expect(await device.writeTextWaitAck('ID\r\n')).toEqual({ success, textResponse: refusal, devicePlatform: 'orvex' })
})

test('a line that breaks ends everything at once, tells it once, and a new one works', async () => {
  const { peer } = await connect({ withData: true })
  const ends: string[] = []
  device.addEventListener('DISCONNECT', reason => ends.push(reason))
  peer.behave({ dieAfter: 6 }, 1)
  const started = Date.now()
  // The first command holds the lock when the line breaks and the other two still wait for it; all
  // three have to fail.
  const outcomes = await Promise.allSettled([
    device.executeCommand(listRequest),
    device.executeCommand(idRequest),
    device.writeTextWaitAck('START\r\n'),
  ])
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'rejected', 'rejected'])
  expect(outcomes[0]).toMatchObject({ reason: { message: 'The connection ended before the reply was complete' } })
  // Far below the default 4000 ms of silence: the end of the link causes the failures, not a
  // time-out.
  expect(Date.now() - started).toBeLessThan(1000)
  // Leaves time for a second DISCONNECT, which would then show in `ends`.
  await sleep(1000)
  expect(device.isConnected).toBe(false)
  expect(ends).toEqual(['Instrument disconnected by it self'])
  await expect(device.executeCommand(idRequest)).rejects.toThrow('Not connected to device')
  await connect()
  await expectUsable()
})

test('a reply that comes just before the line breaks still counts', async () => {
  const { peer } = await connect()
  peer.behave({ dieAfter: 100 }, 1)
  // The exchange holds back the failure of an ended link for 10 ms, so a parser that already has
  // the whole reply can finish it and win the race.
  expect(await device.executeCommand(listRequest)).toEqual(['one', 'two'])
})

test('a new connection ends the old one first and stays untouched by its end', async () => {
  const old = await connect()
  const ends: string[] = []
  device.addEventListener('DISCONNECT', async reason => {
    ends.push(reason)
    await sleep(20)
  })
  // Two connections made at once end two: the old one and whichever of the new ones came first.
  await Promise.all([connect(), connect()])
  expect(ends).toHaveLength(2)
  expect(device.isConnected).toBe(true)
  await expectUsable()
  // The old line has carried no byte, neither from its own end nor from the new connections.
  expect(old.peer.received).toEqual([])

  // Whoever connects anew while told of the end must not be cut off by the rest of that end.
  const reconnect = () => connect()
  // This listener connects anew in the middle of `disconnect`, whose remaining steps must then
  // leave the new link alone.
  device.addEventListener('DISCONNECT', reconnect)
  await device.disconnect()
  // Otherwise the disconnect after the test would connect once more.
  device.removeEventListener('DISCONNECT', reconnect)
  expect(ends.at(-1)).toBe('Instrument disconnected by user')
  expect(device.connectionType).toBe('NETWORK')
  await expectUsable()
})

test('a command without any time-out is given up after silence, not kept for ever', async () => {
  await connect()
  // The parser ignores the limit it is given and stops after 50 ms, which keeps the test short;
  // the default is checked by the argument of the call.
  const parser = vi.fn(() => responseParsers.voidOK({ timeout: 50 }))
  await expect(device.executeCommand(request('NONE', { parser }))).rejects.toThrow('TIMEOUT')
  expect(parser).toHaveBeenLastCalledWith(4000)
  // With a time-out in the request the parser gets no limit of its own, and the wait for each
  // value fails after 20 ms, before the parser's 50.
  await expect(device.executeCommand(request('NONE', { timeout: 20 }))).rejects.toThrow('Timed out in 20 ms.')
  await expectUsable()
})

test('results: nothing is true, values that say no still count, two are too many', async () => {
  await connect()
  const numberRequest = request('ID', { parser: () => responseParsers.stringOK() })
  const yields = (...values: unknown[]) =>
    device.executeCommand({
      ...numberRequest,
      // The writable swallows what the peer answers, so the result depends on the listed values
      // alone.
      parser: () => ({ writable: new WritableStream(), readable: streamOf(values) }),
    })
  expect(await yields()).toBe(true)
  // Undefined and null are dropped while reading, which leaves an empty list and so the result
  // true.
  expect(await yields(undefined)).toBe(true)
  // Zero is a value: only the number of values decides, not whether they are truthy.
  expect(await yields(0)).toBe(0)
  const events: string[] = []
  device.addEventListener('EXECUTED', () => events.push('EXECUTED'))
  device.addEventListener('COMMANDERROR', () => events.push('COMMANDERROR'))
  await expect(yields(1, 2)).rejects.toThrow('expected none or single return')
  // The reply is reported as complete before its values are counted, so EXECUTED comes even though
  // the result then fails.
  expect(events).toEqual(['EXECUTED', 'COMMANDERROR'])
  await expectUsable()
})

test('a text waits for the running command, and is not sent at all when that takes too long', async () => {
  const { peer } = await connect()
  // The delayed answer keeps the lock taken for about 100 ms, longer than the 20 ms that the first
  // text waits.
  peer.behave({ delayMs: 100 }, 1)
  const running = device.executeCommand(idRequest)
  await expect(device.writeTextWaitAck('LATE\r\n', undefined, 20)).rejects.toThrow('Timed out in 20 ms.')
  const waiting = device.writeTextWaitAck('BAD\r\n')
  expect(await running).toBe('"Ondrel 500 ABC"')
  expect(await waiting).toMatchObject({ success: false, textResponse: error() })
  // LATE is missing: a text that gave up waiting for the lock must not be sent afterwards.
  expect(peer.received).toEqual(['ID', 'BAD'])
  await expectUsable()
})

test('an exchange keeps its lock through everything it calls', async () => {
  const { peer } = await connect()
  const writer = device.getMainWriter()
  const lockId = await writer.acquireLock()
  // This command is queued before the calls below, yet has to come last, since they use the lock
  // that is already held.
  const other = device.executeCommand(listRequest)
  expect((await device.sendBreak(false, lockId)).success).toBe(true)
  await device.executeCommand(idRequest, { existingLockId: lockId })
  await device.writeText('START\r\n', lockId)
  writer.releaseLock(lockId)
  await other
  // The first entry is the break, which is left out here.
  expect(peer.received.slice(1)).toEqual(['ID', 'START', 'LIST'])
})

test('a break on a serial line wakes, breaks twice and takes the reply to the last', async () => {
  const line = await connectPeer({
    ...script,
    // Only the third message is answered, so the break succeeds only if it sends all three and
    // waits for the last reply.
    answer: (_, { received }) => (received.length % 3 === 0 ? ack() : undefined),
  })
  open.push(line)
  await device.setConnection({ ...line.connection, type: 'UART' })
  device.start()
  expect(await device.sendBreak()).toEqual({ success: true, textResponse: '\x06\x06', devicePlatform: 'tessel' })
  expect(line.peer.received).toEqual(['@@@@@@', settings.breakString, settings.breakString])

  line.peer.behave({ silent: true })
  // Without a reply the break resolves as unsuccessful instead of rejecting, and the platform
  // stays unknown.
  expect(await device.sendBreak(false, undefined, 20)).toMatchObject({ success: false, devicePlatform: 'unknown' })
  // A serial connection has no channel of a network board, so no count for one may appear.
  expect(device.connectionStats?.bytesRead).not.toHaveProperty('secReader')
})

test.each([450, 2000])('on a line with %i ms of delay no reply to a break is left', async delayMs => {
  const { connection, peer } = await connectPeer(script)
  const { commandConnection, disconnectAll } = connection
  const late = new TransformStream<Uint8Array, Uint8Array>({
    // A record of its measurement comes between the breaks.
    start: queue => void setTimeout(() => queue.enqueue(Buffer.from('record')), 300),
    // The transform doesn't wait for its timer, so each chunk arrives `delayMs` after it came in
    // and the delays don't add up.
    transform: (chunk, queue) => void setTimeout(() => queue.enqueue(chunk), delayMs),
  })
  const readable = commandConnection.readable.pipeThrough(late)
  await device.setConnection({ type: 'UART', commandConnection: { ...commandConnection, readable }, disconnectAll })
  device.start()
  expect((await device.sendBreak()).success).toBe(true)
  // Compared as a whole: a late reply to one of the breaks would stand in front of it.
  expect((await device.writeTextWaitAck('ID\r\n')).textResponse).toBe(ok('"Ondrel 500 ABC"'))
  // The wake-up, two breaks and ID.
  expect(peer.received).toHaveLength(4)
})

test('a command in an NMEA sentence is answered in sentences', async () => {
  const { peer } = await connect()
  peer.behave({ cutEvery: 5 })
  const parser = () => responseParsers.multipleValuesOK({ useNMEA: true, nameNMEA: 'GETCLOCK' })
  // The exchange appends a line end itself, so the sentence goes in without its own.
  const sentence = toNmea('GETCLOCK').trim()
  expect(await device.executeCommand(request(sentence, { parser }))).toEqual({ YEAR: 2026, MONTH: 3 })
})

test('passwords reach the instrument, but neither transcripts nor errors', async () => {
  const { peer } = await connect()
  const echo = device.getEchoWriter().readStream.getReader()
  const shown = async () => new TextDecoder().decode((await echo.read()).value)
  const failures: unknown[] = []
  device.addEventListener('COMMANDERROR', failure => failures.push(failure.command))

  await device.writeTextWaitAck('secret\n', undefined, undefined, { masked: true })
  // The mask has a fixed length of eight and doesn't show how long the text was.
  expect(await shown()).toBe('********\n')
  // The comma inside the quotes must not end the masked part, while the field behind it stays
  // readable.
  const setPassword = request('BADETH,IP="1.2.3.4",PASSWORD="se,cret",DHCP=1', { arguments: { password: 'se,cret' } })
  await expect(device.executeCommand(setPassword)).rejects.toThrow('ERROR')
  expect(await shown()).toBe('BADETH,IP="1.2.3.4",PASSWORD=********,DHCP=1\r\n')
  // Looks for the piece that would remain if masking stopped at the comma.
  expect(JSON.stringify(failures)).not.toContain('cret')
  expect(peer.received).toEqual(['secret', setPassword.commandString])
})

test('a script sends its lines without comments and stops at the first refusal', async () => {
  const { peer } = await connect()
  // Leaves ID and LIST: the line comment, the block comment over two lines, the empty lines and
  // the outer spaces all go.
  await device.runScript('ID // who\r\r\n/* LIST\r\nLIST */\r\n\n  LIST  ')
  await expect(device.runScript('BAD\nSTART')).rejects.toThrow('Command failed')
  await device.runScript('START', { waitFor: 'time', waitPeriod: 0 })
  // The single START comes from the last script; the one behind BAD was not sent.
  expect(peer.received).toEqual(['ID', 'LIST', 'BAD', 'START'])
})

test('what a link lacks is told', async () => {
  expect(() => device.getMainReadStream()).toThrow('Not connected to instrument')
  expect(() => device.start()).toThrow('Device is not connected')
  await connect()
  expect(() => device.getDataReadStream()).toThrow('This network connection does not have data stream')
  expect(() => device.getSecWriter()).toThrow('This network connection does not have SEC stream')
  await device.setConnection({ type: 'FILE', fileConnection: new ReadableStream(), disconnectAll: async () => {} })
  await expect(device.writeText('ID')).rejects.toThrow('Not possible with a file connection')
  expect(device.connectionStats).toBeUndefined()
})

test('a transport that reports its end from inside the closing of its stream ends the link once', async () => {
  const ends: string[] = []
  device.addEventListener('DISCONNECT', reason => ends.push(reason))
  let closings = 0
  let report = () => {}
  // Cancelling this stream calls the disconnect listener while the device is still busy with its
  // own disconnect.
  const commandConnection = {
    readable: new ReadableStream<Uint8Array>({ cancel: () => report() }),
    writable: new WritableStream<Uint8Array>(),
    setDisconnectListener: (listener: () => void) => void (report = listener),
  }
  await device.setConnection({ type: 'UART', commandConnection, disconnectAll: async () => void closings++ })
  device.start()
  await device.disconnect()
  // The nested report neither tells the listeners again nor replaces the reason, and the transport
  // is closed once.
  expect([ends, closings]).toEqual([['Instrument disconnected by user'], 1])
})

test('nothing new begins on a link that is being closed', async () => {
  const line = await connect()
  let isClosed = () => {}
  const closed = new Promise<void>(resolve => (isClosed = resolve))
  // The closing stays pending until the test resolves it, which holds the device in the middle of
  // its disconnect.
  await device.setConnection({ ...line.connection, disconnectAll: () => closed })
  // Not awaited, so that the calls below meet the link while it closes.
  const ending = device.disconnect()
  const sink = { write: async () => {}, close: async () => {} }
  expect(() => device.setRecorder(sink)).toThrow('Not connected to instrument')
  const parser = { readable: new ReadableStream(), writable: new WritableStream() }
  await expect(device.startDataParser(parser, () => {})).rejects.toThrow('Not connected to instrument or Hex')
  isClosed()
  await ending
  await connect()
  await expectUsable()
})

test('the rest of a reply is not taken for the next one', async () => {
  const { peer } = await connect()
  // Splits the reply between OK and its line end; what comes second must not be read as the start
  // of the next reply.
  peer.behave({ cutAt: 2 }, 1)
  await device.writeTextWaitAck('START\r\n')
  const clockParser = () => responseParsers.multipleValuesOK({ useNMEA: true, nameNMEA: 'GETCLOCK' })
  const clockRequest = request(toNmea('GETCLOCK').trim(), { parser: clockParser })
  expect(await device.executeCommand(clockRequest)).toEqual({ YEAR: 2026, MONTH: 3 })

  peer.behave({ refusal: 'no file\r\n' }, 1)
  // The parser has failed by then on the wrong line. The OK follows within the 100 ms of quiet
  // that the exchange waits for after a failure, so it is skipped.
  setTimeout(() => peer.send(ok()), 50)
  const listing = device.executeCommand(request('LIST', { parser: () => responseParsers.listFilesOK() }))
  await expect(listing).rejects.toThrow('Invalid file format')
  // The delay would let a leftover OK arrive ahead of the refusal and turn it into a success.
  peer.behave({ delayMs: 100 }, 1)
  await expect(device.executeCommand(request('BAD'))).rejects.toThrow('ERROR')
})

test('a sender that never answers keeps nobody waiting for ever', async () => {
  const { peer } = await connect()
  // A line every 10 ms means that there is never any silence, so only limits on the whole wait can
  // end these calls.
  peer.babble('$GPGGA,1\r\n', 10)
  const single = request('ID', { parser: timeout => responseParsers.stringOK({ timeout }) })
  // The expectation is attached now and awaited later, so the rejection is handled whenever it
  // comes.
  const command = expect(device.executeCommand(single, { timeout: 200 })).rejects.toThrow('TIMEOUT')
  // The command has the lock for longer than this break waits.
  expect(await device.sendBreak(false, undefined, 100)).toMatchObject({ success: false })
  // The break gave up waiting for the lock and sent nothing.
  expect(peer.received).toEqual(['ID'])
  await command
  await expect(device.writeTextWaitAck('ID\r\n', undefined, 100)).rejects.toThrow('Timed out')
  expect(await device.sendBreak(false, undefined, 100)).toMatchObject({ success: false })
})

test('a list may take any time while its lines keep coming', async () => {
  skipWaiting()
  const { peer } = await connect()
  const lines = Array<string>(60).fill('one line of a long log')
  // 60 lines of 24 bytes and the closing OK make 1444 bytes, about 29 s at this speed. Each value
  // restarts the limit for the whole reply, and a line takes only about half a second.
  peer.behave({ refusal: ok(...lines), bytesPerSecond: 50 }, 1)
  expect(await device.executeCommand(listRequest)).toEqual(lines)
})

test('the rest of the reply to a break is not the reply to a command that waited', async () => {
  const { peer } = await connect()
  // The cut falls right behind the first line, which has 9 + 2 = 11 bytes, so the version line and
  // OK come as a later piece.
  peer.behave({ refusal: 'TAVREL AS\r\nVersion 1\r\nOK\r\n', cutAt: 11 }, 1)
  const [, reply] = await Promise.all([device.sendBreak(), device.writeTextWaitAck('BAD\r\n')])
  // The leftover OK would have made this a success.
  expect(reply.success).toBe(false)
})

test('an acknowledge that comes behind stray bytes does not count for the next command', async () => {
  const { peer } = await connect()
  const binary = request(new TextEncoder().encode('GH'), { parser: timeout => responseParsers.voidACK({ timeout }) })
  peer.behave({ refusal: '\x01\x02' }, 1)
  const first = device.executeCommand(binary)
  // Arrives after the two stray bytes, which are no acknowledge and already make the first command
  // fail.
  setTimeout(() => peer.send(ack()), 30)
  await expect(first).rejects.toThrow('ERROR')
  // Refused only after 60 ms, so an acknowledge left from the first command would be read before
  // it.
  peer.behave({ refusal: nack(), delayMs: 60 }, 1)
  await expect(device.executeCommand(binary)).rejects.toThrow('ERROR')
})

test('a new connection waits for those who are still told of the last end', async () => {
  const { peer } = await connect()
  const steps: string[] = []
  device.addEventListener('DISCONNECT', async () => {
    steps.push('told')
    await sleep(100)
    steps.push('done')
  })
  peer.die()
  // Connects only once the listener is running, since the end of the line is told a little later
  // than `die` returns.
  while (!steps.includes('told')) await sleep(1)
  await connect()
  // Without the wait for the asynchronous listener, `done` would still be missing here.
  expect(steps).toEqual(['told', 'done'])
})
