/*
 * Runs the simulator against the application's own settings, command lists and record reader, over
 * serial ports, TCP connections and datagrams. `start` and `openNetwork` note what they open, and
 * the hook after each test ends those connections before it stops the simulators. Serial ports
 * aren't noted, so a test closes its own with `close`. Conversations go through `ask`, which
 * collects what comes back until an expected ending. Besides the replies, the tests look at the
 * simulator's inside, such as `received`, `recordsSent` and the instrument's state.
 */
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { connect, type Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { SerialPort } from 'serialport'
import { afterEach, expect, test, vi } from 'vitest'
// The application judges here what the simulator makes by rules of its own.
import { settings } from '@/base/settings'
import * as families from '@/commands/families'
import { readDatasets } from '@/records/lookup'
import { codes } from './codes'
import { createOrvexInstrument } from './instrument/orvex'
import { findModel } from './models'
import { error, ok } from './peer/replies'
import { receiveAtOtherRate } from './peer/uart'
import { startSimulator, type Simulator, type SimulatorOptions } from './simulator'

/**
 * `splice(0)` in the hook empties both lists while handing over their contents, so the next test
 * begins with none.
 */
const running: Simulator[] = []
const sockets: Socket[] = []

async function start(options: SimulatorOptions) {
  const simulator = await startSimulator(options)
  running.push(simulator)
  return simulator
}

afterEach(async () => {
  // First, or a simulator that stops with unread bytes resets them.
  for (const socket of sockets.splice(0)) socket.destroy()
  await Promise.all(running.splice(0).map(simulator => simulator.stop()))
})

/** Sends the text and gives what has come back when `end` is among it: records may follow a reply at once. */
async function ask(line: Duplex, text: string, end = 'OK\r\n', limitMs = 30_000) {
  let reply = ''
  const listen = (chunk: Buffer) => void (reply += chunk.toString('latin1'))
  // Attached before the write and kept between the waits, so chunks that come while nobody awaits
  // `once` are collected too.
  line.on('data', listen)
  line.write(Buffer.from(text, 'latin1'))
  while (!reply.includes(end)) {
    // The limit holds for each wait, not for the whole reply; when it passes, `ask` rejects with
    // an abort error.
    await once(line, 'data', { signal: AbortSignal.timeout(limitMs) })
  }
  line.off('data', listen)
  return reply
}

async function openSerial(path: string, baudRate = 115_200) {
  const port = new SerialPort({ path, baudRate })
  // From Node.js 26 on, the library goes on only when something else happens too.
  const stir = setInterval(() => {}, 20)
  port.once('close', () => clearInterval(stir))
  await once(port, 'open')
  return port
}

/**
 * Resolves on failure too: the error of a port that is already closed arrives as an ignored
 * result, which matters after a pull.
 */
const close = async (port: SerialPort) => void (await new Promise(resolve => port.close(resolve)))

async function openNetwork(port: number) {
  const socket = connect(port, '127.0.0.1')
  sockets.push(socket)
  await once(socket, 'connect')
  return socket
}

test('has the codes that the application sends', () => {
  const { breakString, confirmCode, saveBaudRateCode, network, ftpPassword } = settings
  expect(codes).toEqual({ breakString, confirmCode: String(confirmCode), saveBaudRateCode, ...network, ftpPassword })
})

test('identifies itself over a serial line, also after its adapter was pulled', async () => {
  const { path, pull, plug } = await start({ family: 'ondrel2', link: 'serial' })
  const port = await openSerial(path)
  const exchange: [string, string][] = [
    [`@@@@@@${codes.breakString}`, 'OK\r\n'],
    [codes.breakString, 'OK\r\n'],
    ['ID\r\n', '"Ondrel Profiler 1 MHz S1VP",100123\r\nOK\r\n'],
    ['INQ\r\n', '2\r\nOK\r\n'],
    ['$PQVL,ID*3A\r\n', '$PQVL,ID,STR="Ondrel Profiler 1 MHz S1VP",SN=100123*5E\r\n$PQVL,OK*33\r\n'],
    [
      '$PQVL,GETHW*7E\r\n',
      '$PQVL,GETHW,FW=10005,FWMINOR=9,FPGA=315,BOOT=12,DIGITAL="D-4",INTERFACE="I-2",ANALOG="C-3",SENSOR="B-1",CRADLE=""*11\r\n$PQVL,OK*33\r\n',
    ],
    ['$PQVL,GETINST,RS*4C\r\n', '$PQVL,GETINST,RS="422"*45\r\n$PQVL,OK*33\r\n'],
  ]
  // The last five characters tell the end for both forms: an NMEA reply closes with `*33\r\n`, and
  // its `OK` is followed by that checksum in place of a line end.
  for (const [request, reply] of exchange) expect(await ask(port, request, reply.slice(-5))).toBe(reply)

  await pull()
  // Not every pulled port closes by itself.
  await close(port)
  await plug()
  const next = await openSerial(path)
  expect(await ask(next, 'INQ\r\n')).toBe('2\r\nOK\r\n')
  await close(next)
})

test('understands nothing at another rate until it is told to change', async () => {
  const { path, received, serialEnd } = await start({ family: 'ondrel2', link: 'serial', rate: 625_000 })
  // The rates are compared when bytes arrive.
  const comparison = vi.spyOn(serialEnd!, 'getRate')
  const wrong = await openSerial(path)
  wrong.write('ID\r\n')
  // Shows that the bytes have arrived; otherwise an empty `received` might only mean that it was
  // read too early.
  await vi.waitFor(() => expect(comparison).toHaveBeenCalled())
  await close(wrong)
  expect(received).toEqual([])

  const right = await openSerial(path, 625_000)
  expect(await ask(right, 'SETINST,BR=9600\r\n')).toBe('OK\r\n')
  await close(right)
  const next = await openSerial(path, 9600)
  expect(await ask(next, 'GETINST,BR\r\n')).toBe('9600\r\nOK\r\n')
  await close(next)
})

// With its start bit a zero byte is low for nine bits, which is 4.5 bits at half the rate: a start
// bit, three zeros, and then ones from the high line, so 0xf8.
test('speaks gibberish at another rate, but not at nearly its own', () => {
  const all = Uint8Array.from({ length: 256 }, (_, value) => value)
  expect(receiveAtOtherRate(all, 115_200, 117_000)).toEqual(all)
  // At half the rate the long start bit is followed by the line at rest.
  expect([...receiveAtOtherRate(Uint8Array.of(0), 115_200, 57_600)]).toEqual([0xf8])
})

test('stores what is within its limits, tells why not, and forgets what was not saved', async () => {
  const { ports, instrument } = await start({ family: 'pellix2', link: 'network', login: true })
  const socket = await openNetwork(ports.command)
  await ask(socket, '', 'Username: ')
  await ask(socket, 'user\nwrong\n', 'Username: ')
  await ask(socket, 'user\n\n', '\r\n')
  expect(await ask(socket, 'SETVEL,SR=5\r\n', '\r\n')).toBe('ERROR\r\n')
  expect(await ask(socket, 'READERROR,STR\r\n')).toBe('"Invalid setting: SR"\r\nOK\r\n')
  await ask(socket, 'SETVEL,SR=8,CY="ENU"\r\nSAVE,CONFIG\r\n', 'OK\r\nOK\r\n')
  // Set but not saved: the restart has to bring back 8 in place of 4.
  await ask(socket, 'SETVEL,SR=4\r\n')
  instrument.restart()
  expect(await ask(socket, 'GETVEL,SR,CY\r\n')).toBe('8,"ENU"\r\nOK\r\n')
})

test('is difficult on order and comes back when it is plugged in again', async () => {
  const simulator = await start({ family: 'welm2', link: 'network' })
  const socket = await openNetwork(simulator.ports.command)
  simulator.order({ refusal: error(), at: 'INQ' }, 1)
  expect(await ask(socket, 'INQ\r\n', '\r\n')).toBe('ERROR\r\n')
  expect(await ask(socket, 'INQ\r\n')).toBe('2\r\nOK\r\n')
  simulator.order({ dieAfter: 2, at: 'GETAVG' })
  // Written without `ask`, which would wait for an `OK` that the broken line no longer delivers.
  socket.write('GETAVG\r\n')
  await once(socket, 'close')
  await simulator.pull()
  await expect(openNetwork(simulator.ports.command)).rejects.toThrow('ECONNREFUSED')
  await simulator.plug()
  // The port number is the same as before the pull, since `startSimulator` keeps the ports it got
  // when first plugged in.
  expect(await ask(await openNetwork(simulator.ports.command), 'INQ\r\n')).toBe('2\r\nOK\r\n')
  // Refused and cut off commands count as received; the attempt while it was unplugged left
  // nothing.
  expect(simulator.received).toEqual(['INQ', 'INQ', 'GETAVG', 'INQ'])
})

const secondGeneration = Object.values(families)
  .filter(({ instrumentPlatform }) => instrumentPlatform === 'orvex')
  .map(({ family, functions }) => [family, functions] as const)

test.each(secondGeneration)('%s knows every command that the application may give', (family, functions) => {
  const commands = Object.values(functions).flatMap(({ subCommands }) => subCommands.map(({ command }) => command))
  const unknown = commands.filter(command => {
    // A new instrument for each command, so that no earlier command's settings or error can
    // decide.
    const instrument = createOrvexInstrument(findModel(family))
    const lastError = `${family === 'pellix2' ? 'READ' : 'GET'}ERROR,NUM`
    // Refusal alone isn't enough: a command counts as unknown only if the last error is number 1,
    // so one refused with another number passes. The order matters, since the question is about
    // the command before it.
    return instrument.answer(command, false) === error() && instrument.answer(lastError, false) === ok('1')
  })
  expect(unknown).toEqual([])
})

const everything = 'PLAN BURST=1 MIAVG=10 MIBURST=10\nBURST ECHO=1 SPECTRUM=1\nSPECTRUM EN=1\nWAVEPROC EN=1'
const profiles = ['String Data', 'Average Velocity DF7', 'Spectrum', 'Burst Velocity DF3', 'Processed Waves']

test.each<[SimulatorOptions['family'], string[]]>([
  ['ondrel2', profiles],
  ['welm2', profiles],
  ['horizontalProfiler2D', ['String Data', 'Average Velocity DF7', 'Spectrum']],
  [
    'veyra',
    ['String Data', 'Average Velocity DF3', 'Spectrum', 'Burst Velocity DF3', 'Echo Sounder', 'Processed Waves'],
  ],
  ['dvl', ['String Data', 'Bottom Track', 'Water Track']],
  ['pellix2', ['String Data', 'Tavrel DF8', 'Spectrum']],
])('%s sends records that the application reads, and none is lost', async (family, labels) => {
  const simulator = await start({ family, link: 'network', settings: everything, speed: 100 })
  const { ports, instrument } = simulator
  const commands = await openNetwork(ports.command)
  const data = family === 'pellix2' ? commands : await openNetwork(ports.data)
  const chunks: Buffer[] = []
  if (family !== 'dvl') await ask(commands, 'SETPLAN,SO=1\r\n')
  // Listening before START, as `recordsSent` counts from the first record that has a receiver.
  data.on('data', (chunk: Buffer) => void chunks.push(chunk))
  // Drains the command line: for the DVL nobody has read from it yet, and an unread reply to START
  // could be taken for the answer to the break below.
  commands.resume().write('START\r\n')
  // Starts from the first byte at each call, because chunks can cut a record anywhere.
  async function read() {
    const datasets = []
    for await (const { dataset } of readDatasets(new Blob(chunks.map(chunk => new Uint8Array(chunk))).stream())) {
      datasets.push({ label: dataset.label, isValid: dataset.isValid })
    }
    return datasets
  }
  const readLabels = async () => new Set((await read()).map(({ label }) => label))
  await expect.poll(readLabels).toEqual(new Set(labels))
  // Some more of them.
  await sleep(200)
  await ask(commands, codes.breakString, 'OK\r\n')
  expect(instrument.state).toBe('confirmation')

  // `recordsSent` is read once, when the poll is set up, so the measurement must have ended
  // before; the poll then waits for bytes still under way.
  await expect.poll(read).toHaveLength(simulator.recordsSent)
  expect((await read()).filter(({ isValid }) => !isValid)).toEqual([])
  expect(await readLabels()).toEqual(new Set(labels))
})

test('breaks a download when the cable is pulled', async () => {
  const { ports, instrument, pull } = await start({ family: 'ondrel2', link: 'network' })
  instrument.recorder.append('long', Buffer.alloc(20e6))
  const control = await openNetwork(ports.ftp)
  // The reply ends as in `(|||50123|)`: the digits before `|)` are the port of the data
  // connection.
  const [port] = /\d+(?=\|\))/.exec(await ask(control, 'EPSV\r\n', ')\r\n')) ?? []
  const data = await openNetwork(Number(port))
  // Waits for the first reply only. Nobody reads `data` yet, so the transfer stalls on full
  // buffers and can't be complete when the cable goes.
  await ask(control, 'RETR long\r\n', 'comes\r\n')
  await pull()
  let received = 0
  // A broken connection may give an error, which would be thrown without a listener; `close`
  // follows in either case.
  data.on('error', () => undefined).on('data', (chunk: Buffer) => void (received += chunk.length))
  await new Promise(resolve => data.once('close', resolve))
  expect(received).toBeLessThan(20e6)
})

