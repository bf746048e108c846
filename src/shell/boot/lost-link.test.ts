// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { logger } from '@/instruments/logging/logger'
import { useAppStore } from '@/instruments/stores/app-store'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { reportLostLinks } from './lost-link'

it('tells of a lost link, but of no end that the user knows about', () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  setActivePinia(createPinia())
  const appStore = useAppStore()
  const { device } = useConnectionStore()
  // Spied on before reportLostLinks runs, so that the registration made there is recorded.
  const listen = vi.spyOn(device, 'addEventListener')
  const told: string[] = []
  logger.addEventListener('notify', ({ type, message }) => void told.push(`${type}: ${message}`))
  reportLostLinks()
  // The second argument of the latest registration is the listener itself, which the test then
  // calls directly, without any event of the device.
  const end = listen.mock.lastCall?.[1] as (ending: string) => void

  end('Instrument disconnected by user')
  // This ending isn't the user's, so the flag alone keeps it quiet: the same text is told once the
  // flag is cleared.
  appStore.isUpdatingFw = true
  end('Instrument disconnected by it self')
  expect(told).toEqual([])

  appStore.isUpdatingFw = false
  end('Instrument disconnected by it self')
  expect(told).toEqual([expect.stringMatching(/^negative: The connection to the instrument was lost/)])
})
