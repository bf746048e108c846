// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import type { Instrument } from '@/instruments/objects/class-lookup'
import { readLogItems } from './connected-instrument'

it('asks an instrument for its log only when its stream has ended', async () => {
  setActivePinia(createPinia())
  const [isStreaming, readLog] = [ref(true), vi.fn(async () => ['Power on'])]
  const instrument = { isVirtual: false, isStreaming, readLog } as unknown as Instrument
  await expect(readLogItems(instrument, 'SYS')).rejects.toThrow('streaming')
  expect(readLog).not.toHaveBeenCalled()
  isStreaming.value = false
  expect(await readLogItems(instrument, 'SYS')).toEqual(['Power on'])
})
