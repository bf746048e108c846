/*
 * Exercises the classes that `record` makes from tables of fields: their getters, object form,
 * export schema and storage schema. One table serves a narrow and a wide layout, and both read the
 * same sample data, which shows shifted fields, inherited order and block starts side by side.
 * Smaller classes then cover flag words, lists and texts, and the last tests cover the getter
 * helpers and a type check.
 */
import { describe, expect, test } from 'vitest'
import {
  OrvexDataRecord,
  all,
  anyBit,
  basic,
  bits,
  block,
  cached,
  cachedGetter,
  code,
  each,
  exportOnly,
  exportedValue,
  flag,
  flags,
  flattenGetters,
  group,
  hidden,
  inOrder,
  inert,
  label,
  list,
  matrix,
  moved,
  record,
  startOfBlock,
  text,
  u16,
  u32,
  u8,
  value,
  word,
} from '.'
import { frame } from './test-frame'

interface Wide {
  readonly isWide: boolean
}
/**
 * Shifts a field by 2 bytes when the record says it is wide. The parameter type is borrowed from
 * `moved`, so T and R still follow from the field passed in.
 */
const late = <T, R>(field: Parameters<typeof moved<T, Wide, R>>[1]) => moved((r: Wide) => (r.isWide ? 2 : 0), field)

class Layout extends OrvexDataRecord {
  get isWide() {
    return false
  }
}

interface Base {
  readonly configuration: { readonly hasSpeeds: boolean }
  readonly count: number
}

/**
 * The function of `speeds` gives false for an absent block and otherwise its length in bytes: a
 * count of 2 makes 4 bytes, which is a `_speedsLength` of 2 in units of 2 bytes.
 */
const table = {
  offsetOfData: u8(0, hidden('Start of the blocks')),
  configuration: cached(flags(1, 1, { hasSpeeds: flag(0, all('Speeds')), load: inert(all('Load')) })),
  count: u8(2, basic('Number of speeds', { name: 'n' })),
  raw: exportOnly(u8(2, all('As stored'))),
  energy: late(u16(4, all('Energy'))),
  speeds: block(
    (r: Base) => r.configuration.hasSpeeds && 2 * r.count,
    list('i16', (r: Base) => r.count, basic('Speeds', { unit: 'm/s' }), { scale: 0.5, noValue: -32768 }),
    { lengthUnit: 2 },
  ),
}

class Narrow extends record(Layout, table, { className: 'Narrow', idLabels: { 7: 'Narrow One' }, validIds: [9, 7] }) {}

/**
 * Made without options, it stays abstract. `inOrder` leaves out `raw`, and `isWide` moves `energy`
 * from byte 4 to byte 6.
 */
class WideBase extends record(Layout, inOrder(table, ['offsetOfData', 'count', 'configuration', 'energy', 'speeds'])) {
  override get isWide() {
    return true
  }
}

class WideRecord extends record(
  WideBase,
  {
    tail: block(() => 4, group({ first: u32(0, all('First')) })),
    configuration: cached(flags(1, 1, { hasSpeeds: flag(0, all('Speeds')), hasMore: flag(1, all('More')) })),
  },
  { className: 'WideRecord', idLabels: { 8: 'Wide' }, version: 2 },
) {}

