import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { BaseLogMap } from '@/base/log-codes'
import { settings } from '@/base/settings'
import { sleep } from '@/base/timing'
import type { PickedFile } from '@/engine/files/file-access'
import { skipWaiting } from '@/engine/link/test-channel'
import { frame } from '@/records/kit/test-frame'
import { error, ok } from '../../../simulator/peer/replies'
import { Ondrel2Instrument } from './families/ondrel2'
import { Pellix2Instrument } from './families/pellix2'
import { VeyraInstrument } from './families/veyra'
import { Welm2Instrument } from './families/welm2'
import { linkTo, type Answers, type TestLink } from './test-peer'

const { breakString, confirmCode } = settings
const breakOnSerial = ['@@@@@@', breakString, breakString]

const standard = (): Answers => ({
  [breakString]: ok(),
  INQ: ok('2'),
  ID: ok('STR="Ondrel Profiler 1 MHz S1VP",SN=100123'),
  GETERROR: ok('NUM=42,STR="Not now"'),
  GETHW: ok('FW=10005,FWMINOR=9,FPGA=315,BOOT=12'),
  GETUSERLIM: ok('POFF=([0;11]),DECL=([-90;90])'),
  GETUSER: ok('POFF=9.5,DECL=1.5'),
  GETINST: ok('LED="ON",CMTOUT=30'),
  ...Object.fromEntries(
    ['MC', 'CO', 'RM', 'START', 'DEPLOY', 'SETUSER', 'SETIMM', 'SETINST', 'SETCLOCK', 'SETCLOCKSTR', 'STORENVOL'].map(
      keyword => [keyword, ok()],
    ),
  ),
})

let link: TestLink
let instrument: Ondrel2Instrument

async function connect(options?: Parameters<typeof linkTo>[1]) {
  link = await linkTo(standard(), options)
  instrument = new Ondrel2Instrument(link.device, 'Ondrel Profiler 1 MHz', 'S1VP')
}

async function connectInCommandMode(options?: Parameters<typeof linkTo>[1]) {
  await connect(options)
  instrument.protocol.setNmea(true)
  instrument.timeLastCommand = Date.now()
  await instrument.inquireState()
  instrument.isInitialized = true
  link.takeRaw()
}

beforeEach(() => {
  skipWaiting()
  for (const level of ['error', 'warn', 'log'] as const) vi.spyOn(console, level).mockReturnValue()
})

afterEach(async () => {
  instrument.dispose()
  await link.close()
  vi.restoreAllMocks()
})

describe('initialize', () => {
  test('reads limits first and leaves out what the instrument refuses', async () => {
    await connect()
    link.answers.GETINSTLIM = ok('LED=("ON";"OFF"),CMTOUT=([0;100])')
    await instrument.initialize()
    const commands = link.takeCommands()
    expect(commands.slice(0, 4)).toEqual(['INQ', 'ID', 'GETHW', 'GETMISCLIM'])
    expect(instrument).toMatchObject({
      serialNumber: 100123,
      isInitialized: true,
      fwVersion: { dsp: 10005, dspMinor: 9, fpga: 315, bootLoader: 12 },
    })
    expect(instrument.eState.value).toBe('Command')
    expect(instrument.limits.value).toMatchObject({
      plan: false,
      user: { pressureOffset: { ranges: [{ min: 0, max: 11 }] } },
    })
    expect(commands).not.toContain('GETPLAN')
    expect(instrument.config.value).toEqual({
      id: { instrumentName: 'Ondrel Profiler 1 MHz S1VP', serialNumber: 100123 },
      instrument: { led: 'ON', commandTimeout: 30 },
      user: { pressureOffset: 9.5, magneticDeclination: 1.5 },
      hardware: instrument.hardware,
    })
  })

  test.each([
    [1, 'Measurement', 'deployed'],
    [5, 'Confirmation', 'deployed'],
    [3, 'UNKNOWN', 'none'],
  ])('asks nothing more in state %i', async (state, name, readiness) => {
    await connect()
    link.answers.INQ = ok(`${state}`)
    expect(await instrument.initialize()).toBe(true)
    expect(link.takeRaw()).toEqual(['INQ'])
    expect(instrument).toMatchObject({ isInitialized: false, serialNumber: -1 })
    expect([instrument.eState.value, instrument.readiness.value]).toEqual([name, readiness])
    await expect(instrument.start()).rejects.toThrow('Instrument is not in command mode')
    await link.device.disconnect()
    await expect(instrument.start()).rejects.toThrow('Not connected to instrument')
  })
})

