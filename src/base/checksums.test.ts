/*
 * Checks the word checksum and both CRCs against fixed values, and against each other where a
 * result can be reached in two ways. The word checksum is also compared with a plain byte-by-byte
 * sum, since its speed depends on address and length. Chunked and joined results must equal those
 * of the whole data.
 */
import { describe, expect, it } from 'vitest'
import { crc16, crc32, crc32OfJson, joinCrc32, wordChecksum } from '@/base/checksums'

const ascii = (text: string) => new TextEncoder().encode(text)

describe('wordChecksum', () => {
  // For 'abc' the words are 0x6261 and 0x6300; added to the start value 0xb58c they make 0x17aed,
  // of which 16 bits remain.
  it.each([
    ['', 0xb58c],
    ['abc', 0x7aed],
  ])('of "%s"', (text, expected) => expect(wordChecksum(ascii(text))).toBe(expected))

  it('stays within 16 bits after an odd last byte', () => expect(wordChecksum(Uint8Array.of(0xff))).toBe(0xb48c))

  it('is the same at every address and length, whole or in even chunks', () => {
    const buffer = Uint8Array.from({ length: 300 }, (_, i) => (i * 151 + (i >> 3) * 89 + 200) & 0xff)
    // Four starts cover each position within a 32-bit number, odd ones included, where the bytes
    // of a word are swapped.
    for (let start = 0; start < 4; start++) {
      for (let length = 0; length < 90; length++) {
        const bytes = buffer.subarray(start, start + length)
        let expected = 0xb58c
        for (let i = 0; i < length; i += 2) {
          expected += i + 1 < length ? bytes[i] + bytes[i + 1] * 256 : bytes[i] * 256
        }
        const where = `start ${start}, length ${length}`
        expect(wordChecksum(bytes), where).toBe(expected % 65536)
        expect(wordChecksum(bytes.subarray(6), wordChecksum(bytes.subarray(0, 6))), where).toBe(expected % 65536)
        // A copy of its own follows, so that the view of the former buffer must give way.
        expect(wordChecksum(bytes.slice()), where).toBe(expected % 65536)
      }
    }
  })
})

it('gives the published check values of both CRCs', () => {
  expect(crc16(ascii('123456789'))).toBe(0x31c3)
  expect(crc16(ascii('56789'), crc16(ascii('1234')))).toBe(0x31c3)
  expect(crc32('123456789')).toBe(0xcbf43926)
  // The view begins at offset 1 of its buffer, so ignoring the offset would bring in the x.
  expect(crc32(ascii('x123456789x').subarray(1, -1))).toBe(0xcbf43926)
  expect(crc32([])).toBe(0)
  expect(joinCrc32(crc32('1234'), crc32('56789'), 5)).toBe(0xcbf43926)
  expect(crc32('Trøndelag')).toBe(crc32(ascii('Trøndelag').buffer))
})

it('checks an object by its JSON text, member order included', () => {
  expect(crc32OfJson({ a: 1, b: 'x' })).toBe(crc32('{"a":1,"b":"x"}'))
  expect(crc32OfJson({ b: 'x', a: 1 })).not.toBe(crc32OfJson({ a: 1, b: 'x' }))
})