describe('a class made from a table', () => {
  // Byte 0 is the block start 8, byte 1 the flags, byte 2 the count; bytes 4 and 6 hold the energy
  // of the narrow and the wide layout. The speeds at 8 are 3, scaled to 1.5, and -32768, which
  // becomes -Infinity. The last four bytes are the 1 of `tail`, at 8 + 4 = 12.
  const bytes = frame(7, [8, 1, 2, 0, 5, 0, 6, 0, 3, 0, 0, 0x80, 1, 0, 0, 0])

  test('has getters, object form and export schema in the order of the table', () => {
    const narrow = new Narrow(bytes)
    expect(narrow.toObject()).toEqual({
      isValid: true,
      checkSumOk: true,
      headerSize: 10,
      id: 7,
      family: 0x30,
      dataSize: 16,
      offsetOfData: 8,
      configuration: { hasSpeeds: true },
      count: 2,
      energy: 5,
      speeds: [1.5, -Infinity],
    })
    expect([narrow.raw, narrow._speedsLength, narrow.label, narrow.className]).toEqual([2, 2, 'Narrow One', 'Narrow'])
    expect(Object.keys(Narrow.exportConfig)).toEqual([
      'offsetOfData',
      'configuration_hasSpeeds',
      'configuration_load',
      'count',
      'raw',
      'energy',
      'speeds',
    ])
    expect(Narrow.exportConfig.configuration_hasSpeeds).toEqual({
      complex: false,
      level: 0,
      order: 9999,
      name: 'configurationHasSpeeds',
      path: 'configuration.hasSpeeds',
      type: 'Bit',
      description: ['Speeds'],
    })
    expect(Narrow.exportConfig.speeds).toMatchObject({ type: 'NumArray', unit: 'm/s' })
    expect(Narrow.exportConfig.count.name).toBe('n')
  })

  test('keeps the places of its base, whose blocks come first', () => {
    const wide = new WideRecord(frame(8, bytes.subarray(10)))
    expect(Object.keys(wide.toObject()).slice(6)).toEqual([
      'offsetOfData',
      'count',
      'configuration',
      'energy',
      'speeds',
      'tail',
    ])
    expect(wide).toMatchObject({ energy: 6, speeds: [1.5, -Infinity], tail: { first: 1 }, isValid: true })
    expect(wide.configuration).toEqual({ hasSpeeds: true, hasMore: false })
    expect(startOfBlock(wide, 'tail')).toBe(12)
    // The redefined `configuration` keeps its inherited entries in place, `load` among them,
    // though the new flags do not name it; the added `hasMore` goes to the end.
    expect(Object.keys(WideRecord.exportConfig)).toEqual([
      'offsetOfData',
      'count',
      'configuration_hasSpeeds',
      'configuration_load',
      'energy',
      'speeds',
      'tail_first',
      'configuration_hasMore',
    ])
    expect([WideBase.isAbstract, WideRecord.isAbstract, WideRecord.version]).toEqual([true, false, 2])
  })

  test('tells the storage of present blocks only', () => {
    const schema = new Narrow(bytes).toStorageSchema(50, 10)
    expect(schema.speeds).toEqual({
      data_type: 'float32',
      shape: [50, 2],
      chunk_shape: [10, 2],
      attributes: { dimensions: ['time', 'sample'], level: 1, unit: 'm/s' },
    })
    expect(schema.configuration).toHaveProperty('hasSpeeds.data_type', 'bool')
    expect(new Narrow(frame(7, [8, 0, 2, 0, 5, 0, 6, 0])).toStorageSchema()).not.toHaveProperty('speeds')
  })

  test('fails with a range error for what lies outside the data, and reads the rest', () => {
    // With five data bytes, `energy` lacks its second byte, and 255 speeds would need 510 bytes
    // from 8 on. Both getters throw, while `exportedValue` turns the RangeError into undefined.
    const short = new Narrow(frame(7, [8, 1, 255, 0, 5]))
    expect(short.count).toBe(255)
    expect(() => short.energy).toThrow(RangeError)
    expect(() => short.speeds).toThrow(RangeError)
    expect(exportedValue(short, 'speeds')).toBeUndefined()
    expect(exportedValue(short, 'configuration.hasSpeeds')).toBe(true)
    expect(exportedValue(short, 'missing.member')).toBeUndefined()
  })

  test('knows a block as absent even where its place is lost', () => {
    // The missing flag byte reads as 0, so `hasSpeeds` is false and `&&` stops before the count,
    // whose read would throw.
    const empty = new Narrow(frame(7, []))
    expect([empty.speeds, empty._speedsLength]).toEqual([[], 0])
  })

  test('keeps cached values for each record', () => {
    const [one, other] = [new Narrow(bytes), new Narrow(frame(7, [8, 0]))]
    expect(one.configuration).toBe(one.configuration)
    expect([one.configuration.hasSpeeds, other.configuration.hasSpeeds]).toEqual([true, false])
  })
})