test('a late answer to the command before is not taken for the state', async () => {
  await connect()
  link.answers.INQ = vi.fn().mockReturnValueOnce(ok()).mockReturnValue(ok('2'))
  await instrument.inquireState()
  expect(instrument.eState.value).toBe('Command')
})

describe('wake-up', () => {
  test.each([
    [undefined, 55_000, false],
    [undefined, 55_001, true],
    [undefined, -1, true],
    [0, 55_001, true],
    [30, 30_000, false],
    [30, 30_001, true],
  ])('with a command time-out of %s s, %i ms of idleness: %s', async (commandTimeout, idleMs, isNeeded) => {
    await connect()
    instrument.config.value = { instrument: { commandTimeout } }
    instrument.timeLastCommand = 1000
    vi.spyOn(Date, 'now').mockReturnValue(1000 + idleMs)
    expect(instrument.needWakeUp).toBe(isNeeded)
  })

  test('comes once before the commands of an idle instrument, and not when it is to be skipped', async () => {
    await connectInCommandMode()
    const start = () => instrument.protocol.start()
    instrument.timeLastCommand = 0
    await instrument.executeCommand(start(), { skipBreak: true })
    expect(link.takeCommands()).toEqual(['START'])
    // It may have slept through that.
    expect(instrument.needWakeUp).toBe(true)

    await Promise.all([instrument.executeCommand(start()), instrument.executeCommand(start())])
    expect(link.takeCommands().filter(command => command === '@@@@@@')).toHaveLength(1)

    instrument.timeLastCommand = 0
    await instrument.initialize()
    expect(link.takeCommands()[0]).toBe('@@@@@@')
  })

  test('on a network link wakes the signal processor too, which may refuse', async () => {
    await connect({ type: 'NETWORK' })
    const welm = new Welm2Instrument(link.device, 'Welm1000')
    await welm.wakeUp()
    expect(link.takeCommands()).toEqual([breakString, 'BBPWAKEUP', breakString])
    welm.dispose()
  })
})

test.each<[string, (sent: Ondrel2Instrument) => Promise<unknown>, string[]]>([
  ['setLed', sent => sent.setLed('ON24H'), ['SETINST,LED="ON24H"']],
  ['setSerialProtocol', sent => sent.setSerialProtocol('232'), ['SETINST,RS="232"']],
  ['incrementFileCount', sent => sent.incrementFileCount(), ['LOADNVOL,FC', 'STORENVOL,FC=8']],
  ['formatRecorder', sent => sent.formatRecorder({ timeout: 500 }), [`FORMAT,CODE=${confirmCode}`]],
  ['eraseFiles', sent => sent.eraseFiles(), [`ERASE,CODE=${confirmCode}`]],
  ['setDefault', sent => sent.setDefault(), ['SETDEFAULT,CONFIG']],
  ['saveInstrumentSettings', sent => sent.saveInstrumentSettings(), ['SAVE,INST']],
  ['listFiles', sent => sent.listFiles(), ['LISTFILES,OPT="la"']],
  ['startCompass', sent => sent.startCompass(4), ['COMPASSCONT,NAVG=4']],
  ['getDepthRating', sent => sent.getDepthRating(), ['READPRESSINFO,PMAX']],
])('%s says it in the instrument’s words', async (_, operation, expected) => {
  await connectInCommandMode()
  link.answers.LOADNVOL = ok('FC=7')
  link.answers.READPRESSINFO = ok('PMAX=300')
  for (const keyword of ['FORMAT', 'ERASE', 'SETDEFAULT', 'SAVE', 'LISTFILES', 'COMPASSCONT'])
    link.answers[keyword] = ok()
  await operation(instrument)
  expect(link.takeCommands()).toEqual(expected)
})

