/*
 * Builds protocols from family dictionaries and checks both directions of the exchange: the
 * command text or bytes that a call yields, and the values or errors that its parser makes of a
 * reply. Shared protocols serve the read-only cases, while `protocolOf` wraps a made-up command in
 * a fresh protocol. Requests go no further than `commandString`, except where `readReply` feeds
 * reply text to the parser that the request carries. Tests that switch sentences on or change
 * limits create their own protocol, because that state outlives the call.
 */
import { describe, expect, it, vi } from 'vitest'
import { settings } from '@/base/settings'
import { dvlFamily, ondrel2Family, pellix2Family, pellixFamily, veyraFamily, welm2Family } from '@/commands/families'
import type { CommandParameter, FamilyDefinition, SubCommand } from '@/commands/types'
import { textToBytes } from '@/base/bytes'
import { createProtocol, findProtocolFunction } from './protocol'
import type { ResponseParser } from './types'

const ondrel2 = createProtocol(ondrel2Family)
const veyra = createProtocol(veyraFamily)
const dvl = createProtocol(dvlFamily)
const pellix2 = createProtocol(pellix2Family)
const tessel = createProtocol(pellixFamily)

/** A family of one command, for forms that no dictionary has. */
function protocolOf(parameters: CommandParameter[], subCommand: Partial<SubCommand> = {}, more: object = {}) {
  // `SETSPECIFIED` matters here: `createProtocol` registers a dictionary's limits only for that
  // type, `LIST` and `STREAM`, so the limit tests depend on this default.
  const command = { apiName: 'setX', command: 'SETX', commandType: 'SETSPECIFIED', responseParser: 'voidOK' } as const
  const functions = { x: { subCommands: [{ ...command, ...subCommand }], parameters } }
  // `more` is spread last so that a case can replace the platform or family taken from
  // `ondrel2Family`.
  return createProtocol({ ...ondrel2Family, functions, ...more } as FamilyDefinition)
}

const num = (apiName: string, more: Partial<CommandParameter> = {}): CommandParameter => ({
  apiName,
  argument: apiName.toUpperCase(),
  type: 'number',
  ...more,
})

/**
 * The 900 ms show that fractions of a second are cut off: the expected text ends in 12:00:01,
 * where rounding would give 12:00:02.
 */
const noon = new Date('2024-03-09T12:00:01.900Z')
const clock = { year: 2024, month: 3, day: 9, hour: 14, minute: 5, second: 0 }

