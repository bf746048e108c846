import { createTableSet } from '@/data/workers/columns/table-set'
import { Converter } from '@/data/workers/converter'
import type { OutputWriter } from '@/data/workers/output-channel'
import { createCsvLines } from './csv-lines'
import { TextBuffer } from './text-buffer'

const batchRows = 1000
/** Ends a batch early: a thousand rows of an echo sounder have tens of megabytes. */
const batchBytes = 4 * 1024 * 1024

/** One table, written while the records are read: memory stays level, whatever the size of the recording. */
export class CsvConverter extends Converter {
  protected override async convert(output: OutputWriter): Promise<void> {
    const text = new TextBuffer()
    /** Where in the text the finished batches end. */
    const batchEnds: number[] = []
    const getBatchLength = () => text.length - (batchEnds.at(-1) ?? 0)
    let rows = 0
    const endBatch = () => {
      if (getBatchLength() > 0) batchEnds.push(text.length)
      rows = 0
    }
    const writeBatches = async () => {
      let start = 0
      for (const end of batchEnds.splice(0)) {
        await output.write(text.bytes.subarray(start, end))
        start = end
      }
      if (start > 0) text.drop(start)
    }

    const tables = createTableSet(first => {
      const lines = createCsvLines(first, this.job)
      text.addText(lines.csvHeaderLine)
      endBatch()
      return {
        add(record, idx) {
          text.addText('\n')
          lines.csvRow(record, idx, text)
          if (++rows === batchRows || getBatchLength() >= batchBytes) endBatch()
        },
      }
    })

    for await (const progress of this.getStreamIterator(({ dataset, idx }) => tables.add('all', dataset, idx))) {
      await writeBatches()
      this.setProgress(progress)
    }
    tables.finish()
    endBatch()
    await writeBatches()
    this.setProgress(1)
  }
}
