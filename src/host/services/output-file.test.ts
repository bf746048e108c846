import { mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { skipWaiting } from '@/engine/link/test-channel'
import { openReplacement } from '@/host/services/output-file'

vi.mock('node:fs/promises', async load => {
  const files = await load<typeof import('node:fs/promises')>()
  return { ...files, rename: vi.fn(files.rename) }
})

let folder: string
beforeEach(async () => (folder = await mkdtemp(join(tmpdir(), 'output-'))))
afterEach(() => rm(folder, { recursive: true }))

it.each([
  ['for a moment', 3, { 'table.csv': 'new' }],
  ['for good', Infinity, { 'table.csv': 'old', 'table (2).csv': 'new' }],
])('loses no finished file to a program that holds the old one %s', async (_, refusals, expected) => {
  const path = join(folder, 'table.csv')
  await writeFile(path, 'old')
  const { rename: reallyRename } = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  let attempts = 0
  vi.mocked(rename).mockImplementation(async (from, to) => {
    if (to === path && ++attempts <= refusals) throw Object.assign(new Error('Held'), { code: 'EBUSY' })
    await reallyRename(from, to)
  })
  const { file, keep } = await openReplacement(path)
  await file.write('new')
  skipWaiting()
  if (refusals === Infinity) await expect(keep()).rejects.toThrow('The new one is "table (2).csv"')
  else await keep()
  const names = await readdir(folder)
  const found = names.map(async name => [name, await readFile(join(folder, name), 'utf8')])
  expect(Object.fromEntries(await Promise.all(found))).toEqual(expected)
})
