import { ConversionState } from '@/data/workers/conversion-config'
import { Converter } from '@/data/workers/converter'
import type { OutputWriter } from '@/data/workers/output-channel'
import { CsvTable } from './csv-table'
import { unitsTable } from './units-table'
import { ZipWriter, type ZipEntry } from './zip-archive'

const encoder = new TextEncoder()

/**
 * A table for each record id and one of the units, in a zip archive. There an entry must be whole before the next one
 * begins. So the recording is read once for each table: that costs little beside writing them, and none waits in memory.
 */
export class CsvZipConverter extends Converter {
  protected override async convert(output: OutputWriter): Promise<void> {
    const archive = new ZipWriter(output)
    const names = new Set<string>()
    const tables: CsvTable[] = []
    const ids = await this.#listIds()
    for (const [doneCount, id] of ids.entries()) {
      let entry: ZipEntry | undefined
      const table = new CsvTable(this.job, async text => {
        entry ??= await archive.openEntry(addName(names, table.label, id))
        await entry.write(text)
      })
      for await (const progress of this.readRecords(({ dataset, idx }) => table.add(dataset, idx), [id])) {
        await table.writeBatches()
        this.setProgress((doneCount + progress) / ids.length)
      }
      await table.finish()
      if (!entry) continue
      await entry.write(encoder.encode('\n'))
      await entry.close()
      tables.push(table)
    }
    this.setProgress(1)
    this.sendMessage({ type: 'state', data: ConversionState.saving })

    const describedTables = tables.filter(table => table.units.length > 0).sort((a, b) => a.firstIdx - b.firstIdx)
    if (this.cfg.includeUnitsFile && describedTables.length > 0) {
      const entry = await archive.openEntry('Units.csv')
      await entry.write(encoder.encode(unitsTable(describedTables)))
      await entry.close()
    }
    await archive.end()
  }

  /** Without a choice all that the recording has. */
  async #listIds(): Promise<number[]> {
    const ids = new Set(this.cfg.validDatasetIds)
    if (ids.size === 0) for await (const _ of this.readRecords(({ dataset }) => ids.add(dataset.id)));
    return [...ids].sort((a, b) => a - b)
  }
}

/** Ids may share a label, and of two entries with one name only one survives the unpacking. */
function addName(names: Set<string>, label: string, id: number): string {
  const name = names.has(label) ? `${label} ${id}` : label
  names.add(name)
  return `${name}.csv`
}
