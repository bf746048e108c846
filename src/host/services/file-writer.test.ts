/*
 * Exercises the file writer service on real files in a temporary folder made anew for each test.
 * Operations are called by name, and since handles count from 1 in a new service, the tests write
 * 1 or 2 where the order of opening is known. A call marked void is left running on purpose: what
 * follows must wait for it. Results are read back from the disk, in some tests with the folder's
 * listing, so that a leftover file fails them too.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { chmod, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { crc32, inflateRawSync } from 'node:zlib'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { DeflatedPiece } from '@/host/protocol'
import { createFileWriterService } from '@/host/services/file-writer'
import { joinFileName } from '@/host/services/output-file'
import { runService } from '@/host/services/test-service'

let folder: string
beforeEach(async () => (folder = await mkdtemp(join(tmpdir(), 'writer-'))))
afterEach(() => rm(folder, { recursive: true }))

it('writes in order, empties existing files and never uses a handle twice', async () => {
  const path = join(folder, 'a.dat')
  await writeFile(path, 'something older and longer')
  const writer = runService(createFileWriterService)
  expect(await writer.call('open', path)).toBe(1)
  expect(await writer.call('openInDirectory', folder, '/DATA/../b.dat')).toBe(2)

  // The nines lie outside the views written first, so they would show up in a.dat if the whole
  // buffer behind a view were written.
  const whole = new Uint8Array([9, 1, 2, 3, 9])
  void writer.call('write', 1, whole.subarray(1, 3))
  await writer.call('write', 1, whole.subarray(3, 4))
  await writer.call('close', 1)
  // The first close took the handle out of the map, so this one finds no entry and resolves
  // without ending anything.
  await writer.call('close', 1)
  expect([...(await readFile(path))]).toEqual([1, 2, 3])
  await expect(writer.call('write', 1, whole)).rejects.toThrow('Recording file is not open')
  expect(await writer.call('open', path)).toBe(3)

  void writer.call('write', 2, whole)
  // Ends handle 2 by an abort, but only after its pending write. Dropping a file that was opened
  // in place leaves its bytes there, unlike a replacement.
  await writer.dispose()
  expect([...(await readFile(join(folder, 'b.dat')))]).toEqual([...whole])
})

it('writes compressed pieces in their order, as one stream', async () => {
  const writer = runService(createFileWriterService)
  const handle = await writer.call('open', join(folder, 'stream'))
  // The first takes longer than all others together.
  const texts = [1e6, 5, 0, 1000].map(length => Buffer.from(Uint8Array.from({ length }, (_, i) => (i * i) % 251)))
  const pieces = await Promise.all(texts.map(text => writer.call('writeDeflated', handle, text)))
  // Each piece ends with a full flush, which leaves the stream open. These two bytes are an empty
  // last block, without which inflateRawSync would throw. They are also the 2 taken off the
  // stream's length below.
  await writer.call('write', handle, Uint8Array.of(3, 0))
  await writer.call('close', handle)

  const stream = await readFile(join(folder, 'stream'))
  expect(inflateRawSync(stream).equals(Buffer.concat(texts))).toBe(true)
  const sizes = (pieces as DeflatedPiece[]).map(({ deflatedSize }) => deflatedSize)
  expect(sizes.reduce((sum, size) => sum + size)).toBe(stream.length - 2)
  expect(pieces).toMatchObject(texts.map(text => ({ size: text.length, crc32: crc32(text) })))
})

it.each([
  ['close', 'new'],
  ['abort', 'old'],
  ['the end of the page', 'old'],
  ['close after a failed write', 'old'],
])('replaces a file only by a whole one: %s', async (ending, content) => {
  const path = join(folder, 'plan.deploy')
  await writeFile(path, 'old')
  const writer = runService(createFileWriterService)
  await writer.call('openReplacement', path)
  await writer.call('write', 1, Buffer.from('new'))
  expect(await readFile(path, 'utf8')).toBe('old')

  if (ending === 'the end of the page') await writer.dispose()
  else if (ending === 'close after a failed write') {
    // The missing bytes make the write fail, and the entry remembers that failure. The close after
    // it then aborts and throws the same failure, so the old content stays.
    await expect(writer.call('write', 1, undefined)).rejects.toThrow()
    await expect(writer.call('close', 1)).rejects.toThrow()
  } else await writer.call(ending, 1)
  expect(await readFile(path, 'utf8')).toBe(content)
  expect(await readdir(folder)).toEqual(['plan.deploy'])
})

it('gives a replacement the mode of the file before it', async () => {
  const path = join(folder, 'shared')
  await writeFile(path, 'old')
  // The umask cuts the mode of a newly created file, but not that of chmod, so only this makes
  // 0o666 certain.
  await chmod(path, 0o666)
  const writer = runService(createFileWriterService)
  await writer.call('close', await writer.call('openReplacement', path))
  expect((await stat(path)).mode & 0o777).toBe(0o666)
})

it.each(['the end of the page', 'an abort just before that', 'a failed write'])(
  'keeps a named part, in place of no other file: %s',
  async ending => {
    // The second name is the one the part would get, which forces the " (2)" expected at the end.
    for (const name of ['A.odl', 'A.0-3.odl']) await writeFile(join(folder, name), 'old')
    const writer = runService(createFileWriterService)
    for (const name of ['A', 'empty']) {
      const handle = await writer.call('openReplacementInDirectory', folder, `${name}.odl`)
      await writer.call('namePart', handle, `${name}.0-`, '.odl')
    }
    // Nothing was written to handle 2, so it must leave no part, although it has a part name.
    await writer.call('abort', 2)
    await writer.call('write', 1, Buffer.from('new'))

    // The abort takes handle 1 out of the map at once, so dispose finds no file to end and has to
    // wait for this one through the chain of endings.
    if (ending === 'an abort just before that') void writer.call('abort', 1)
    else if (ending === 'a failed write') {
      // The second write has good bytes and must fail all the same: after a failure a replacement
      // takes nothing more, or "more" would follow a gap.
      for (const bytes of [undefined, Buffer.from('more')])
        await expect(writer.call('write', 1, bytes)).rejects.toThrow()
    }
    await writer.dispose()
    const found = readdirSync(folder).map(name => [name, readFileSync(join(folder, name), 'utf8')])
    expect(Object.fromEntries(found)).toEqual({ 'A.odl': 'old', 'A.0-3.odl': 'old', 'A.0-3 (2).odl': 'new' })
  },
)

it('keeps no file open that was still being opened when the page went', async () => {
  const writer = runService(createFileWriterService)
  const opening = writer.call('open', join(folder, 'late.dat'))
  // The file isn't in the map yet, so dispose can't end it. The opening itself notices afterwards
  // that the service is disposed, drops its output and throws.
  await writer.dispose()
  await expect(opening).rejects.toThrow('The page that opened the file is gone')
})

it.runIf(existsSync('/dev/full'))('reports a full disk', async () => {
  const writer = runService(createFileWriterService)
  // On Linux a write to this device fails as if the disk were full. The code has to survive in the
  // error, not just a message.
  await writer.call('open', '/dev/full')
  await expect(writer.call('write', 1, new Uint8Array(10))).rejects.toMatchObject({ code: 'ENOSPC' })
  await writer.dispose()
})

it('puts a name from an instrument into the chosen folder only', () => {
  for (const name of ['x.dat', '/x.dat', '../../x.dat', 'C:\\data\\x.dat', 'a/x.dat/']) {
    expect(joinFileName('/chosen', name)).toBe('/chosen/x.dat')
  }
  // Here no usable last part is left: it is empty or "..", which would lead out of the folder.
  for (const name of ['', '..', 'a/..', '/']) expect(() => joinFileName('/chosen', name)).toThrow('is not a file name')
})
