/*
 * Feeds pseudo-random, often truncated records to the classes of three lookup sets and accepts no
 * error but a RangeError from their object form and storage schema. A second test checks that
 * export keys match their paths and that paths begin at a property of the class.
 */
import { expect, test } from 'vitest'
import { exportedValue } from '@/records/kit'
import { frame } from '@/records/kit/test-frame'
import { allRecordTypes, drusselDataTypes, ondrel2DataTypes } from '.'

const types = [allRecordTypes(), ondrel2DataTypes, drusselDataTypes].flatMap(set => Object.values(set))

/**
 * The seed is fixed but shared by the tests, so running one class alone gives it other data than a
 * full run.
 */
let seed = 7
const random = (below: number) => (seed = (seed * 48271) % 0x7fffffff) % below

/** Data of any length and content; every other one is mostly zeros, so that counts and offsets are small. */
function anyData(round: number): Uint8Array {
  const isSparse = round % 2 === 0
  return Uint8Array.from({ length: random(600) }, () => (isSparse && random(8) > 0 ? 0 : random(256)))
}

/** What damaged data may end in: a range error, which readers take as "no value". */
function withinRange(read: () => unknown): void {
  try {
    read()
  } catch (error) {
    expect(error).toBeInstanceOf(RangeError)
  }
}

test.each(types.map(type => [type.className, type] as const))('%s survives damaged data', (_name, type) => {
  const paths = Object.values(type.exportConfig).map(({ path }) => path)
  for (let round = 0; round < 40; round++) {
    const bytes = frame(type.validIds[round % type.validIds.length], anyData(round))
    // One round in three cuts the frame anywhere, even inside the header.
    const record = new type(round % 3 === 0 ? bytes.subarray(0, random(bytes.length)) : bytes)
    withinRange(() => record.toObject())
    withinRange(() => record.toStorageSchema())
    // Not wrapped in `withinRange`: here even a RangeError fails the test.
    for (const path of paths) exportedValue(record, path)
  }
})

test('every exported path leads somewhere, but for those known to be inert', () => {
  const inert = new Set(['statusExtended.messageLoad', 'soundSpeedOrAnaIn2', 'pressureMSB', 'pressureLWS'])
  for (const type of types) {
    for (const [key, { path }] of Object.entries(type.exportConfig)) {
      expect(key).toBe(path.replaceAll('.', '_'))
      // `in` finds a getter without running it; a prototype has no data to read.
      if (!inert.has(path)) expect(path.split('.')[0] in type.prototype, `${type.className}: ${path}`).toBe(true)
    }
  }
})
