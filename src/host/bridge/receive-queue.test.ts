/*
 * Checks how the receive queue hands bytes, errors and ends to readers that come one after
 * another. Both tests use a single queue for several streams, so each part relies on the state
 * that the one before left behind. Pushes are synchronous and reads are awaited.
 */
import { expect, it } from 'vitest'
import { createReceiveQueue } from '@/host/bridge/receive-queue'

const bytes = (...values: number[]) => Uint8Array.from(values)

it('gives a slow reader everything up to the gap, then the error, and the next stream what follows', async () => {
  const queue = createReceiveQueue(4)
  let endCount = 0
  const reader = queue.createStream(() => endCount++).getReader()
  queue.push(bytes(1, 2))
  queue.push(bytes(3))
  // Three of the four bytes are in use, so two more would make five: the whole chunk is dropped
  // and the overrun is noted.
  queue.push(bytes(4, 5))
  queue.push(bytes(6))
  expect((await reader.read()).value).toEqual(bytes(1, 2, 3))
  await expect(reader.read()).rejects.toThrow('Buffer overrun')
  expect(endCount).toBe(1)

  const next = queue.createStream(() => {}).getReader()
  // The read starts before the push, so this covers the path where a waiting pull has to be woken.
  const reading = next.read()
  queue.push(bytes(7))
  expect((await reading).value).toEqual(bytes(7))
})

it('ends a waiting reader on cancel and on close, and hands out the rest before a loss', async () => {
  const queue = createReceiveQueue(100)
  const cancelled = queue.createStream(() => {}).getReader()
  const waiting = cancelled.read()
  await cancelled.cancel()
  expect((await waiting).done).toBe(true)

  const reader = queue.createStream(() => {}).getReader()
  queue.push(bytes(1))
  queue.fail(new Error('pulled'))
  expect((await reader.read()).value).toEqual(bytes(1))
  await expect(reader.read()).rejects.toThrow('pulled')

  const closed = queue.createStream(() => {}).getReader()
  const last = closed.read()
  queue.end()
  expect((await last).done).toBe(true)
})
