import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pass } from '@/engine/firmware/test-instrument'
import { createSensorPort, createTestPort } from '../test-port'
import { parseSample } from './replies'
import { Sbe37Si } from './sbe37-si'
import { Sbe37Sm } from './sbe37-sm'

beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-09T20:05:07Z') }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

const settle = <T>(work: Promise<T>) => pass(work, 10)
const line = ' 8.1200, 3.51000, -0.250, 21 Dec 2026, 12:00:30'

/** Answers every command with this text, one character at a time. */
function answering(reply: string) {
  const port = createTestPort(() => [...reply].forEach(port.send))
  return port
}

it.each([
  ['after the echo', `TS\r\n${line}\r\n<Executed/>`, false],
  ['after a blank echo', `\r\n${line}\r\n`, true],
  ['after a prompt in sync mode', `S>${line}\r\n`, true],
])('reads a sample %s', (_, reply, isEchoBlank) => {
  const time = new Date('2026-12-21T12:00:30Z')
  expect(parseSample(reply, true, isEchoBlank)).toEqual({
    temperature: 8.12,
    conductivity: 3.51,
    pressure: -0.25,
    time,
  })
})

it.each([
  ['four values', 'TS\r\n8.12, 3.51, 21 Dec 2026, 12:00:30\r\n'],
  ['six values', `TS\r\n34.1,${line}\r\n`],
  ['a line cut inside the time', `TS\r\n${line.slice(0, -2)}`],
  ['no time', 'TS\r\n8.12, 3.51, 0.2, 34.1, 1481.5\r\n'],
  ['nothing', ''],
])('refuses a sample of %s', (_, reply) => {
  for (const isEchoBlank of [false, true]) {
    expect(() => parseSample(reply, true, isEchoBlank)).toThrow('Unrecognized response from read sample')
  }
})

it('writes and reads times in UTC or in local time', async () => {
  vi.stubEnv('TZ', 'Asia/Kathmandu')
  const port = answering('<Executed/>')
  await settle(new Sbe37Sm(port).setDateTime())
  await settle(new Sbe37Sm(port).setStartDateTime(new Date('2026-03-09T20:05:07Z'), false))
  expect(port.sent).toEqual(['DateTime=03092026200507\r', 'StartDateTime=03102026015007\r', 'StartLater\r'])
  expect(parseSample(`TS\r\n${line}\r\n`, false, false).time).toEqual(new Date('2026-12-21T06:15:30Z'))
})

it('reads XML in pieces without waiting for the time-out, and keeps its values as text', async () => {
  const port = answering("GetHD\r\n<HardwareData Serial='037' new><Firmware>3.10</Firmware></HardwareData><Executed/>")
  const startedAt = Date.now()
  expect(await settle(new Sbe37Sm(port).getHardwareData())).toEqual({ Serial: '037', new: true, Firmware: '3.10' })
  expect(Date.now() - startedAt).toBeLessThan(1000)
})

it.each([
  ["<Error type='INVALID' msg='bad command'/>", 'Command failed with type: INVALID and message: bad command'],
  ["<Error code='7'/><Executed/>", 'Command failed'],
  ['<Error />', 'Command failed'],
  ['<StatusData/><Executed/>', 'Invalid data object received'],
  ['GetCD\r\nS>', 'Unrecognized XML'],
  ['', 'Unrecognized XML'],
])('fails on the reply "%s"', async (reply, message) => {
  await expect(settle(new Sbe37Sm(answering(reply)).getConfigData())).rejects.toMatchObject({ message })
})

it('does not take a late reply for the next one, and loses nothing to the read that gave up', async () => {
  const port = createTestPort(text => text === 'GetSD\r' && port.send('<StatusData>new</StatusData><Executed/>'))
  const sensor = new Sbe37Sm(port)
  await expect(settle(sensor.getConfigData())).rejects.toThrow('Unrecognized XML')
  port.send('<ConfigurationData/><Executed/>')
  expect(await settle(sensor.getStatusData())).toBe('new')
})

it('wakes with escapes and a break, and tries the stop five times', async () => {
  const port = createTestPort()
  await settle(new Sbe37Sm(port).wakeUp())
  expect(port.sent).toEqual([...Array(5).fill('\x1b'), 'break true', 'break false', ...Array(5).fill('\rStop\r')])
})

it.each([
  ['break', 2000, 'break false'],
  ['read', 7000, '\rStop\r'],
])('lets go of the port at once when it closes during a %s', async (_, afterMs, last) => {
  const [port, closed] = [createTestPort(), new AbortController()]
  const waking = new Sbe37Sm(port, closed.signal).wakeUp()
  await vi.advanceTimersByTimeAsync(afterMs)
  closed.abort()
  await expect(waking).rejects.toThrow()
  expect([port.sent.at(-1), port.readable.locked, vi.getTimerCount()]).toEqual([last, false, 0])
})

it.each(['Y', 'N'])('sets a 37-SM up and starts it, with its executed tag at %s', async tag => {
  const { port, sensor } = createSensorPort()
  sensor.mode = 'awake'
  sensor.settings.set('outputexecutedtag', tag).set('outputsal', 'Y')
  await settle(new Sbe37Sm(port).startSyncSampling())
  expect(
    port.sent
      .join('')
      .replace(/(?<=DateTime=030920262005)\d\d/, '')
      .replaceAll('\r', ' '),
  ).toBe(
    'Legacy=N CompatibleMode=N OutputExecutedTag=Y DateTime=030920262005 TxRealTime=Y OutputTemp=Y SetTempUnits=0 ' +
      'OutputCond=Y SetCondUnits=0 OutputPress=Y SetPressUnits=0 OutputSC=N OutputFormat=1 ReferencePressure=1 ' +
      'OutputSal=N OutputSV=N SyncMode=Y QS   ',
  )
  expect(sensor.mode).toBe('sync')
})

it('ends the set-up of a silent 37-SM at the first command', async () => {
  const port = createTestPort()
  await expect(settle(new Sbe37Sm(port).setTavrelDefaults())).rejects.toThrow('Unrecognized XML')
  expect(port.sent).toEqual(['Legacy=N\r'])
})

it('sets a 37-SI up and starts it', async () => {
  const port = answering('<Executed/>')
  await settle(new Sbe37Si(port).startSyncSampling())
  expect(port.sent.join('').replaceAll('\r', ' ')).toBe(
    'OutputExecutedTag=Y DateTime=03092026200507 OutputTime=Y OutputTemp=Y SetTempUnits=0 OutputCond=Y ' +
      'SetCondUnits=0 OutputPress=Y SetPressUnits=0 OutputSC=N OutputDepth=N OutputDensity=N SampleMode=1 ' +
      'StoreData=N OutputFormat=1 ReferencePressure=1 OutputSal=N OutputSV=N AutoRun=Y Start ',
  )
})
