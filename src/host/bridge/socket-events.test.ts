/*
 * Checks the order in which socket events reach their listeners, with data held back and without.
 * Emits are synchronous, but held events are delivered in a microtask, so the first test has to
 * yield once.
 */
import { expect, it } from 'vitest'
import { createSocketEvents } from '@/host/bridge/socket-events'

it('holds data back until somebody listens, and what follows behind it', async () => {
  const events = createSocketEvents('data')
  const seen: unknown[] = []
  events.once('connect', () => seen.push('connect'))
  events.emit('connect')
  events.emit('connect')
  events.emit('data', 1)
  events.emit('end')
  expect(seen).toEqual(['connect'])

  events.on('data', (value: number) => seen.push(value))
  events.emit('data', 2)
  events.on('end', () => seen.push('end'))
  // Held by now are data 1, end and data 2. The microtask queued by the data listener delivers
  // them in that order, and 3 then goes straight through.
  await Promise.resolve()
  events.emit('data', 3)
  expect(seen).toEqual(['connect', 1, 'end', 2, 3])
})

it('delivers a failure at once when no data waits', () => {
  const events = createSocketEvents('data')
  const seen: unknown[] = []
  const listener = (error: string) => seen.push(error)
  events.on('error', listener)
  events.emit('error', 'refused')
  events.off('error', listener)
  events.on('error', () => {})
  events.emit('error', 'again')
  expect(seen).toEqual(['refused'])
})
