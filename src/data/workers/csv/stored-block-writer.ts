import type { ColumnLayout } from '@/data/workers/columns/column-layout'
import { decodersOf, storedBlockOf } from '@/data/workers/columns/stored-block'
import type { DataRecord, StoredSamples } from '@/records/kit'
import type { TextBuffer } from './text-buffer'

/** Writes the fields of a column, each behind its delimiter; false, with nothing written, when it can't. */
type BlockWriter = (record: DataRecord, text: TextBuffer) => boolean

/** The text of a stored number, its delimiter in front. */
type TextOf = (stored: number) => string

/** Two plans may have a scale each; a scale that keeps changing is not worth its tables. */
const mostScales = 4
/** A text is copied in one move, as the bits of a double (UTF-8 never spells a NaN); longer ones are made anew each time. */
const slotBytes = 8
const tooLong = 255

/**
 * The quick way for blocks of 8-bit and 16-bit samples, which make up most of a profile's line: each stored number is
 * turned into text once, and later looked up. It serves records of the same shape as the column's source; undefined for
 * a column that is no such block.
 */
export function createBlockWriter(layout: ColumnLayout, delimiter: string): BlockWriter | undefined {
  const block = storedBlockOf(layout)
  if (!block) return undefined
  const createTables = (samples: StoredSamples) =>
    decodersOf(samples).map(
      decode => new TextTable(1 << (8 * block.bytes), bits => delimiter + layout.column.strConverter(decode(bits))),
    )

  const scales: number[] = []
  const tablesByScale: TextTable[][] = []
  return (record, text) => {
    const samples = block.find(record)
    if (!samples) return false
    let index = scales.indexOf(samples.scale)
    if (index < 0) {
      if (scales.length === mostScales) return false
      index = scales.push(samples.scale) - 1
      tablesByScale.push(createTables(samples))
    }
    for (const table of tablesByScale[index]) table.write(record.rawData, samples, text)
    return true
  }
}

const encoder = new TextEncoder()

class TextTable {
  readonly #textOf: TextOf
  readonly #slots: Float64Array
  /** 0 where the text is not made yet. */
  readonly #lengths: Uint8Array

  constructor(count: number, textOf: TextOf) {
    this.#textOf = textOf
    this.#slots = new Float64Array(count)
    this.#lengths = new Uint8Array(count)
  }

  /** Cell after cell, in each the rows in turn. */
  write(data: Uint8Array, { type, start, rows, columns }: StoredSamples, text: TextBuffer): void {
    const width = type === 'u8' ? 1 : 2
    const rowBytes = columns * width
    const room = rows * columns * slotBytes
    const slots = this.#slots
    const lengths = this.#lengths
    text.reserve(room)
    let { view, length: end } = text
    for (let cell = start; cell < start + rowBytes; cell += width) {
      for (let row = 0, at = cell; row < rows; row++, at += rowBytes) {
        const stored = width === 1 ? data[at] : data[at] | (data[at + 1] << 8)
        const length = lengths[stored] || this.#enter(stored)
        if (length === tooLong) {
          text.length = end
          text.addText(this.#textOf(stored))
          text.reserve(room)
          view = text.view
          end = text.length
          continue
        }
        view.setFloat64(end, slots[stored], true)
        end += length
      }
    }
    text.length = end
  }

  #enter(stored: number): number {
    const bytes = encoder.encode(this.#textOf(stored))
    const fits = bytes.length <= slotBytes
    if (fits) new Uint8Array(this.#slots.buffer).set(bytes, stored * slotBytes)
    return (this.#lengths[stored] = fits ? bytes.length : tooLong)
  }
}
