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
  /** Rows that another keeps; they stand in front of all that are pushed. */
  beginWith(rows: KeptRows): void
  getLength(): number
  /** Lists in which each of the values occurs, and no other. */
  pages(): NumberList[]
  toTypedArray(kind: NumericKind): NumberList
  /** All values in order, so many at a time; each piece is valid until the next is asked for. */
  toPieces(kind: NumericKind, mostValues: number): Iterable<NumberList>
  /** The first thirty million values. */
  firstValues(): NumberList
  clear(): void
}

export interface KeptRows {
  /** Of all rows together. */
  getLength(): number
  /** Each value that occurs, in any order. */
  getOccurring(): Float64Array
  /** All values in order; each page is valid until the next is asked for. */
  decodePages(): Iterable<Float64Array>
}

export function toMatNumber(value: unknown): number {
  if (typeof value === 'number') return Number.isFinite(value) ? value : NaN
  return typeof value === 'boolean' ? Number(value) : NaN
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
  let kept: KeptRows | undefined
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

  const pushValue = (value: unknown) => add(toMatNumber(value))
  const pushedPages = () => [...full, narrowCopy(page.subarray(0, used))]
  const pages = () => (kept ? [narrowCopy(kept.getOccurring()), ...pushedPages()] : pushedPages())
  const getLength = () => full.reduce((sum, values) => sum + values.length, used + (kept?.getLength() ?? 0))

  function* toPieces(kind: NumericKind, mostValues: number) {
    const piece = new numericKinds[kind].List(Math.min(getLength(), mostValues))
    let filled = 0
    for (const source of [kept?.decodePages() ?? [], pushedPages()]) {
      for (let values of source) {
        while (values.length > piece.length - filled) {
          piece.set(values.subarray(0, piece.length - filled), filled)
          values = values.subarray(piece.length - filled)
          yield piece
          filled = 0
        }
        piece.set(values, filled)
        filled += values.length
      }
    }
    yield piece.subarray(0, filled)
  }

  function join(kind: NumericKind, mostValues = Infinity): NumberList {
    const [first] = toPieces(kind, mostValues)
    return first
  }

  return {
    push(row) {
      const given = row ? Math.min(row.length, rowLength) : rowLength
      for (let i = 0; i < given; i++) pushValue(row?.[i])
      for (let i = given; i < rowLength; i++) add(0)
    },
    pushValue,
    beginWith: rows => void (kept = rows),
    getLength,
    pages,
    toTypedArray: kind => join(kind),
    toPieces,
    firstValues() {
      const lists = pages()
      const widest = pageKinds.findLast(kind => lists.some(values => values instanceof numericKinds[kind].List))
      return join(widest ?? 'double', firstValueCount)
    },
    clear() {
      kept = undefined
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
