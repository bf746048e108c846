import { expect, test, vi } from 'vitest'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { UserSettingsSource } from '@/instruments/objects/read-outs'
import { createImpedanceTest } from './coupler-check'

vi.mock('@/instruments/logging/report-failure')
vi.spyOn(console, 'log').mockImplementation(() => undefined)

const [bad, good] = [
  { status: 'BAD', z: 4 },
  { status: 'GOOD', z: 180 },
]

function prepare(replies: unknown[], retries: boolean[] = []) {
  const events: string[] = []
  const instrument = {
    protocol: { readImpedanceCableCouplerTest: () => ({}) },
    async executeCommand() {
      const reply = replies.shift()
      if (reply instanceof Error) throw reply
      return reply
    },
  } as unknown as UserSettingsSource
  const check = createImpedanceTest(instrument, {
    t: key => key.replace('planningContent.imImpedance', ''),
    askRetry: async message => (events.push(message), retries.shift()!),
    onPassed: result => events.push(Object.values(result).join(' ')),
    onGivenUp: () => events.push('given up'),
  })
  return { check, events }
}

test.each<[('start' | 'cancel')[], unknown[], boolean[], string[]]>([
  [['start', 'start'], [bad, [good, bad]], [], ['BAD 4 GOOD 180']],
  [['cancel', 'start'], [good], [], ['UNKNOWN 0 GOOD 180']],
  [['cancel', 'cancel'], [], [], ['given up']],
  [['start', 'start'], [good, good], [false], ['OpenTestFailed (Status = GOOD, Z = 180)', 'GOOD 180 GOOD 180']],
  [['cancel', 'start'], [{}, good], [true], ['ClosedTestFailed (Status = UNKNOWN, Z = 0)', 'UNKNOWN 0 GOOD 180']],
  [['cancel', 'start'], [bad], [false], ['ClosedTestFailed (Status = BAD, Z = 4)', 'given up']],
])('the buttons %o with the readings %j and the retries %o', async (buttons, replies, retries, expected) => {
  const { check, events } = prepare(replies, retries)
  for (const button of buttons) await check[button]()
  expect(events).toEqual(expected)
})

test('a reading that fails is logged in silence, and can be tried again', async () => {
  const failure = new Error('Timed out')
  const { check } = prepare([failure, bad])
  await check.start()
  expect([check.phase.value, check.isReading.value]).toEqual(['open', false])
  expect(reportFailure).toHaveBeenCalledWith(failure, 1051, undefined, false)
  await check.start()
  expect(check.phase.value).toBe('closed')
})

test('the buttons do nothing while a reading runs', async () => {
  const replies = [bad, good]
  const { check, events } = prepare(replies)
  await Promise.all([check.start(), check.start(), check.cancel(), check.cancel()])
  expect([check.phase.value, replies, events]).toEqual(['closed', [good], []])
})