test('finds who listens for datagrams, also after the cable was pulled', async () => {
  const { ports, pull, plug } = await start({
    family: 'ondrel2',
    link: 'network',
    state: 'measuring',
    settings: 'PLAN MIAVG=1',
    speed: 50,
  })
  const socket = createSocket('udp4')
  socket.connect(ports.data, '127.0.0.1')
  const receive = () => once(socket, 'message', { signal: AbortSignal.timeout(30_000) }) as Promise<[Buffer]>
  expect((await receive())[0][0]).toBe(0xa5)
  await pull()
  // Datagrams that arrive without a listener are dropped, so those from before the pull are gone
  // and the next one must come after the plugging.
  await sleep(100)
  await plug()
  expect((await receive())[0][0]).toBe(0xa5)
  socket.close()
})

test('after a change of its serial interface it answers only when the port was opened anew', async () => {
  const { path, serialEnd } = await start({ family: 'ondrel2', link: 'serial', isDeafAfterSwitch: true })
  const before = await openSerial(path)
  await ask(before, 'SETINST,RS=232\r\n')
  await expect(ask(before, 'INQ\r\n', 'OK\r\n', 2000)).rejects.toThrow('aborted')
  await close(before)
  // The simulator learns of the closing a little later; a port opened before that could still
  // count as the old one and stay deaf.
  await expect.poll(() => serialEnd?.hostRate).toBe(0)
  const after = await openSerial(path)
  expect(await ask(after, 'GETINST,RS\r\n')).toContain('232')
  await close(after)
})

test('first generation: acknowledged bytes, and a pause for questions during a measurement', async () => {
  const { path, instrument } = await start({ family: 'pellix', link: 'serial' })
  const port = await openSerial(path, 9600)
  await ask(port, `@@@@@@${codes.breakString}`, '\x06\x06')
  const head = await ask(port, 'GH', '\x06\x06')
  // 224 bytes of the head and the two of the acknowledgement.
  expect(head).toHaveLength(226)
  expect(head).toContain('PEL 3234')
  expect(await ask(port, 'II', '\x06\x06')).toBe('\x02\0\x06\x06')
  await ask(port, 'ST', '\x06\x06')
  await expect.poll(() => instrument.state).toBe('measuring')
  port.write('\0')
  // Only contained, because the serial line carries the records of the measurement as well as the
  // replies.
  expect(await ask(port, 'A', '\x06\x06')).toContain('\x3c\0\x06\x06')
  await close(port)
})
