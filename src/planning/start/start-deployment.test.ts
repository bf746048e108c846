// @vitest-environment happy-dom
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { planningMessages } from '@/i18n/planning/planning-messages'
import { createTranslator } from '@/i18n/translator'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { error } from '../../../simulator/peer/replies'
import { defaultDeployment } from '../document/deployment'
import { deepCopy } from '../document/field'
import { setValues } from '../engine/test-plans'
import { simulate, startPlanning } from '../store/test-instruments'
import { describeTimeToStart, startDeployment, type Start } from './start-deployment'

afterEach(() => void vi.unstubAllEnvs())

const t = createTranslator(planningMessages, 'en')

/** An instrument, a plan and a user who wants to go on, but at the question that matches `stopAt`. */
async function prepare(
  settings = '',
  values: Record<string, unknown> = {},
  stopAt?: RegExp,
  model = 'Ondrel Profiler 1 MHz',
) {
  startPlanning()
  const { simulator, connect, takeCommands } = await simulate(model, settings)
  const instrument = (await connect()) as OrvexInstrument
  takeCommands()
  const plan = deepCopy(defaultDeployment)
  setValues(plan, values)
  const asked: string[] = []
  const goesOn = async (question: string) => (asked.push(question), !stopAt?.test(question))
  const start: Start = {
    t,
    async confirm(_title, message, okLabel, cancelLabel) {
      const meansToMend = /Do you want to (set|adjust|carry)/.test(message)
      return (await goesOn(`${message} [${okLabel}|${cancelLabel}]`)) !== meansToMend
    },
    confirmWavesDepth: () => goesOn('Depth'),
    testImpedance: () => goesOn('Impedance'),
    confirmDeploymentSummary: () => goesOn('Summary'),
    isReady: () => true,
    onChecked: async () => undefined,
    save: () => goesOn('Save'),
  }
  const takeWrites = () => takeCommands().filter(command => !/^(GET|READ|ID)/.test(command))
  return { simulator, start, asked, takeWrites, run: () => startDeployment(instrument, plan, start) }
}

const allAmiss = 'GETAD RAWPOWER=15.1\nUSER POFF=8.99 HX=1 HY=-2\nREADABSPRESSURE VAL=11\nINST BR=9600'
const ctSensor = { 'instrument.digitalInput': true }
const allFitted = { ...ctSensor, 'instrument.modem.enable': true, led: 'On for 24 hours' }
const questions = [
  /voltage \(15\.1 V\).*\[Yes\|No]/,
  /^Depth/,
  /serial CTD sensor.*\[Ok\|Cancel]/,
  /Do you want to set the pressure offset\? \[Yes\|No]/,
  /currently reads 2\.01 dBar/,
  /HX=1, HY=-2, HZ=0/,
  /^Impedance/,
  /^Summary/,
]
const matching = (patterns: RegExp[]) => patterns.map(pattern => expect.stringMatching(pattern))

test('asks all questions in their order, and only then writes', async () => {
  const { run, asked, takeWrites, simulator } = await prepare(allAmiss, allFitted)
  expect(await run()).toBeInstanceOf(Date)
  expect(asked).toEqual(matching([...questions, /^Save/]))
  expect(takeWrites()).toEqual(matching([/^SETINST,LED="ON24H"$/, /^DEPLOY,TIME=/]))
  await vi.waitUntil(() => simulator.instrument.state === 'measuring')
})

test.each(questions)('a stop at %s is the end, and nothing was written', async question => {
  const { run, asked, takeWrites } = await prepare(allAmiss, allFitted, question)
  expect([await run(), asked.length, takeWrites()]).toEqual([undefined, questions.indexOf(question) + 1, []])
})

test('asks nothing about what is in order', async () => {
  const otherSensor = { ...ctSensor, 'instrument.digitalInputType': 'STM-S' }
  const { run, asked } = await prepare('GETAD RAWPOWER=15\nUSER POFF=9\nREADABSPRESSURE VAL=8.999', otherSensor)
  await run()
  expect(asked).toEqual(matching([/^Depth/, /reads 0\.00 dBar/, /compass/, /^Summary/, /^Save/]))
})

test.each([
  ['', ctSensor, /must be set to 9600.*\[Ok\|]/],
  ['USER POFF=0', { 'application.mainPlan': 'Waves' }, /offset has not been set.*\[Ok\|]/],
])('with "%s" and %o the start ends whatever is answered', async (settings, values, message) => {
  const { run, asked, takeWrites } = await prepare(settings, values)
  expect([await run(), asked.at(-1), takeWrites()]).toEqual([undefined, expect.stringMatching(message), []])
})

