/*
 * Checks how an Orvex record takes a byte array apart into header fields, two checksums, validity
 * and data bytes of its own. The damage cases start from a sound record by `frame`, change one
 * thing and compare which checks still hold. Construction has to succeed for cut or nonsensical
 * bytes too, so the verdict is read from the getters afterwards.
 */
import { describe, expect, test } from 'vitest'
import { OrvexDataRecord, record } from '.'
import { frame } from './test-frame'

class Probe extends record(OrvexDataRecord, {}, { className: 'Probe', idLabels: { 0x15: 'Probe', 35: 'Raw' } }) {}

describe('OrvexDataRecord', () => {
  test('reads a 10-byte header', () => {
    const probe = new Probe(frame(0x15, [1, 2, 3]))
    expect(probe).toMatchObject({ isValid: true, size: 13, dataSize: 3, id: 0x15, family: 0x30, isValidHeader: true })
    // 0xb58c + 0x0201 + 0x0300
    expect(probe.dataCheckSumCalculated).toBe(0xba8d)
    expect([...probe.rawData]).toEqual([1, 2, 3])
  })

  test('takes 32 bits of size from a 12-byte header of a raw echo only', () => {
    const header = (id: number) => Uint8Array.of(0xa5, 12, id, 0x10, 0, 0, 0, 1, 0, 0, 0, 0)
    expect(OrvexDataRecord.getDataSize(header(35))).toBe(16777216)
    expect(OrvexDataRecord.getDataSize(header(0x15))).toBe(0)
    // 70000 is 1 * 65536 + 4464, so the declared size matches the bytes only if header byte 6
    // counts too.
    expect(new Probe(frame(35, new Uint8Array(70000), 12))).toMatchObject({ isValid: true, size: 70012 })
  })

  // An added 1 changes the data sum. An added 0 leaves it alone, so there only the comparison of
  // the declared size with the byte count fails.
  test.each([
    ['a changed data byte', (b: number[]) => b.with(-1, 9), { headerCheckSumOk: true, dataCheckSumOk: false }],
    ['a changed header byte', (b: number[]) => b.with(3, 9), { headerCheckSumOk: false, dataCheckSumOk: true }],
    ['a byte too many', (b: number[]) => [...b, 1], { headerCheckSumOk: true, dataCheckSumOk: false }],
    ['a zero byte too many', (b: number[]) => [...b, 0], { checkSumOk: true }],
    ['a foreign id', () => [...frame(0x16, [1, 2])], { checkSumOk: true, isValidHeader: false, label: 'Probe' }],
  ])('is invalid with %s', (_case, damage, expected) => {
    const probe = new Probe(Uint8Array.from(damage([...frame(0x15, [1, 2])])))
    expect(probe).toMatchObject({ isValid: false, ...expected })
  })

  test('is invalid, but can be made, from any bytes', () => {
    const whole = frame(0x15, [1, 2, 3, 4])
    for (let length = 0; length < whole.length; length++) {
      expect(new Probe(whole.subarray(0, length)).isValid).toBe(false)
    }
    // Sizes 0 and 1 leave no room for a header checksum, which is then NaN; 13 exceeds the longest
    // header of 12, and 255 the 14 bytes present.
    for (const headerSize of [0, 1, 2, 3, 4, 13, 255]) {
      const probe = new Probe(whole.slice().fill(headerSize, 1, 2))
      expect([probe.isValid, probe.isValidHeader, probe.checkSumOk]).toEqual([false, false, false])
    }
  })

  test('owns its bytes', () => {
    const bytes = frame(0x15, [1, 2])
    const probe = new Probe(bytes)
    bytes.fill(0)
    expect([...probe.rawData, probe.id]).toEqual([1, 2, 0x15])
  })
})
