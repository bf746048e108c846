import type { Job } from '@/data/workers/columns/column-layout'
import { createTableSet } from '@/data/workers/columns/table-set'
import type { UnitEntry } from '@/data/workers/columns/unit-entries'
import type { DataRecord } from '@/records/kit'
import { createCsvLines } from './csv-lines'
import { TextBuffer } from './text-buffer'

const batchRows = 1000
/** Ends a batch early: a thousand rows of an echo sounder have tens of megabytes. */
const batchBytes = 4 * 1024 * 1024

/**
 * One table, written while its records are read: memory stays level, whatever the size of the recording.
 *
 *     const table = new CsvTable(job, text => output.write(text))
 *     for await (const _ of readRecords(({ dataset, idx }) => table.add(dataset, idx))) await table.writeBatches()
 *     await table.finish()
 */
export class CsvTable {
  /** These two are known before the first text is written. */
  label = ''
  units: readonly UnitEntry[] = []
  /** Of its first record. Of a table that has none nothing is written. */
  firstIdx = Infinity
  readonly #write: (text: Uint8Array) => Promise<void>
  readonly #text = new TextBuffer()
  /** Where in the text the finished batches end. */
  readonly #batchEnds: number[] = []
  #rows = 0
  readonly #tableSet

  /** `write` gets a text that is valid until it completes. No line end follows the last line. */
  constructor(job: Job, write: (text: Uint8Array) => Promise<void>) {
    this.#write = write
    this.#tableSet = createTableSet(opening => this.#open(opening, job))
  }

  add(record: DataRecord, idx: number): void {
    this.firstIdx = Math.min(this.firstIdx, idx)
    this.#tableSet.add('all', record, idx)
  }

  async writeBatches(): Promise<void> {
    let start = 0
    for (const end of this.#batchEnds.splice(0)) {
      await this.#write(this.#text.bytes.subarray(start, end))
      start = end
    }
    if (start > 0) this.#text.drop(start)
  }

  /** Writes what is left, after the last record. */
  async finish(): Promise<void> {
    this.#tableSet.finish()
    this.#endBatch()
    await this.writeBatches()
  }

  #open(opening: DataRecord[], job: Job) {
    const lines = createCsvLines(opening, job)
    this.label = opening[0].label || 'Unknown'
    this.units = lines.units
    this.#text.addText(lines.csvHeaderLine)
    this.#endBatch()
    return {
      add: (record: DataRecord, idx: number) => {
        this.#text.addText('\n')
        lines.csvRow(record, idx, this.#text)
        if (++this.#rows === batchRows || this.#getBatchLength() >= batchBytes) this.#endBatch()
      },
    }
  }

  #getBatchLength(): number {
    return this.#text.length - (this.#batchEnds.at(-1) ?? 0)
  }

  #endBatch(): void {
    if (this.#getBatchLength() > 0) this.#batchEnds.push(this.#text.length)
    this.#rows = 0
  }
}