describe('words', () => {
  const members = {
    top: code(28, 4, { 8: 'Eight' }),
    nibble: bits(4, 4),
    volts: code(0, 2, label(['5V', 'BATT'], '5V')),
    any: anyBit(),
  }
  class Words extends record(OrvexDataRecord, {
    flags: flags(0, 8, { first: flag(0), last: flag(31), next: flag(32), far: flag(37) }),
    word: word(0, 4, members),
    kind: u8(
      0,
      undefined,
      label(['none'], code => `Unknown (${code})`),
    ),
  }) {}

  test('reach beyond bit 31, and the top bits are no sign', () => {
    // The first word is 0x80000030: its top four bits give 8, bits 4 to 7 give 3, and code 0 is
    // '5V'. The byte 0x20 after it holds bits 32 to 39, of which only bit 37 is set.
    const words = new Words(frame(1, [0x30, 0, 0, 0x80, 0x20, 0, 0, 0]))
    expect(words.flags).toEqual({ first: false, last: true, next: false, far: true })
    expect(words.word).toEqual({ top: 'Eight', nibble: 3, volts: '5V', any: true })
    expect(words.kind).toBe('Unknown (48)')
  })

  test('read missing bytes as 0 where they are flags, and fail where they hold codes', () => {
    const words = new Words(frame(1, [1, 0, 0]))
    expect(words.flags).toEqual({ first: true, last: false, next: false, far: false })
    expect(() => words.word).toThrow(RangeError)
  })

  test('give an object of their own at each read', () => {
    const words = new Words(frame(1, [1, 0, 0, 0]))
    words.flags.first = false
    expect(words.flags.first).toBe(true)
  })
})

describe('lists', () => {
  class Lists extends record(OrvexDataRecord, {
    count: u32(0),
    rows: matrix('u8', 2, (r: { readonly count: number }) => r.count, undefined, { offset: 4 }),
    masks: moved(4, each(2, 1, each(3, 2, flags(0, 1, { low: flag(0) })))),
    name: text(4, 6),
    sum: value((r: { readonly count: number }) => r.count + 1),
  }) {}

  test('are read row after row', () => {
    // Count 3 makes two rows of three from byte 4. The masks interleave: row 0 reads bytes 4, 6
    // and 8, row 1 bytes 5, 7 and 9, and of these only 67, at byte 7, is odd. As text, the same
    // six bytes lose their zeros and then the space and line feed at the ends.
    const lists = new Lists(frame(1, [3, 0, 0, 0, 32, 0, 66, 67, 0, 10]))
    expect(lists).toMatchObject({
      rows: [
        [32, 0, 66],
        [67, 0, 10],
      ],
      name: 'BC',
      sum: 4,
    })
    expect(lists.masks.map(row => row.map(({ low }) => low))).toEqual([
      [false, false, false],
      [false, true, false],
    ])
  })

  test('do not take memory for a count that the data cannot hold', () => {
    // The count is 4294967295 but only two sample bytes follow; the size test has to throw before
    // any row is allocated.
    expect(() => new Lists(frame(1, [255, 255, 255, 255, 1, 2])).rows).toThrow(RangeError)
  })
})

test('flattenGetters replaces computed properties and leaves everything else', () => {
  const computed = {
    get a() {
      return 1
    },
    b: {
      get c() {
        return 2
      },
    },
    get d() {
      return {
        get e() {
          return 3
        },
      }
    },
  }
  const flat = flattenGetters(computed)
  expect(Object.getOwnPropertyDescriptor(flat, 'a')?.value).toBe(1)
  // `b` is a plain property, so its object is passed on as it is, getter included; only what a
  // getter returns is flattened further.
  expect(flat.b).toBe(computed.b)
  expect(Object.getOwnPropertyDescriptor(flat.d, 'e')?.value).toBe(3)
  expect([flattenGetters(5), flattenGetters('x'), flattenGetters(undefined)]).toEqual([5, 'x', undefined])
})

test('cachedGetter computes once per object, but again while there is no value', () => {
  let runs = 0
  class Counter {
    constructor(private result: number | undefined) {}
    get value() {
      runs++
      return this.result
    }
  }
  cachedGetter(Counter, 'value')
  const [one, none] = [new Counter(1), new Counter(undefined)]
  expect([one.value, one.value, runs]).toEqual([1, 1, 1])
  // Undefined is not kept, so both reads compute and `runs` goes from 1 to 3.
  expect([none.value, none.value, runs]).toEqual([undefined, undefined, 3])
  expect(() => cachedGetter(Counter, 'other')).toThrow('Property other does not have a getter.')
})

test('the compiler refuses a field whose record lacks what it needs', () => {
  // @ts-expect-error there is no `count`
  const Lacking = record(OrvexDataRecord, { next: value((r: { readonly count: number }) => r.count + 1) })
  // Types are gone at run time, so the class is still made and undefined + 1 gives NaN; the
  // refusal shows only under type checking.
  expect(new Lacking(frame(1, []))).toMatchObject({ next: NaN })
})
