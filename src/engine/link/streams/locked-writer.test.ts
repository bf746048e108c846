import { expect, test } from 'vitest'
import { createLockedWriter, underLock } from './locked-writer'

const bytes = Uint8Array.of(1, 2)

test('only the holder writes while the lock is held, and waiting holders come in order', async () => {
  const written: Uint8Array[] = []
  const writer = createLockedWriter(() => new WritableStream({ write: chunk => void written.push(chunk) }))
  const first = await writer.acquireLock()
  const order: string[] = []
  const others = ['b', 'c'].map(name => underLock(writer, undefined, async () => order.push(name)))

  await expect(writer.write(bytes)).rejects.toThrow(`The writer is locked by ${first}`)
  await writer.write(bytes, first)
  expect(written).toEqual([bytes])
  expect(() => writer.releaseLock(first + 5)).toThrow(`The writer is locked by ${first}`)
  writer.releaseLock(first)
  await Promise.all(others)
  expect(order).toEqual(['b', 'c'])

  expect(() => writer.releaseLock(first)).toThrow('The writer is locked by 3')
  expect(() => writer.releaseLock(3)).toThrow('The writer is not locked')
  await writer.write(bytes)
  writer.dispose()
  await expect(writer.write(bytes)).rejects.toThrow('Writer not defined, or streams not started')
})

test('a write that its sink never takes ends with the writer', async () => {
  const writer = createLockedWriter(() => new WritableStream({ write: () => new Promise(() => {}) }))
  const blocked = underLock(writer, undefined, lockId => writer.write(bytes, lockId))
  setTimeout(() => writer.dispose(), 5)
  await expect(blocked).rejects.toThrow('Writer not defined')
})