describe('clocks', () => {
  const zone = process.env.TZ
  afterEach(() => {
    if (zone === undefined) delete process.env.TZ
    else process.env.TZ = zone
  })

  test.each<[string, string, (sent: Ondrel2Instrument, date: Date) => Promise<unknown>, string]>([
    [
      'Australia/Adelaide',
      '2026-07-01T10:00:00Z',
      (sent, date) => sent.setClockExt(date, false),
      'SETCLOCKSTR,TIME="2026-07-01 19:30:00",OFFSET="+09:30",TZ="Australia/Adelaide"',
    ],
    [
      'Australia/Adelaide',
      '2026-07-01T10:00:00Z',
      (sent, date) => sent.setClockExt(date, true),
      'SETCLOCKSTR,TIME="2026-07-01 10:00:00",OFFSET="+00:00",TZ="UTC"',
    ],
    [
      'Europe/Oslo',
      '2026-01-15T10:00:00Z',
      (sent, date) => sent.setClockExt(date, false),
      'SETCLOCKSTR,TIME="2026-01-15 11:00:00",OFFSET="+01:00",TZ="Europe/Oslo"',
    ],
    [
      'America/St_Johns',
      '2026-01-15T10:00:00Z',
      (sent, date) => sent.setClockExt(date, false, undefined, 'X'),
      'SETCLOCKSTR,TIME="2026-01-15 06:30:00",OFFSET="-03:30",TZ="X"',
    ],
    [
      'America/St_Johns',
      '2027-01-01T03:29:59Z',
      (sent, date) => sent.setClock(date, false),
      'SETCLOCK,YEAR=2026,MONTH=12,DAY=31,HOUR=23,MINUTE=59,SECOND=59',
    ],
    [
      'Europe/Oslo',
      '2026-01-15T11:00:00Z',
      (sent, date) => sent.deploy(date, false),
      'DEPLOY,TIME="2026-01-15 12:00:00"',
    ],
    [
      'Europe/Oslo',
      '2026-07-15T10:00:00Z',
      (sent, date) => sent.deploy(date, false),
      'DEPLOY,TIME="2026-07-15 12:00:00"',
    ],
    [
      'Europe/Oslo',
      '2026-07-15T10:00:00Z',
      (sent, date) => sent.deploy(date, true),
      'DEPLOY,TIME="2026-07-15 10:00:00"',
    ],
    ['Europe/Oslo', '2026-07-15T10:00:00Z', sent => sent.deploy(), 'DEPLOY'],
  ])('in %s at %s', async (timeZone, time, operation, expected) => {
    process.env.TZ = timeZone
    await connectInCommandMode()
    await operation(instrument, new Date(time))
    expect(link.takeCommands()).toEqual([expected])
  })
})

test('an instrument that knows no zones gets the time alone', async () => {
  await connect()
  const veyra = new VeyraInstrument(link.device, 'Veyra500')
  veyra.timeLastCommand = Date.now()
  await veyra.inquireState()
  link.takeRaw()
  await veyra.setClockExt(new Date('2026-01-15T10:00:00Z'), true)
  expect(link.takeCommands()).toEqual(['SETCLOCKSTR,TIME="2026-01-15 10:00:00"'])
  veyra.dispose()
})

describe('setMode', () => {
  test.each([
    ['an instrument that measures on is not taken for one in command mode', '1', 'Measurement'],
    ['an instrument that only refuses the command is', '2', 'Command'],
  ])('%s', async (_, state, expected) => {
    await connectInCommandMode()
    link.answers.MC = error()
    link.answers.INQ = ok(state)
    const done = instrument.setMode('Command')
    if (state === '2') expect(await done).toBe(true)
    else await expect(done).rejects.toThrow('Failed to set mode to Command, the instrument is in mode Measurement')
    expect(link.takeRaw()).toEqual(['MC', 'MC', 'INQ'])
    expect(instrument.eState.value).toBe(expected)
  })

  test('an instrument that cannot be read stays as deployed as it was, until a later try reads it', async () => {
    await connect()
    link.answers.INQ = ok('1')
    await instrument.initialize()
    Object.assign(link.answers, { INQ: ok('2'), GETHW: error() })
    await expect(instrument.setMode('Command')).rejects.toThrow('ERROR')
    expect(instrument.readiness.value).toBe('deployed')
    link.answers.GETHW = standard().GETHW
    await instrument.setMode('Command')
    expect([instrument.readiness.value, instrument.serialNumber]).toEqual(['ready', 100123])
  })

  test('an instrument that hears nothing and goes on sending is given up', async () => {
    await connectInCommandMode()
    const { executeCommand } = link.device
    vi.spyOn(link.device, 'executeCommand').mockImplementation(request => executeCommand(request, { timeout: 300 }))
    link.peer.behave({ silent: true })
    const records = setInterval(() => link.peer.send('a record\r\n'), 150)
    await expect(instrument.setMode('Command').finally(() => clearInterval(records))).rejects.toThrow()
  })

  test('a refused mode leaves the state, an unknown one is named', async () => {
    await connectInCommandMode()
    link.answers.CO = error()
    await expect(instrument.setMode('Measurement')).rejects.toThrow('ERROR')
    expect(instrument.eState.value).toBe('Command')
    await expect(instrument.setMode('FTP')).rejects.toThrow('Unknown mode FTP in setMode')
    await instrument.setMode('DataRetrieval')
    expect(instrument.eState.value).toBe('DataRetrieval')
  })
})

