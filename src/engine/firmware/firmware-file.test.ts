import { createHash } from 'node:crypto'
import { describe, expect, it } from 'vitest'
import { parseFwFile } from '@/engine/firmware/firmware-file'

const image = new TextEncoder().encode(':00000001FF\r\n')

function buildContainer({ headerLength = 48, imageLength = image.length } = {}) {
  const payload = Buffer.concat([Buffer.from('board'), image])
  const header = Buffer.alloc(48)
  header.writeUInt16LE(headerLength, 2)
  header.writeUInt32LE(5, 12)
  header.writeUInt32LE(imageLength, 16)
  createHash('md5').update(payload).digest().copy(header, 20)
  return Buffer.concat([header, payload])
}

const parseOrx = (bytes: Buffer<ArrayBuffer>, name = 'x.orx') => parseFwFile(new Blob([bytes]), name, 'orx')

it('reads an image with its digest and the last version in its name', async () => {
  const file = await parseFwFile(new Blob(['abc']), 'Veyra_v1_2.ldr_v10002_8.LDR.txt', 'ldr')
  expect(file).toMatchObject({
    type: 'ldr',
    checksum: 'A9993E364706816ABA3E25717850C26C9CD0D89D',
    bbpVersion: { major: 10002, minor: 8 },
  })
  expect((await parseFwFile(new Blob(['abc']), 'image.ldr', 'ldr')).bbpVersion).toBeUndefined()
  await expect(parseFwFile(new Blob([]), 'x.bin', 'bin')).rejects.toThrow('Unknown file type')
})

describe('container', () => {
  it('gives itself and the image in it', async () => {
    const bytes = buildContainer()
    const { orxFile, ldrFile } = await parseOrx(bytes, 'SEC_v3_17_BBP_v10002_8.orx')
    expect(orxFile).toMatchObject({ type: 'orx', fileOk: true, secVersion: { major: 3, minor: 17 } })
    expect(orxFile.checksum).toBe(bytes.subarray(20, 36).toString('hex'))
    expect(orxFile.data).toHaveLength(bytes.length)
    expect(ldrFile).toMatchObject({ type: 'ldr', fileOk: true, bbpVersion: { major: 10002, minor: 8 } })
    expect(ldrFile.data).toEqual(image)
  })

  it('tells of one changed byte in both records', async () => {
    const bytes = buildContainer()
    bytes[bytes.length - 1] ^= 1
    const { orxFile, ldrFile } = await parseOrx(bytes)
    expect([orxFile.fileOk, ldrFile.fileOk]).toEqual([false, false])
  })

  it('cuts what lies behind the end and refuses half a header', async () => {
    expect((await parseOrx(buildContainer({ imageLength: 9999 }))).ldrFile.data).toEqual(image)
    const empty = await parseOrx(buildContainer({ headerLength: 9999 }))
    expect([empty.ldrFile.data.length, empty.ldrFile.fileOk]).toEqual([0, false])
    await expect(parseOrx(buildContainer().subarray(0, 19) as Buffer<ArrayBuffer>)).rejects.toThrow(RangeError)
  })
})
