/*
 * Holds the byte layout, the refusals, the choice of number kinds, the accumulator and the
 * cleaning of texts to fixed results. Layouts are compared as hex, so a shifted tag or a missing
 * padding shows at its place. The cases that must fail start from one valid array and change it
 * through a copy, so they don't influence each other.
 */
import { expect, test, vi } from 'vitest'
import { buildNumericMatrix, buildStructHeader, bytesOf } from './mat-elements'
import { flattenSensorConfig, sanitizeMatText } from './mat-struct-builder'
import { MatClass, MatDataType, type MatArray } from './mat-types'
import { createMatHeader, createMatWriter } from './mat-writer'
import { chooseKind, pickNumericType, widenKind } from './numeric-kinds'
import { createValueAccumulator } from './value-accumulator'

/**
 * Blocks of eight bytes, the alignment of the format; the lookahead keeps a blank from the end.
 */
const hex = (bytes: Uint8Array) =>
  Buffer.from(bytes)
    .toString('hex')
    .replace(/.{16}(?!$)/g, '$& ')
const seven: MatArray = {
  name: 'seven',
  dataType: MatDataType.miUINT8,
  numElements: 1,
  dimension: [1, 1],
  realData: Uint8Array.of(7),
  isComplex: false,
}

test('lays out arrays, structs and the header', () => {
  // 0x38 is 56: 16 each for flags, dimensions and name, and 8 for the value, which sits inside its
  // small tag.
  expect(hex(buildNumericMatrix(seven, false))).toBe(
    '0e00000038000000 0600000008000000 0900000000000000 0500000008000000 0100000001000000 0100000005000000 736576656e000000 0200010007000000',
  )
  const one = bytesOf(Float32Array.of(1))
  // 56 again: the name is empty as a field and takes 8, and the two parts take 8 each. 07 08 is
  // the class of singles with the complex bit.
  expect(
    hex(
      buildNumericMatrix(
        { ...seven, dataType: MatDataType.miSINGLE, realData: one, imaginaryData: one, isComplex: true },
        true,
      ),
    ),
  ).toBe(
    '0e00000038000000 0600000008000000 0708000000000000 0500000008000000 0100000001000000 0100000000000000 070004000000803f 070004000000803f',
  )
  // The name of 70 letters must be cut with exactly one warning, which is counted instead of
  // printed.
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const { matrixHeader } = buildStructHeader(
    'config',
    2,
    8,
    [1, 1],
    ['a'.repeat(63), 'b'.repeat(70)],
    MatClass.mxSTRUCT_CLASS,
  )
  // 200 bytes: 8 of tag, 16 each for flags, dimensions and name, 8 for the slot length, 8 + 128
  // for the names. The tag also says 200: 192 behind it and 8 announced for the fields. The last
  // slot ends in a `b` and its zero.
  expect([matrixHeader.length, matrixHeader[4], ...matrixHeader.subarray(-2), warn.mock.calls.length]).toEqual([
    200, 200, 98, 0, 1,
  ])
  // The longest text ends at byte 116; then come eight zeros, the version and the letters IM.
  expect(hex(createMatHeader('x'.repeat(116)).subarray(112))).toBe('7878787800000000 000000000001494d')
  expect(() => createMatHeader('x'.repeat(117))).toThrow('is now 117')
})

// Dimension [1] still multiplies to one element, so it passes the size check and reaches the one
// for two dimensions.
test.each<[Partial<MatArray>, string]>([
  [{ realData: new Uint8Array(0) }, 'must contain data array'],
  [{ isComplex: true }, 'must contain imaginary data array'],
  [{ isComplex: true, imaginaryData: new Uint8Array(2) }, 'must be same length'],
  [{ dimension: [1, 2] }, 'Dimension data does not equals data size'],
  [{ dimension: [1] }, 'Dimension must be at least 2'],
  [{ dataType: 8 as MatDataType }, 'Unsupported data type'],
])('refuses %o', (change, message) => {
  expect(() => buildNumericMatrix({ ...seven, ...change }, true)).toThrow(message)
})