describe('settings', () => {
  const limits = {
    user: { pressureOffset: { ranges: [{ min: 0, max: 11 }] } },
    inductiveModem: { hostId: { ranges: [{ min: '0', max: '9' }] } },
    plan: false as const,
  }

  test.each<[string, Record<string, unknown>, string[], string?]>([
    ['a lone field of many keeps its name', { user: { pressureOffset: 9.6 } }, ['SETUSER,POFF=9.6']],
    ['a lone parameter goes as its value', { swParams: { fileCounter: 3 } }, ['STORENVOL,FC=3']],
    [
      'unknown groups are passed over',
      { nothing: { x: 1 }, setLimit: {}, user: { pressureOffset: 1 } },
      ['SETUSER,POFF=1'],
    ],
    [
      'a value outside the limits ends it',
      { swParams: 2, user: { pressureOffset: 12 }, instrument: {} },
      ['STORENVOL,FC=2'],
      'Parameter pressureOffset for user is not within limits',
    ],
    ['so does a group that the instrument lacks', { plan: {} }, [], 'Command plan is not allowed'],
    ['an empty text is no character too many', { inductiveModem: { hostId: '' } }, ['SETIMM,HOSTID=""']],
    ['and a parameter that it lacks', { user: { hardIronX: 1 } }, [], 'Parameter hardIronX for user is not allowed'],
  ])('%s', async (_, configuration, expected, refusal) => {
    await connectInCommandMode()
    instrument.limits.value = limits
    const written = instrument.configure(configuration, true)
    if (refusal) await expect(written).rejects.toThrow(refusal)
    else expect(await written).toBe(true)
    expect(link.takeCommands()).toEqual(expected)
  })

  test('follow every command that sets them, until the instrument is let go', async () => {
    await connectInCommandMode()
    instrument.config.value = { instrument: { led: 'OFF', commandTimeout: 30 } }
    const { setInstrument, setSwParams, setUser } = instrument.protocol
    await link.device.executeCommand(setInstrument({ led: 'ON' }))
    await link.device.executeCommand(setSwParams(5))
    await link.device.executeCommand(setUser({ pressureOffset: 9 }))
    const expected = { instrument: { led: 'ON', commandTimeout: 30 }, user: { pressureOffset: 9 } }
    expect(instrument.config.value).toEqual(expected)
    link.answers.SETINST = error()
    await expect(link.device.executeCommand(setInstrument({ led: 'OFF' }))).rejects.toThrow()
    instrument.dispose()
    await link.device.executeCommand(setUser({ pressureOffset: 10 }))
    expect(instrument.config.value).toEqual(expected)
  })

  test('out of a file bring no identity and no time, and from another unit nothing but how to measure', async () => {
    await connectInCommandMode()
    const config = {
      id: { serialNumber: 7, instrumentName: 'Other' },
      clock: { year: 2020 },
      clockAsString: { time: '2020-01-01 00:00:00' },
      swParams: { fileCounter: 1 },
      user: { pressureOffset: 9 },
      compassCalibration: { dX: 1 },
      instrument: { baudRate: 9600, serialProtocol: '232', led: 'ON' },
      default: { allConfiguration: true },
    }
    const open = (content: object): PickedFile => ({
      queryPermission: async () => 'granted',
      // A real one is read in real time, while the instrument's fake time runs on until it has to be woken.
      getFile: async () => ({ text: async () => JSON.stringify(content) }) as Blob,
      createWritable: () => Promise.reject(new Error('read only')),
    })
    const content = { family: 'ORVEX', type: 'ondrel2', id: 'Other', serialNumber: 7, config, plan: {} }
    instrument.serialNumber = 100123
    const load = (file: object, options = {}) => instrument.loadFile(open(file), options)
    await expect(load({ ...content, family: 'TESSEL' })).rejects.toThrow('File is not of the same family')
    await expect(load(content, { sameID: true })).rejects.toThrow('File is not for this instrument id')
    await expect(load({ ...content, type: 'welm2' }, { updateConfig: true })).rejects.toThrow(/same family/)
    await expect(load({ ...content, config: undefined }, { updateConfig: true })).rejects.toThrow(/contain a config/)
    expect(link.takeCommands()).toEqual([])
    await load({ ...content, serialNumber: 100123 }, { updateConfig: true })
    expect(link.takeCommands()).toEqual(['SETUSER,POFF=9', 'SETINST,LED="ON"'])
    await expect(load(content, { updateConfig: true, updatePlan: true })).rejects.toThrow('Not implemented')
    expect(link.takeCommands()).toEqual(['SETINST,LED="ON"'])
  })
})