test('there is no start without a save, nor when the instrument went during it', async () => {
  const { run, start, takeWrites } = await prepare('', {}, /^Save/)
  expect([await run(), takeWrites()]).toEqual([undefined, ['SETINST,LED="OFF"']])
  start.save = async () => ((start.isReady = () => false), true)
  await expect(run()).rejects.toThrow('no longer connected')
  expect(takeWrites()).toEqual(['SETINST,LED="OFF"'])
})

test.each([
  ['Asia/Kathmandu', '2099-03-01 05:00:00', true, '2099-02-28 23:15:00'],
  ['Asia/Kathmandu', '2099-03-01 05:00:00', false, '2099-03-01 05:00:00'],
  ['Europe/Oslo', '2099-03-29 01:59:59', true, '2099-03-29 00:59:59'],
  ['Europe/Oslo', '2099-03-29 03:00:00', true, '2099-03-29 01:00:00'],
  ['Europe/Oslo', '2099-03-29 03:00:00', false, '2099-03-29 03:00:00'],
])('in %s a start at %s, with UTC %s, is sent as %s', async (zone, time, useUTC, sent) => {
  vi.stubEnv('TZ', zone)
  const { run, takeWrites } = await prepare('', { startNow: false, time, useUTC })
  await run()
  expect(takeWrites().at(-1)).toBe(`DEPLOY,TIME="${sent}"`)
})

test.each([
  [true, '2099-03-29T10:00:00.000Z'],
  [false, '2099-03-29T11:00:00.000Z'],
])('set in winter with UTC %s, the instrument is said to reach noon in summer time at %s', async (useUTC, instant) => {
  vi.stubEnv('TZ', 'Europe/Oslo')
  vi.setSystemTime('2099-03-01T00:00:00Z')
  onTestFinished(() => void vi.useRealTimers())
  const { run } = await prepare('', { startNow: false, time: '2099-03-29 12:00:00', useUTC })
  expect((await run())?.toISOString()).toBe(instant)
})

test('"Start now" names no time to a clock that was not set', async () => {
  vi.stubEnv('TZ', 'Asia/Kolkata')
  const { run, takeWrites } = await prepare('', { syncClock: false })
  await run()
  expect(takeWrites().at(-1)).toBe('DEPLOY')
})

test.each([
  ['Ondrel Profiler 1 MHz', false, '2099-03-01T00:00:00Z', 12],
  ['Welm1000', true, '2099-03-01T00:00:00Z', 6.5],
  ['Pellix Current', false, '2099-02-27T12:00:00Z', 48],
])('the wait of a %s (UTC: %s) whose clock stays at %s is %d hours', async (model, useUTC, clock, hours) => {
  vi.stubEnv('TZ', 'Asia/Kolkata')
  const values = { syncClock: false, startNow: false, time: '2099-03-01 12:00:00', useUTC }
  const { run, simulator } = await prepare('', values, undefined, model)
  simulator.instrument.clock.set(new Date(clock))
  expect(((await run())!.getTime() - Date.now()) / 3_600_000).toBeCloseTo(hours, 1)
})

test.each([
  ['DEPLOY', { dieAfter: 0 }, /complete\. It may have started: connect again to check\.$/],
  ['DEPLOY', { refusal: error() }, /^ERROR$/],
  ['GETCLOCK', { dieAfter: 0 }, /complete$/],
])('only a start command without an answer leaves a doubt: %s, %o', async (at, order, message) => {
  const { run, simulator } = await prepare('', { syncClock: false, startNow: false, time: '2099-03-01 12:00:00' })
  simulator.order({ ...order, at })
  await expect(run()).rejects.toThrow(message)
})

test.each([
  ['', 'no deployment time'],
  ['2020-01-01 00:00:00', 'has passed'],
  ['tomorrow', 'not a valid deployment time'],
  ['2099-03-29 02:30:00', 'not a valid deployment time'],
])('the time "%s" ends the start before it begins', async (time, reason) => {
  vi.stubEnv('TZ', 'Europe/Oslo')
  const { run, asked, takeWrites } = await prepare('', { startNow: false, time })
  await expect(run()).rejects.toThrow(reason)
  expect([asked, takeWrites()]).toEqual([[], []])
})

test.each([
  ['en', -5, '0 seconds'],
  ['en', 86_700, '1 day and 5 minutes'],
  ['en', 176_470, '2 days, 1 hour, and 1 minute'],
  ['de', 176_400, '2 Tagen und 1 Stunde'],
] as const)('in "%s" %d seconds are "%s"', (language, seconds, text) => {
  const translate = createTranslator(planningMessages, language)
  expect(describeTimeToStart(new Date(seconds * 1000), translate, language, new Date(0))).toBe(text)
})
