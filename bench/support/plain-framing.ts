import type { Page } from 'playwright-core'

/** Source of a function for the page: goes from header to header of a sound recording, and sums each record's words. */
const frameFile = `async file => {
  const chunkBytes = 256 * 1024
  const start = performance.now()
  const reader = file.stream().getReader({ mode: 'byob' })
  const bytes = new Uint8Array(2 * chunkBytes)
  const view = new DataView(bytes.buffer)
  /** Gives where the first record begins that is not whole yet. */
  function checkRecords(length) {
    let record = 0
    while (record + 10 <= length) {
      const end = record + 10 + view.getUint16(record + 4, true)
      if (end > length) break
      let sum = 0xb58c
      let at = record + 10
      for (; at + 1 < end; at += 2) sum += view.getUint16(at, true)
      if (at < end) sum += bytes[at] << 8
      if ((sum & 0xffff) !== view.getUint16(record + 6, true)) throw new Error('Plain framing met a wrong checksum')
      record = end
    }
    return record
  }
  for (let buffer = new ArrayBuffer(chunkBytes), length = 0; ; ) {
    const { done, value } = await reader.read(new Uint8Array(buffer))
    if (done) return performance.now() - start
    buffer = value.buffer
    bytes.set(value, length)
    length += value.length
    const checked = checkRecords(length)
    bytes.copyWithin(0, checked, length)
    length -= checked
  }
}`

/** The ms that the page needs to read a recording and check its records, without one object: what no scan can beat. */
export async function measurePlainFraming(page: Page, path: string): Promise<number> {
  await page.evaluate(
    `void document.body.append(Object.assign(document.createElement('input'), { type: 'file', id: 'plain' }))`,
  )
  await page.locator('#plain').setInputFiles(path)
  return page.evaluate<number>(`{
    const input = document.getElementById('plain')
    input.remove()
    ;(${frameFile})(input.files[0])
  }`)
}