describe('runScript', () => {
  const script = 'SETUSER // first\n\n/* BAD\nBAD */ // nothing\r\nBAD,1\nSETUSER'

  test('stops at a refused line and gives the failure back', async () => {
    await connectInCommandMode()
    expect(await instrument.runScript('SETUSER\n')).toBeUndefined()
    link.takeRaw()
    expect(await instrument.runScript(script)).toEqual(new Error('CLI command failed'))
    expect(link.takeCommands()).toEqual(['SETUSER', 'BAD,1', 'GETERROR'])
    expect(console.log).toHaveBeenCalledWith('Command BAD,1 failed with Not now')
  })

  test.each([
    ['START', 'deployed'],
    ['RM', 'ready'],
  ])('a typed %s leaves it %s', async (line, readiness) => {
    await connectInCommandMode()
    await instrument.runScript(line)
    expect(instrument.readiness.value).toBe(readiness)
  })

  test('does not question an instrument that is silent', async () => {
    await connectInCommandMode()
    link.peer.behave({ silent: true })
    expect((await instrument.runScript(script, true, 30))?.message).toMatch(/timed out/i)
    expect(link.takeCommands()).toEqual(['SETUSER'])
  })

  test('sends no break to an idle instrument that has just refused a line', async () => {
    await connectInCommandMode()
    instrument.timeLastCommand = 0
    await instrument.runScript('BAD,1', true)
    expect(link.takeCommands()).toEqual(['BAD,1', 'GETERROR'])
  })
})

test('the log is read plainly, what follows goes in sentences again', async () => {
  await connectInCommandMode()
  link.answers.PRINTLOG = ok('2026-01-02 03:04:05 : Deployed')
  expect(await instrument.readLog('DEPLOYMENT')).toEqual([
    { dateTime: new Date('2026-01-02T03:04:05Z'), entry: 'Deployed' },
  ])
  await instrument.start()
  expect(link.takeRaw()).toEqual(['PRINTLOG,NAME="DEPLOYMENT"', expect.stringMatching(/^\$PQVL,START\*/)])
})

test('the recorder’s size goes by whole GB, its free space by MB', async () => {
  await connectInCommandMode()
  link.answers.RECSTAT = ok('TC=15931539456,FC=15000000000')
  expect(await instrument.getRecorderState()).toEqual({ capacity: 15931539456, type: 16, freeSpace: 15000 })
})

