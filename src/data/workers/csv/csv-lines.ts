import { cellsOf, type Cell } from '@/data/workers/columns/cells'
import { layOutColumn, type ColumnLayout, type Job } from '@/data/workers/columns/column-layout'
import {
  createSurplusCheck,
  decimalsOf,
  hasUtcDateTime,
  selectExportColumns,
  type ExportColumn,
} from '@/data/workers/columns/export-columns'
import type { DataRecord } from '@/records/kit'
import { createBlockWriter } from './stored-block-writer'
import type { TextBuffer } from './text-buffer'

/** The lines of one table, without line ends. Nothing is quoted. */
interface CsvLines {
  columns: ExportColumn[]
  csvHeaderLine: string
  /** Always the header's fields: what the record lacks stays empty, what it has beyond them is left out. */
  csvRow(record: DataRecord, idx: number, text: TextBuffer): void
}

type ColumnWriter = (record: DataRecord, text: TextBuffer) => void

/** `first` decides the columns and their widths. `useStoredBlocks` is switched off only to compare the two ways. */
export function createCsvLines(first: DataRecord, job: Job, useStoredBlocks = true): CsvLines {
  const { delimiter } = job.cfg
  const columns = selectExportColumns(first, job.cfg)
  const layouts = columns.map(column => layOutColumn(first, column, job))
  const cells = layouts.map(layout => cellsOf(layout, first))
  const hasSurplus = createSurplusCheck(first, job.cfg)

  const writers = layouts.map((layout, i): ColumnWriter => {
    if (layout.kind === 'date') return createDateWriter(layout, delimiter, hasUtcDateTime(first))
    const writeCells = createCellWriter(layout, cells[i], job)
    const writeBlock = useStoredBlocks && createBlockWriter(first, layout, delimiter)
    return writeBlock ? (record, text) => writeBlock(record, text) || writeCells(record, text) : writeCells
  })

  return {
    columns,
    csvHeaderLine: ['idx', ...cells.flat().map(cell => cell.name)].join(delimiter),
    csvRow(record, idx, text) {
      text.addNumber(idx, 0)
      for (let i = 0; i < writers.length; i++) writers[i](record, text)
      if (hasSurplus(record)) job.onTrimmed?.(record)
    },
  }
}

function createDateWriter({ read }: ColumnLayout, delimiter: string, isUtc: boolean): ColumnWriter {
  return (record, text) => {
    const date = read(record)
    text.addText(delimiter)
    if (!(date instanceof Date) || Number.isNaN(date.getTime())) return
    text.addDate(date.getTime())
    if (isUtc) text.addText('Z')
  }
}

function createCellWriter({ column, kind, read }: ColumnLayout, cells: Cell[], { cfg }: Job): ColumnWriter {
  const { delimiter } = cfg
  const { strConverter } = column
  const decimals = decimalsOf(column, cfg)
  const writeField = (value: unknown, text: TextBuffer) => {
    text.addText(delimiter)
    if (typeof value === 'number') text.addNumber(value, decimals)
    else text.addText(strConverter(value))
  }
  if (kind === 'value') return (record, text) => writeField(read(record), text)
  return (record, text) => {
    const value = read(record)
    for (let i = 0; i < cells.length; i++) writeField(cells[i].valueIn(value), text)
  }
}