describe('commands on the wire', () => {
  // These requests are built while the tests are being collected, so a call that throws here
  // breaks the collection instead of failing one case. The rows also pin edge cases: a GET whose
  // fields are all false asks for everything, `-0` is written as 0, a parameter set to undefined
  // is left out before its allowed values are checked, and a date that went through JSON gives the
  // same command as the `Date`.
  it.each<[string | Uint8Array, { commandString: string | Uint8Array }]>([
    ['SETCLOCK,YEAR=2024,MONTH=3,DAY=9,HOUR=14,MINUTE=5,SECOND=0', ondrel2.setClock(clock)],
    ['GETCLOCK', ondrel2.getClock()],
    ['GETCLOCK,MONTH,YEAR', ondrel2.getClock({ month: true, day: false, year: true })],
    ['GETCLOCK', ondrel2.getClock({ year: false })],
    ['GETCLOCKSTR,TIME', veyra.getClockAsString()],
    ['GETCLOCKSTR', ondrel2.getClockAsString()],
    ['SETDEFAULT,CONFIG', ondrel2.setDefault({ allConfiguration: true })],
    [`FORMAT,CODE=${settings.confirmCode}`, ondrel2.format(settings.confirmCode)],
    [
      'ADDLOG,NAME="DEPLOYMENT",MSG="Start = now, ø"',
      ondrel2.addToLog({ name: 'DEPLOYMENT', message: 'Start = now, ø' }),
    ],
    ['DEPLOY,TIME="2024-03-09 12:00:01"', ondrel2.deploy(noon)],
    ['DEPLOY,TIME="2024-03-09 12:00:01"', ondrel2.deploy(JSON.parse(JSON.stringify(noon)))],
    ['START', dvl.start({ ignored: 1 })],
    ['SETX,A=1e-7,B=0', protocolOf([num('a'), num('b')]).setX({ a: 1e-7, b: -0 })],
    ['SETX,B=1', protocolOf([num('a', { values: [1] }), num('b')]).setX({ a: undefined, b: 1 })],
    [textToBytes('EE'), ondrel2.eeMode()],
    [Uint8Array.of(0x4d, 0x49, 0x58, 0x02), tessel.setMeasurementInterval(600)],
  ])('%s', (expected, { commandString }) => {
    expect(commandString).toEqual(expected)
  })

  it('are sentences for functions called while the flag is on', async () => {
    const protocol = createProtocol(welm2Family)
    const plain = protocol.inquireState()
    // The flag is read when a function is called. `plain` was made before and stays bare, and
    // `wrapped` keeps its sentence form although its parser is only made after the flag is off
    // again.
    protocol.setNmea(true)
    const wrapped = protocol.inquireState()
    const binary = protocol.eeMode()
    protocol.setNmea(false)
    expect(plain.commandString).toBe('INQ')
    // The two hex digits are the XOR of the characters between `$` and `*`: `PQVL,` gives 37, and
    // going on with I, N and Q gives 7E, 30 and 61.
    expect(wrapped.commandString).toBe('$PQVL,INQ*61')
    expect(binary.commandString).toEqual(textToBytes('EE'))
    expect(await readReply(plain.parser(), '2\r\nOK\r\n')).toBe(2)
    expect(await readReply(wrapped.parser(), '$PQVL,INQ,2*7F\r\n$PQVL,OK*33\r\n')).toBe(2)
  })

  // Numbers go out low byte first, so WORD 1 is 01 00. BCD 45 is the byte 45 hex. Without a type
  // the fraction is dropped and only the needed bytes are sent: 65536.5 becomes 65536, hex 010000,
  // sent as 00 00 01.
  it.each([
    ['BYTE', 255, 'FF', 256, 'Value is larger than 255.'],
    ['WORD', 1, '0100', 65536, 'Value is larger than 65,535.'],
    ['DWORD', 4294967295, 'FFFFFFFF', 2 ** 32, 'Value is larger than 4,294,967,295.'],
    ['BCD', 45, '45', 100, 'Value is larger than 99.'],
    [undefined, 65536.5, '000001', 2 ** 32 + 5, 'Value is larger than 4,294,967,295.'],
  ] as const)('hold a %s, and no value that does not fit', (tesselType, value, hex, tooLarge, message) => {
    const { setX } = protocolOf([num('a', { tesselType })], { command: '' }, { instrumentPlatform: 'tessel' })
    expect(Buffer.from(setX(value).commandString).toString('hex').toUpperCase()).toBe(hex)
    // Negative and non-finite values are expected to give the same message as one that is too
    // large.
    for (const bad of [tooLarge, -1, NaN, Infinity]) expect(() => setX(bad)).toThrow(new RangeError(message))
  })
})

/** The first value of a reply that arrives at once. */
async function readReply({ writable, readable }: ResponseParser, text: string) {
  // Read and write have to start together: awaiting the read first would hang, as nothing has been
  // written yet. A failure of either rejects the whole, and a reply that ends without a value
  // gives undefined.
  const [{ value }] = await Promise.all([readable.getReader().read(), writable.getWriter().write(textToBytes(text))])
  return value
}

