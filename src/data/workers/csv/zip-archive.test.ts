/*
 * Opens an entry on a fake output that writes nothing and merely reports sizes, so that closing it
 * meets the 4 GB limit without that much data.
 */
import { expect, test } from 'vitest'
import { ZipWriter } from './zip-archive'

test.each([
  ['more text than its size can tell', { size: 2 ** 32, deflatedSize: 10 }],
  ['more bytes than its offsets can tell', { size: 10, deflatedSize: 2 ** 32 }],
])('an archive refuses %s', async (_, sizes) => {
  const doNothing = async () => {}
  const flush = async () => [{ ...sizes, crc32: 0 }]
  const archive = new ZipWriter({ write: doNothing, writeDeflated: doNothing, flush, close: doNothing })
  const entry = await archive.openEntry('a.csv')
  await expect(entry.close()).rejects.toThrow('at most 4 GB')
})
