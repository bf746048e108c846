/*
 * Checks how an instrument is recognized, first the pure text functions and then the whole
 * exchange over a simulated link. Each exchange test gives the peer a table of answers, runs
 * identifyInstrument and compares the object found with the raw texts that the peer received. The
 * order of those texts matters as much as the result, since it shows which queries were sent,
 * repeated or left out.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { settings } from '@/base/settings'
import { skipWaiting } from '@/engine/link/test-channel'
import { ack, error, ok } from '../../../simulator/peer/replies'
import { HorizontalProfiler2DInstrument } from './families/horizontal-profiler-2d'
import { Ondrel2Instrument } from './families/ondrel2'
import { Pellix2Instrument } from './families/pellix2'
import { PellixInstrument } from './families/tessel'
import { identifyInstrument } from './identification'
import {
  detectInstrumentFamily,
  parseInstrumentId,
  parseInstrumentMode,
  printableLowerText,
  splitInstrumentId,
} from './identity-text'
import { linkTo, type TestLink } from './test-peer'

const { breakString } = settings
const credentials = { username: 'tavrel', password: 'secret' }
const provide = vi.fn(async () => credentials)

const fresh = { isStarted: false }
let link: TestLink

beforeEach(() => {
  skipWaiting()
  // Clears the recorded calls but keeps the implementation, so that a test can count the requests
  // for credentials from zero.
  provide.mockClear()
  for (const level of ['error', 'warn', 'log'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(async () => {
  // The text tests open no link, hence the optional call.
  await link?.close()
  vi.restoreAllMocks()
})

describe('texts', () => {
  // "0005 0002" gives COMMAND_MODE because the signs are tried in their own order, not in that of
  // the text. In "10005 00051" both codes touch another digit, so the default applies. The signs
  // are case-sensitive: a lowered "running" is missed, while the login prompt is found only in
  // lowered text.
  test.each([
    [undefined, 'COMMAND_MODE'],
    ['state 0005\r\n', 'CONFIRMATION_MODE'],
    ['x0005y', 'CONFIRMATION_MODE'],
    ['10005 00051', 'COMMAND_MODE'],
    ['0005 0002', 'COMMAND_MODE'],
    ['RUNNING', 'RUNNING'],
    [printableLowerText('RUNNING'), 'COMMAND_MODE'],
    [printableLowerText(new TextEncoder().encode('\0Hi\r\nUsername: ')), 'WAITING_LOGIN'],
  ])('mode of %j', (text, mode) => expect(parseInstrumentMode(text)).toBe(mode))

  // A head id is the last word if it has three to five letters or digits, so "Welm1000 1000"
  // yields "1000". Pellix names never yield one, and "Pellix 2 - 123" also loses all from the dash
  // on. The control character inside "Welm\x01600" is removed.
  test.each([
    ['"Veyra1000 S2VC",100', 'Veyra1000', 'S2VC'],
    ['"Pellix 2 - 123",7', 'Pellix 2', ''],
    ['Welm1000 1000,7', 'Welm1000', '1000'],
    ['TavrelDVL_500,1\r\nOK', 'TavrelDVL_500', ''],
    ['"Welm\x01600  ",1', 'Welm600', ''],
  ])('model and head of %j', (reply, modelId, headId) =>
    expect(splitInstrumentId(parseInstrumentId(reply, 'orvex'))).toEqual({ modelId, headId }),
  )

  // The older names count on the first-generation platform alone, so "VARNIX" is unknown on the
  // other. The code "PEL" is recognized by the four digits after it.
  test('older names stand for today’s families', () => {
    expect(detectInstrumentFamily('VARNIX', 'tessel')).toBe('ondrel')
    expect(detectInstrumentFamily('BRINVALE', 'tessel')).toBe('veyra')
    expect(detectInstrumentFamily('VARNIX', 'orvex')).toBe('unknown')
    expect(parseInstrumentId('\x01\x02 PEL 1234\0', 'tessel')).toBe('PEL')
  })
})

describe('on a serial line', () => {
  test.each([
    [
      'by its first answer',
      ok('RUNNING'),
      '"Ondrel Profiler 1 MHz S1VP",1',
      ['ID'],
      Ondrel2Instrument,
      'S1VP',
      'RUNNING',
    ],
    ['without a head id', ok(), '"2D 400",1', ['ID'], HorizontalProfiler2DInstrument, '', 'COMMAND_MODE'],
    [
      'a Pellix that says so',
      ok('Pellix 0005'),
      '"Pellix Current Meter",1',
      ['READID'],
      Pellix2Instrument,
      '',
      'CONFIRMATION_MODE',
    ],
    [
      'a Pellix that does not',
      ok(),
      '"Pellix Current Meter",1',
      ['ID', 'READID'],
      Pellix2Instrument,
      '',
      'COMMAND_MODE',
    ],
  ])('finds an instrument %s', async (_, greeting, name, queries, Class, headId, mode) => {
    link = await linkTo({ [breakString]: greeting, READID: ok(name) }, fresh)
    // A Pellix gets no answer for ID. If its greeting names the family, READID is asked at once;
    // otherwise ID fails first and the retry turns to READID.
    if (!name.includes('Pellix')) link.answers.ID = ok(name)
    const found = await identifyInstrument(link.device, provide)
    expect(found.instrument).toBeInstanceOf(Class)
    expect(found).toMatchObject({ mode, instrument: { headId } })
    // The line gets its break sequence first; the queries after it are what differs between the
    // cases.
    expect(link.takeRaw()).toEqual(['@@@@@@', breakString, breakString, ...queries])
  })

  // With the break skipped, the first ID only tells the platform and the second one asks for the
  // name, so two are expected. "Welm800" fits the family's pattern but no known model and
  // therefore becomes "Generic".
  test('skips the break on demand, and tells an instrument that nobody knows', async () => {
    link = await linkTo({ ID: ok('"Welm800 S1PW",1') }, fresh)
    const { instrument } = await identifyInstrument(link.device, provide, true)
    expect(instrument?.id).toBe('Generic')
    expect(link.takeRaw()).toEqual(['ID', 'ID'])
    link.answers.ID = ok('"Toaster",1')
    // The device is paused between runs because each identification starts it again.
    link.device.pause()
    await expect(identifyInstrument(link.device, provide, true)).rejects.toThrow(
      'No matching instrument types found for id: Toaster',
    )
    // Both queries must fail here: after a failed ID the retry asks READID, and a good answer to
    // that would still give a name.
    link.answers.ID = link.answers.READID = error()
    link.device.pause()
    await expect(identifyInstrument(link.device, provide, true)).rejects.toThrow('Id not specified')
  })

  test('asks a first-generation instrument again when its binary answer looked complete too early', async () => {
    // The cut reply is acknowledged but holds no serial number, so no model code can be read from
    // it. The full one carries "PEL 1234", which gives "PEL".
    const head = (cut: boolean) => (cut ? ack('\xa5\x04') : ack(`\xa5\x04pp\0\0\0\0PEL 1234${'\0'.repeat(208)}`))
    let asked = 0
    // The counter makes only the first GH answer short. A success without a code must lead to a
    // second GH.
    link = await linkTo({ [breakString]: ack(), GH: () => head(asked++ === 0) }, { tessel: true, ...fresh })
    const { instrument } = await identifyInstrument(link.device, provide)
    expect(instrument).toBeInstanceOf(PellixInstrument)
    // The first three entries belong to the break and are left aside.
    expect(link.takeRaw().slice(3)).toEqual(['GH', 'GH'])
  })

  test('silence is no instrument', async () => {
    link = await linkTo({}, fresh)
    // Stands in for a break that nobody answers. The unknown platform ends the identification
    // before an id is asked for.
    vi.spyOn(link.device, 'sendBreak').mockResolvedValue({
      success: false,
      textResponse: '',
      devicePlatform: 'unknown',
    })
    await expect(identifyInstrument(link.device, provide)).rejects.toThrow('Unknown instrument type')
  })
})

describe('on the network', () => {
  // The wake-up is answered with an error on purpose: its reply is not looked at, and
  // identification has to go on.
  const answers = { [breakString]: ok(), BBPWAKEUP: error(), ID: ok('"Veyra500 S5VC",1') }

  test('logs in where it is asked to, with the password out of the command log', async () => {
    link = await linkTo(answers, { type: 'NETWORK', ...fresh })
    const written: string[] = []
    const echo = link.device.getEchoWriter().readStream.pipeThrough(new TextDecoderStream() as never)
    // Not awaited, because it has to collect the echo while the identification below is running.
    void echo.pipeTo(new WritableStream({ write: text => void written.push(text as unknown as string) }))
    // The prompt must arrive while the startup text is being read, so it is sent shortly after
    // identification has begun.
    setTimeout(() => link.peer.send('Welcome\r\nUsername: '), 20)
    const found = await identifyInstrument(link.device, provide)
    // The mode is that of the startup text, although the later break is answered as well.
    expect(found).toMatchObject({ credentials, mode: 'WAITING_LOGIN', instrument: { headId: 'S5VC' } })
    expect(provide).toHaveBeenCalledTimes(1)
    // BBPWAKEUP is missing because a login takes its place.
    expect(link.takeRaw()).toEqual(['tavrel', 'secret', breakString, 'ID'])
    expect(written.join('')).toContain('tavrel\n')
    expect(written.join('')).not.toContain('secret')
  })

  test('wakes the signal processor where nobody asks', async () => {
    link = await linkTo(answers, { type: 'NETWORK', ...fresh })
    const found = await identifyInstrument(link.device, provide)
    expect(found).toMatchObject({ mode: 'COMMAND_MODE', credentials: undefined })
    // No startup text counts as COMMAND_MODE, so no credentials are requested and the wake-up goes
    // out before the break.
    expect(link.takeRaw()).toEqual(['BBPWAKEUP', breakString, 'ID'])
  })

  test('for the command line only, asks nothing and makes no instrument', async () => {
    link = await linkTo(answers, { type: 'NETWORK', ...fresh })
    // The result does have both keys, but with undefined values, which toEqual treats as absent.
    expect(await identifyInstrument(link.device, provide, false, true)).toEqual({})
    expect(link.takeRaw()).toEqual([breakString])
  })
})