describe('refusals', () => {
  // `a.bc` uses only allowed characters and so reaches the length check, while `a-b` has a fitting
  // length and fails on its dash.
  const character = { isCharLimit: true, length: 3, ranges: [{ min: 'a', max: 'z' }], values: ['.'] }
  // -100 lies outside the range and is admitted only through `values`.
  const power = num('a', { limit: { ranges: [{ min: -20, max: 0 }], values: [-100] } })
  const file = num('a', { type: 'string', limit: character })
  // Even without a limit, line ends and double quotes are refused, since they would end the
  // command or the quoted text early and let the rest be read as something else.
  const text = num('a', { type: 'string' })
  // The allowed values mix a number and a string on purpose: the number 422 does not match
  // `'422'`.
  const two = [num('a', { required: true }), num('b', { values: [232, '422'] })]

  it.each<[string, typeof TypeError, () => unknown]>([
    ['Command INQ can not have parameter type: READ', TypeError, () => ondrel2.inquireState(1)],
    ['Parameter is required and none specified', TypeError, () => protocolOf(two).setX()],
    ['Parameter a is required and is not specified', TypeError, () => protocolOf(two).setX({ b: 232 })],
    ['Parameter a is required and is not specified', TypeError, () => protocolOf(two).setX({ a: null })],
    ['Parameter is required and none is specified', TypeError, () => protocolOf([two[0]]).setX()],
    [
      'Parameter toString does not exist for setX on this instrument',
      TypeError,
      () => protocolOf(two).setX({ a: 1, toString: 1 }),
    ],
    ['Parameter b can not have value 422 on this instrument', TypeError, () => protocolOf(two).setX({ a: 1, b: 422 })],
    ['setX needs an object of parameters, got number', TypeError, () => protocolOf(two).setX(9.6)],
    ['Unsupported GET value type, must be a boolean', Error, () => ondrel2.getClock({ year: 1 })],
    ['Unsupported parameter type: object', TypeError, () => protocolOf([num('a')]).setX({ a: 1 })],
    ['Unsupported parameter type: object', TypeError, () => veyra.setExternalSensor({ enable: false })],
    ['setX parameter a is not a number', TypeError, () => protocolOf([power]).setX(NaN)],
    ['setX parameter a is not a number', TypeError, () => protocolOf([num('a')]).setX(Infinity)],
    ['setX parameter a value -21 is less than the minimum value -20', RangeError, () => protocolOf([power]).setX(-21)],
    ['setX parameter a value 1 is greater than the maximum value 0', RangeError, () => protocolOf([power]).setX(1)],
    ['setX parameter a is not a string', TypeError, () => protocolOf([file]).setX(5)],
    ['setX parameter a contains invalid characters', TypeError, () => protocolOf([file]).setX('a-b')],
    [
      'setX parameter a has an incorrect length, expected max 3 length',
      RangeError,
      () => protocolOf([file]).setX('a.bc'),
    ],
    ['setX parameter a contains invalid characters', TypeError, () => protocolOf([text]).setX('x\r\nFORMAT')],
    ['setX parameter a contains invalid characters', TypeError, () => protocolOf([text]).setX('x",CODE="1')],
    [
      'Unknown response parser booleanOK',
      TypeError,
      () => protocolOf([], { responseParser: 'booleanOK' as never }).setX(),
    ],
    [
      'Byte length is required for parser stringACK',
      Error,
      () => protocolOf([], { responseParser: 'stringACK' }).setX(),
    ],
    ['Unknown command type NONE', TypeError, () => protocolOf([], { commandType: 'NONE' as never }).setX()],
    ['Unknown instrument class', TypeError, () => protocolOf([], {}, { instrumentPlatform: 'other' })],
    ['Unknown instrument family', TypeError, () => protocolOf([], {}, { family: 'other' })],
  ])('%s', (message, kind, call) => {
    // An error object demands the whole message, whereas a string given to `toThrow` needs to
    // match only a part.
    expect(call).toThrow(new kind(message))
  })

  it('spare what a limit admits', () => {
    // Both ends of the range belong to it.
    for (const value of [-20, 0, -100]) expect(protocolOf([power]).setX(value).commandString).toBe(`SETX,A=${value}`)
    expect(protocolOf([file]).setX('').commandString).toBe('SETX,A=""')
  })

  it('come from the limits of the command itself', () => {
    const protocol = protocolOf([power, num('b')])
    // The function already exists at this point, so limits must be looked up at each call and not
    // fixed when it is made.
    protocol.setLimit('setX', { b: { limit: { ranges: [{ max: 5 }] } } })
    // Setting a limit for `b` must leave the one for `a` in place: 1 is still above its maximum of
    // 0.
    expect(() => protocol.setX({ a: 1 })).toThrow(RangeError)
    expect(() => protocol.setX({ b: 6 })).toThrow(RangeError)
    // The dictionary that the first limits came from is still as it was.
    expect(protocolOf([power, num('b')]).setX({ b: 6 }).commandString).toBe('SETX,B=6')
  })
})

