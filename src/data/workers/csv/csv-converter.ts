/*
 * Puts the records of all files into one `CsvTable` and writes its finished batches after each
 * piece of input.
 */
import { Converter } from '@/data/workers/converter'
import type { OutputWriter } from '@/data/workers/output-channel'
import { CsvTable } from './csv-table'

/** All records in one table. */
export class CsvConverter extends Converter {
  protected override async convert(output: OutputWriter): Promise<void> {
    const table = new CsvTable(this.job, text => output.write(text))
    for await (const progress of this.readRecords(({ dataset, idx }) => table.add(dataset, idx))) {
      // The loop asks for more input once these writes are done.
      await table.writeBatches()
      this.setProgress(progress)
    }
    await table.finish()
    this.setProgress(1)
  }
}
