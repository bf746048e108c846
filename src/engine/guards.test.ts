/*
 * Checks that guarded methods run only in the right state and that the first guard decides which
 * refusal is given. The guards replace the methods on the prototype, so they read the state anew
 * at every call, and changing `value` on one instance is enough to switch between the cases.
 */
import { expect, it } from 'vitest'
import { guardOperations, requireCommandMode, requireConnected, requireMeasurementMode } from '@/engine/guards'

class Instrument {
  isConnected = { value: true }
  eState = { value: 'Command' }
  sent: string[] = []

  async start(plan: string) {
    this.sent.push(plan)
    return true
  }
  async readRemainingTime() {
    return 5
  }
}
guardOperations(Instrument, [requireConnected, requireCommandMode], ['start'])
guardOperations(Instrument, [requireMeasurementMode], ['readRemainingTime'])

it('lets an operation run only while the instrument is connected and in its mode', async () => {
  const instrument = new Instrument()
  await expect(instrument.start('a')).resolves.toBe(true)
  await expect(instrument.readRemainingTime()).rejects.toThrow('Instrument is not in measurement mode')

  instrument.eState.value = 'Measurement'
  // The anchors pin the whole message, so that no other refusal passes for it.
  await expect(instrument.start('b')).rejects.toThrow(/^Instrument is not in command mode$/)
  await expect(instrument.readRemainingTime()).resolves.toBe(5)

  // Both are wrong now: the connection decides first.
  instrument.isConnected.value = false
  await expect(instrument.start('c')).rejects.toThrow(/^Not connected to instrument$/)
  // Plans b and c were refused before the method's first step.
  expect(instrument.sent).toEqual(['a'])
})
