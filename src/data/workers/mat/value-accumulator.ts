import { numericKinds, type NumberList, type NumericKind } from './numeric-kinds'

/** The values of one field, a row for each record. */
export interface ValueAccumulator {
  /**
   * A longer row is cut and a shorter one filled with zeros. What is no finite number or flag becomes NaN, and so does
   * the whole of a row that is not there.
   */
  push(row: ArrayLike<unknown> | undefined): void
  /** A row of one value. */
  pushValue(value: unknown): void
  /** All values in order, as they are kept. */
  pages(): NumberList[]
  toTypedArray(kind: NumericKind): NumberList
  /** The first thirty million values. */
  firstValues(): NumberList
  clear(): void
}

const firstValueCount = 30_000_000
const smallestPage = 1 << 8
const largestPage = 1 << 16
/** Each holds all values of those before it. */
const pageKinds = ['int8', 'int16', 'single', 'double'] as const

/**
 * The largest input has some 300 million values, more than a worker may hold as doubles. A full page is therefore kept in
 * the narrowest type that changes none of its values.
 */
export function createValueAccumulator(rowLength: number): ValueAccumulator {
  let full: NumberList[] = []
  let page = new Float64Array(smallestPage)
  let used = 0

  function add(value: number): void {
    if (used === page.length) turnPage()
    page[used++] = value
  }

  function turnPage(): void {
    full.push(narrowCopy(page))
    if (page.length < largestPage) page = new Float64Array(4 * page.length)
    used = 0
  }

  function pushValue(value: unknown): void {
    if (typeof value === 'number' && Number.isFinite(value)) add(value)
    else add(typeof value === 'boolean' ? Number(value) : NaN)
  }

  const pages = () => [...full, narrowCopy(page.subarray(0, used))]

  function join(kind: NumericKind, mostValues = Infinity): NumberList {
    const count = pages().reduce((sum, values) => sum + values.length, 0)
    const joined = new numericKinds[kind].List(Math.min(count, mostValues))
    let position = 0
    for (const values of pages()) {
      const part = values.subarray(0, joined.length - position)
      joined.set(part, position)
      position += part.length
    }
    return joined
  }

  return {
    push(row) {
      const given = row ? Math.min(row.length, rowLength) : rowLength
      for (let i = 0; i < given; i++) pushValue(row?.[i])
      for (let i = given; i < rowLength; i++) add(0)
    },
    pushValue,
    pages,
    toTypedArray: kind => join(kind),
    firstValues() {
      const kept = pages()
      const widest = pageKinds.findLast(kind => kept.some(values => values instanceof numericKinds[kind].List))
      return join(widest ?? 'double', firstValueCount)
    },
    clear() {
      full = []
      page = new Float64Array(smallestPage)
      used = 0
    },
  }
}

function narrowCopy(values: Float64Array): NumberList {
  let rank = 0
  for (let i = 0; i < values.length && rank < 3; i++) {
    const value = values[i]
    if (rank === 0 && (value << 24) >> 24 !== value) rank = 1
    if (rank === 1 && (value << 16) >> 16 !== value) rank = 2
    if (rank === 2 && Math.fround(value) !== value && !Number.isNaN(value)) rank = 3
  }
  const copy = new numericKinds[pageKinds[rank]].List(values.length)
  copy.set(values)
  return copy
}