describe('streaming', () => {
  const text = (...bytes: number[]) => frame(160, [bytes[0], ...new TextEncoder().encode('note for the test')])

  test('keeps the records of its classes, and goes on after others and after damaged ones', async () => {
    await connectInCommandMode()
    const logger = { genericError: vi.fn() }
    instrument.logger = logger
    await instrument.startStreaming()
    expect(instrument.isStreaming.value).toBe(true)
    link.peer.send(text(1))
    link.peer.send(frame(48, new Uint8Array(8)))
    link.peer.send(frame(48, new Uint8Array(8)))
    link.peer.send(frame(21, [3]))
    link.peer.send(text(1))
    await sleep(1000)
    expect(instrument.data.readRawCounts().get('StringData')?.count).toBe(2)
    expect(logger.genericError.mock.calls).toEqual([
      [new Error('Unknown data class'), expect.objectContaining({ code: BaseLogMap.PARSER_ERROR, notifyUser: false })],
      [expect.any(RangeError), expect.objectContaining({ notifyUser: false })],
    ])
    link.takeRaw()
    await instrument.stopStreaming()
    expect(link.takeRaw()).toEqual([...breakOnSerial, 'MC'])
    expect(instrument.isStreaming.value).toBe(false)
  })

  test('ends with a word to the user when records cannot be kept', async () => {
    await connectInCommandMode()
    const logger = { genericError: vi.fn() }
    instrument.logger = logger
    vi.spyOn(instrument.data, 'addData').mockImplementation(() => {
      throw new Error('broken')
    })
    await instrument.startStreaming()
    link.peer.send(text(1))
    await sleep(5000)
    expect(instrument.isStreaming.value).toBe(false)
    const notice = { notifyUser: true, notifyOptions: { message: 'Parser error' } }
    expect(logger.genericError.mock.calls).toEqual([[new Error('broken'), expect.objectContaining(notice)]])
    expect(link.takeRaw().at(-1)).toBe('MC')
  })

  test('that the instrument refuses can be tried again, and never starts without a reader', async () => {
    await connectInCommandMode()
    link.answers.START = error()
    await expect(instrument.startStreaming()).rejects.toThrow('ERROR')
    link.answers.START = ok()
    await instrument.startStreaming()
    link.takeRaw()
    await expect(instrument.startStreaming()).rejects.toThrow('Parser is already active')
    expect(link.takeRaw()).toEqual([])
  })

  test('of the compass gives every line, and ends in command mode', async () => {
    await connectInCommandMode()
    link.answers.COMPASSCONT = ok()
    const samples: unknown[] = []
    await instrument.startCompassStreaming(1, undefined, false, sample => samples.push(sample))
    await instrument.stopCompassStreaming()
    expect(link.takeCommands()).toEqual(['COMPASSCONT,NAVG=1', ...breakOnSerial, 'MC'])
    expect([instrument.isStreaming.value, instrument.eState.value]).toEqual([false, 'Command'])
    // It was at rest, and runs now.
    expect(instrument.data.togglePause()).toBe(false)
  })

  test('of the compass fails, and is ended, when nobody can read it', async () => {
    await connectInCommandMode()
    link.answers.COMPASSCONT = ok()
    void instrument.startDataParser()
    await expect(instrument.startCompassStreaming(1, undefined, false, () => {})).rejects.toThrow('already active')
    expect(link.takeCommands()).toEqual(['COMPASSCONT,NAVG=1', ...breakOnSerial, 'MC'])
    expect(instrument.isStreaming.value).toBe(false)
  })
})

test('a Pellix2 refuses what its firmware lacks before it is woken, and knows one serial interface', async () => {
  await connect()
  const pellix = new Pellix2Instrument(link.device, 'Pellix 2')
  link.answers.LISTVER = ok('COMPONENT="FW",STR="1.2.3"', 'COMPONENT="SW",STR="4.5"')
  link.answers.READHW = ok('SOM="B-1"')
  link.answers.ADDLOG = ok()
  await expect(pellix.executeCommand(pellix.protocol.getAltimeter())).rejects.toThrow(
    'Command getAltimeter is not implemented yet',
  )
  expect(link.takeRaw()).toEqual([])
  pellix.timeLastCommand = Date.now()
  await pellix.inquireState()
  await pellix.refreshHardware()
  expect(pellix.fwVersion).toEqual({ str: '1.2.3' })
  link.takeRaw()
  await pellix.setSerialProtocol('232')
  await pellix.addToLog('DEPLOYMENT', 'text', '2026')
  expect(link.takeCommands()).toEqual(['SETINST,RS="422"', 'ADDLOG,MSG="text"'])
  pellix.dispose()
})
