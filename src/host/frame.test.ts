import { expect, it } from 'vitest'
import { decodeFrames, encodeFrame, MalformedFrame } from '@/host/frame'

it('carries plain data, byte arrays, undefined and errors as they were', () => {
  const whole = new Uint8Array([9, 9, 1, 2, 3, 9])
  const error = Object.assign(new TypeError('no "route"'), { code: 'ENET' })
  const message = {
    args: [whole.subarray(2, 5), undefined, null, 'ø\0', { deep: [new Uint8Array(0)] }, error],
    value: undefined,
  }
  const frame = encodeFrame(message)
  const [first, second] = decodeFrames(new Uint8Array([...encodeFrame('first'), ...frame]))
  const { args } = second as { args: unknown[] }
  expect(first).toBe('first')
  expect(args).toStrictEqual([
    new Uint8Array([1, 2, 3]),
    undefined,
    null,
    'ø\0',
    { deep: [new Uint8Array(0)] },
    args[5],
  ])
  expect(args[5]).toMatchObject({ name: 'TypeError', message: 'no "route"', code: 'ENET' })
  expect((args[0] as Uint8Array).buffer.byteLength).toBe(3)
})

const valid = encodeFrame({ bytes: new Uint8Array(8) })
const changed = (offset: number, value: number) => {
  const frame = valid.slice()
  new DataView(frame.buffer).setUint32(offset, value, true)
  return frame
}

it.each([
  ['a cut frame', valid.subarray(0, -1)],
  ['a frame with more behind it', new Uint8Array([...valid, 0])],
  ['a text beyond the end', changed(0, 0xffffffff)],
  ['more byte arrays than bytes', changed(4, 0xffffffff)],
  ['a byte array beyond the end', changed(8, 9)],
  ['no JSON', new Uint8Array([1, 0, 0, 0, 0, 0, 0, 0, 0x7b])],
  ['no UTF-8', new Uint8Array([1, 0, 0, 0, 0, 0, 0, 0, 0xff])],
  ['a byte array that it does not hold', encodeFrame({ '\0': 3 })],
])('refuses %s', (_, frame) => {
  expect(() => decodeFrames(frame)).toThrow(MalformedFrame)
})