test('refuses a struct of 4 GiB before the first byte', async () => {
  const write = vi.fn()
  // Only the length is read before the refusal, so nothing of that size is set aside. The two
  // fields alone reach 2 ** 32.
  const field = { name: 'half', rawData: { length: 2 ** 31 } as Uint8Array }
  const struct = {
    name: 'data',
    numElements: 2,
    dimension: [1, 1],
    matClass: MatClass.mxSTRUCT_CLASS,
    data: [field, field],
  }
  await expect(createMatWriter().writeMatFile({ write }, [struct])).rejects.toThrow('less than 4 GB')
  expect(write).not.toHaveBeenCalled()
})

/**
 * With two million values the picking looks at every second one, from index 0, and misses the
 * extreme at index 1. Only the widening, which reads all, finds it.
 */
const withOddExtreme = (extreme: number) => new Float64Array(2_000_000).fill(extreme, 1, 2)

test.each<[ArrayLike<number>, string, string]>([
  [[], 'int8', 'int8'],
  [[0, 127], 'int8', 'int8'],
  [[0, 200], 'uint8', 'uint8'],
  [[-1, 200], 'int16', 'int16'],
  [[0, 4e9], 'uint32', 'uint32'],
  [[0, 2 ** 32], 'double', 'double'],
  [[0.5, 10.25], 'single', 'single'],
  [[123456.25], 'single', 'single'],
  [[0.123456789], 'double', 'double'],
  [[1, NaN, 2.5], 'single', 'single'],
  [[1, NaN, 2], 'double', 'double'],
  [[NaN], 'single', 'single'],
  // A day number of a quarter to one, a latitude, a value too small to count, and values that were not looked at.
  [[739252.03125], 'single', 'double'],
  [[59.9138688], 'single', 'double'],
  [[1e-7], 'int8', 'single'],
  [[1e-9], 'int8', 'double'],
  [withOddExtreme(1000), 'int8', 'int16'],
  [withOddExtreme(0.5), 'int8', 'single'],
  [[...withOddExtreme(0.5), NaN], 'double', 'double'],
  [[739252.03125, NaN], 'single', 'double'],
])('picks and widens the kind of list %#', (values, picked, widened) => {
  expect([pickNumericType(values), widenKind(pickNumericType(values), [values])]).toEqual([picked, widened])
  // Lists without NaN take a shortcut in `chooseKind`, which must come to the same answer.
  expect(chooseKind([Float64Array.from(values)], () => values)).toBe(widened)
})

test('an accumulator keeps every value over its pages, in rows of one length', () => {
  const values = [1, 300, 0.5, 70_000, 0.1, NaN].flatMap(value => new Array<number>(150_000).fill(value))
  const long = createValueAccumulator(1)
  values.forEach(long.pushValue)
  // NaN doesn't equal itself, so the comparison needs Object.is.
  expect(long.toTypedArray('double').every((value, i) => Object.is(value, values[i]))).toBe(true)
  // Doubles throughout would take 8 bytes a value; staying below 5 shows that pages use narrower
  // kinds where they can.
  expect(long.pages().reduce((bytes, page) => bytes + page.byteLength, 0)).toBeLessThan(5 * values.length)

  const rows = createValueAccumulator(2)
  // In rows of two, the third value is dropped and a missing second one becomes 0. A missing row,
  // an infinity and a text give NaN.
  for (const row of [[1, 2, 3], [true], undefined, [-Infinity, 'text']]) rows.push(row)
  expect([...rows.toTypedArray('double')]).toEqual([1, 2, 1, 0, NaN, NaN, NaN, NaN])
})

test('names the configuration and cleans texts', () => {
  const tree = { GETCLOCKSTR: { TIME: '' }, GETXFAVG: { M11: 1 }, BEAMCFGLIST: [{ BEAM: 1 }], CALCOMPGET: { A_0: 2 } }
  expect([...flattenSensorConfig(tree).keys()]).toEqual([
    'getclockstrTime',
    'getxfavgM11',
    'beamcfglist0Beam',
    'calcompgetA0',
  ])
  expect(sanitizeMatText('°C \u03bcs \u00b5s 0–1 🌊')).toBe('degC micros \u00b5s 0-1 ')
})
