import { ref } from 'vue'
import type { Translate } from '@/i18n/messages'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { UserSettingsSource } from '@/instruments/objects/read-outs'
import type { InductiveModemImpedance } from '../document/deployment'

interface ImpedanceTestUser {
  t: Translate
  /** True for another reading. */
  askRetry(message: string): Promise<boolean>
  /** The closed coupler read well. */
  onPassed(result: InductiveModemImpedance): void
  onGivenUp(): void
}

/** An open coupler must read badly, or the harness is broken. */
const couplerTests = {
  open: { expected: 'BAD', failed: 'imImpedanceOpenTestFailed', status: 'OpenTestStatus', z: 'OpenTestZ' },
  closed: { expected: 'GOOD', failed: 'imImpedanceClosedTestFailed', status: 'ClosedTestStatus', z: 'ClosedTestZ' },
} as const
type Coupler = keyof typeof couplerTests

/**
 * Tests cable and coupler of an inductive modem: first with the coupler open, which may be skipped or fail, then with
 * it closed, which must pass.
 */
export function createImpedanceTest(instrument: UserSettingsSource, user: ImpedanceTestUser) {
  const phase = ref<Coupler | 'done' | 'abort'>('open')
  const isReading = ref(false)
  const result = { OpenTestStatus: 'UNKNOWN', OpenTestZ: 0, ClosedTestStatus: 'UNKNOWN', ClosedTestZ: 0 }
  let isRunning = false

  return { phase, isReading, start, cancel }

  async function start(): Promise<void> {
    const coupler = phase.value
    if (isRunning || coupler === 'done' || coupler === 'abort') return
    isRunning = true
    try {
      const isPassed = await readUntilDecided(coupler)
      if (coupler === 'open') phase.value = 'closed'
      else end(isPassed)
    } catch (failure) {
      reportFailure(failure, LogMap.COMMAND_ERROR, undefined, false)
    } finally {
      isRunning = false
    }
  }

  function cancel(): void {
    if (isRunning) return
    if (phase.value === 'open') phase.value = 'closed'
    else if (phase.value === 'closed') end(false)
  }

  function end(isPassed: boolean) {
    phase.value = isPassed ? 'done' : 'abort'
    if (isPassed) user.onPassed(result)
    else user.onGivenUp()
  }

  async function readUntilDecided(coupler: Coupler): Promise<boolean> {
    const test = couplerTests[coupler]
    for (;;) {
      const { status = 'UNKNOWN', z = 0 } = await read(coupler)
      result[test.status] = status
      result[test.z] = z
      if (status === test.expected) return true
      const message = `${user.t(`planningContent.${test.failed}`)} (Status = ${status}, Z = ${z})`
      if (!(await user.askRetry(message))) return false
    }
  }

  async function read(coupler: Coupler): Promise<{ status?: string; z?: number }> {
    if (!instrument.protocol) throw new Error('Protocol is undefined')
    isReading.value = true
    try {
      const reply = await instrument.executeCommand(instrument.protocol.readImpedanceCableCouplerTest())
      console.log(`IMM ${coupler} test: `, reply)
      return (Array.isArray(reply) ? reply[0] : reply) ?? {}
    } finally {
      isReading.value = false
    }
  }
}
