import type { ExportColumn } from '@/data/workers/columns/export-columns'
import { createTableSet } from '@/data/workers/columns/table-set'
import { ConversionState } from '@/data/workers/conversion-config'
import { Converter, type WorkerMessage } from '@/data/workers/converter'
import type { OutputWriter } from '@/data/workers/output-channel'
import type { DataRecord } from '@/records/kit'
import { createCsvLines } from './csv-lines'
import type { Deflater } from './deflate-pool'
import { deflatePiece } from './deflated-piece'
import { TextBuffer } from './text-buffer'
import { ZipEntry, ZipWriter } from './zip-archive'

/** Each piece is compressed by itself: at this size that makes the archive a thousandth larger. */
const pieceBytes = 2 * 1024 * 1024

const onThisThread: Deflater = { deflate: async text => deflatePiece(text), waitForRoom: async () => {} }

/**
 * A table for each record id and one of the units, in a zip archive. The first table is written while it is made; of the
 * others only the compressed text waits for the end.
 */
export class CsvZipConverter extends Converter {
  readonly #deflater: Deflater

  /** Compressing takes three times as long as making the rows: a worker's converter is given a pool for it. */
  constructor(onMessage?: (message: WorkerMessage) => void, deflater = onThisThread) {
    super(onMessage)
    this.#deflater = deflater
  }

  protected override async convert(output: OutputWriter): Promise<void> {
    const archive = new ZipWriter(output)
    // The tables stand in the order of their ids: only that of the lowest id asked for is sure to be the first.
    const lowestId = Math.min(...this.cfg.validDatasetIds)
    let firstTable: { label: string; entry: ZipEntry } | undefined
    const tableSet = createTableSet((first, id: number) => {
      const table = this.#openTable(first)
      if (id === lowestId) firstTable = table
      return table
    })
    for await (const progress of this.getStreamIterator(({ dataset, idx }) => tableSet.add(dataset.id, dataset, idx))) {
      await this.#deflater.waitForRoom()
      if (firstTable) await archive.writeAhead(`${firstTable.label}.csv`, firstTable.entry)
      this.setProgress(progress)
    }
    const tables = tableSet.finish()
    this.setProgress(1)
    this.sendMessage({ type: 'state', data: ConversionState.saving })

    const entries = new Map<string, ZipEntry>()
    for (const [id, { label, finish }] of [...tables].sort(([a], [b]) => a - b)) {
      // Ids may share a label, and of two entries with one name only one survives the unpacking.
      entries.set(entries.has(`${label}.csv`) ? `${label} ${id}.csv` : `${label}.csv`, finish())
    }
    const columns = [...tables.values()].flatMap(table => table.columns)
    if (this.cfg.includeUnitsFile && columns.length > 0) {
      entries.set('Units.csv', new ZipEntry(this.#deflater).add(new TextEncoder().encode(unitsTable(columns))))
    }
    for (const [name, entry] of entries) await archive.writeEntry(name, entry)
    await archive.end()
  }

  #openTable(first: DataRecord) {
    const lines = createCsvLines(first, this.job)
    const entry = new ZipEntry(this.#deflater)
    const text = new TextBuffer()
    text.addText(`${lines.csvHeaderLine}\n`)
    return {
      label: first.label || 'Unknown',
      columns: lines.columns,
      entry,
      add(record: DataRecord, idx: number) {
        lines.csvRow(record, idx, text)
        text.addText('\n')
        if (text.length >= pieceBytes) entry.add(text.take())
      },
      finish: () => entry.add(text.take()),
    }
  }
}

/** Always with commas, whatever the delimiter of the tables. Of columns with one name the first counts. */
export function unitsTable(columns: readonly Pick<ExportColumn, 'name' | 'unit' | 'description'>[]): string {
  const lines = new Map<string, string>()
  for (const { name, unit = '', description } of columns) {
    if (lines.has(name)) continue
    lines.set(name, [name, unit, description.filter(line => line !== '').join(' ')].map(quote).join(','))
  }
  return ['Variable,Unit,Description', ...lines.values()].join('\n')
}

const quote = (field: string) => (/[",\n]/.test(field) ? `"${field.replaceAll('"', '""')}"` : field)
