// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import type { Instrument } from '@/instruments/objects/class-lookup'
import { readLogItems } from './connected-instrument'

it('asks an instrument for its log only when it takes commands', async () => {
  setActivePinia(createPinia())
  const [readiness, readLog] = [ref('streaming'), vi.fn(async () => ['Power on'])]
  // The test changes this one `readiness` ref between calls, since the obstacle is looked up anew
  // each time.
  const instrument = { isVirtual: false, readiness, readLog } as unknown as Instrument
  await expect(readLogItems(instrument, 'SYS')).rejects.toThrow('streaming')
  readiness.value = 'deployed'
  await expect(readLogItems(instrument, 'SYS')).rejects.toThrow('deployed')
  // The mock would have answered in any state, so both refusals must have come before the
  // instrument was asked.
  expect(readLog).not.toHaveBeenCalled()
  readiness.value = 'ready'
  expect(await readLogItems(instrument, 'SYS')).toEqual(['Power on'])
})