describe('requests', () => {
  it('carry what events and the log tell of them', () => {
    const argument = { year: true }
    const request = ondrel2.getClock(argument)
    expect(request).toMatchObject({ apiName: 'getClock', commandName: 'GETCLOCK' })
    // The very object that the caller gave, not a copy.
    expect(request.arguments).toBe(argument)
    expect(request.parser.name).toBe('multipleValuesOK')
    // The key has to be absent, which a matcher that treats undefined as missing would not show.
    expect('multipleResponse' in request).toBe(false)
    expect(ondrel2.listFiles('la').multipleResponse).toBe(true)
  })

  it('expect the fields that they ask for', async () => {
    // Reply fields carry no names, so the request decides their meaning: `9,2024` is read as day
    // and year, the fields set to true.
    expect(
      await readReply(ondrel2.getClock({ day: true, month: false, year: true }).parser(), '9,2024\r\nOK\r\n'),
    ).toEqual({
      day: 9,
      year: 2024,
    })
    // Nothing is selected here, so the values are matched from the start of the full field list:
    // year, then month.
    expect(await readReply(ondrel2.getClock({ year: false }).parser(), '2024,3\r\nOK\r\n')).toEqual({
      year: 2024,
      month: 3,
    })
    expect(await readReply(ondrel2.getAvgLimits({ cellSize: true }).parser(), '([0.2;2.00])\r\nOK\r\n')).toEqual({
      cellSize: { ranges: [{ min: 0.2, max: 2 }], values: [] },
    })
  })

  it('check a download as it was asked for', async () => {
    const request = ondrel2.download({
      filename: 'a.b',
      startAddress: 0,
      readLength: 4,
      useChecksum: false,
      useCyclicRedundancyCheck: true,
    })
    // The checksum follows the data with no line end between, so the parser must count off exactly
    // 4 bytes before it looks for lines again.
    expect(await readReply(request.parser(), '4\r\nabcd43062\r\nOK\r\n')).toEqual(textToBytes('abcd'))
    // The same request serves twice because `parser()` makes a fresh parser. Here the announced 5
    // exceeds `readLength`, which fails at the count line, before any data is passed on.
    await expect(readReply(request.parser(), '5\r\nabcde')).rejects.toThrow('Asked for 4 bytes but got 5 bytes')
  })

  it('limit the silence of the instrument when asked to', async () => {
    // Fake timers must be in place before the parser is made, or its timeout would run on the real
    // clock.
    vi.useFakeTimers()
    const outcome = readReply(ondrel2.start().parser(500), '')
    // The expectation is attached before the clock moves; otherwise the rejection could occur with
    // nobody handling it.
    const failure = expect(outcome).rejects.toThrow('TIMEOUT. It was set to 500ms')
    await vi.advanceTimersByTimeAsync(1100)
    await failure
    vi.useRealTimers()
  })
})

describe('protocol objects', () => {
  it('tell how each function takes its argument', () => {
    // The count selects the form of the argument: nothing for 0, the bare value for 1, an object
    // from 2 upwards.
    expect([dvl.start, ondrel2.format, ondrel2.setClock].map(({ parameterCount }) => parameterCount)).toEqual([0, 1, 6])
  })

  it('find commands only', () => {
    expect(findProtocolFunction(pellix2, 'readId')).toBe(pellix2.readId)
    // The two controls are own properties of the protocol and must be excluded by name; the other
    // two names are simply not there.
    for (const name of ['setNmea', 'setLimit', 'constructor', 'getId'])
      expect(findProtocolFunction(pellix2, name)).toBeUndefined()
  })
})
