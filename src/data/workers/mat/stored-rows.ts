import type { ColumnLayout } from '@/data/workers/columns/column-layout'
import { decodersOf, storedBlockOf, type StoredBlock } from '@/data/workers/columns/stored-block'
import type { DataRecord } from '@/records/kit'
import { toMatNumber, type KeptRows } from './value-accumulator'

/**
 * The quick way for a block of cells: its bytes are kept as the records store them, in a fraction of the memory that
 * their values take, and are decoded only on their way into the file.
 */
interface StoredRows {
  /**
   * False for a record that stores the block otherwise than the first. It must go the general way, and so must all
   * behind it: a field has its stored rows first.
   */
  add(record: DataRecord): boolean
  /** The share of each field of the column: a row of the block, or a member of its flag words. */
  fields: KeptRows[]
}

type Page = Uint8Array | Uint16Array

/** Small enough for the processor's cache. */
const numbersPerPage = 1 << 15

/** Undefined for a column that is no such block. */
export function createStoredRows(layout: ColumnLayout): StoredRows | undefined {
  const block = storedBlockOf(layout)
  // Any other scale can make a negative zero, whose sign the general way doesn't always keep.
  if (!block || block.shape.columns === 0 || !(block.shape.scale > 0)) return undefined
  const { rows, columns, scale } = block.shape
  const blockBytes = rows * columns * block.bytes
  const pageBytes = blockBytes * Math.ceil(numbersPerPage / (rows * columns))
  const pages: Uint8Array[] = []
  let used = pageBytes
  let isOpen = true

  function add(record: DataRecord): boolean {
    const samples = isOpen ? block?.find(record) : undefined
    if (samples?.scale !== scale) return (isOpen = false)
    if (used === pageBytes) {
      pages.push(new Uint8Array(pageBytes))
      used = 0
    }
    pages[pages.length - 1].set(record.rawData.subarray(samples.start, samples.start + blockBytes), used)
    used += blockBytes
    return true
  }

  const getPages = () =>
    pages.map(({ buffer }, i): Page => {
      const length = (i === pages.length - 1 ? used : pageBytes) / block.bytes
      return block.bytes === 1 ? new Uint8Array(buffer, 0, length) : new Uint16Array(buffer, 0, length)
    })
  const fields = decodersOf(block.shape).flatMap(decode =>
    Array.from({ length: rows }, (_, row) => keptRowsOf(getPages, block, row, decode)),
  )
  return { add, fields }
}

function keptRowsOf(
  getPages: () => Page[],
  block: StoredBlock,
  row: number,
  decode: (bits: number) => unknown,
): KeptRows {
  const { rows, columns } = block.shape
  const numberCount = 1 << (8 * block.bytes)
  const valueOf = (bits: number) => toMatNumber(decode(bits))
  return {
    getLength: () => getPages().reduce((sum, page) => sum + page.length / rows, 0),
    getOccurring() {
      const occurs = new Uint8Array(numberCount)
      for (const page of getPages()) markRow(page, row * columns, columns, rows * columns, occurs)
      const values: number[] = []
      for (let bits = 0; bits < numberCount; bits++) if (occurs[bits]) values.push(valueOf(bits))
      return Float64Array.from(values)
    },
    *decodePages() {
      const table = new Float64Array(numberCount).map((_, bits) => valueOf(bits))
      const values = new Float64Array(numbersPerPage + columns)
      for (const page of getPages()) {
        lookUpRow(page, row * columns, columns, rows * columns, table, values)
        yield values.subarray(0, page.length / rows)
      }
    },
  }
}

// A row is `length` numbers from `start` on, and again in each further block, which lies `step` behind.

function markRow(page: Page, start: number, length: number, step: number, occurs: Uint8Array): void {
  for (let at = start; at < page.length; at += step) {
    for (let i = at; i < at + length; i++) occurs[page[i]] = 1
  }
}

function lookUpRow(
  page: Page,
  start: number,
  length: number,
  step: number,
  table: Float64Array,
  values: Float64Array,
): void {
  let count = 0
  for (let at = start; at < page.length; at += step) {
    for (let i = at; i < at + length; i++) values[count++] = table[page[i]]
  }
}
