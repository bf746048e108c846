import { cellsOf, type Cell } from '@/data/workers/columns/cells'
import { layOutColumn, type ColumnLayout, type Job } from '@/data/workers/columns/column-layout'
import {
  createSurplusCheck,
  decimalsOf,
  hasUtcDateTime,
  selectExportColumns,
} from '@/data/workers/columns/export-columns'
import { unitEntriesOf, type UnitEntry } from '@/data/workers/columns/unit-entries'
import type { DataRecord } from '@/records/kit'
import { createBlockWriter } from './stored-block-writer'
import type { TextBuffer } from './text-buffer'

/** The lines of one table, without line ends. Only what would break its line is quoted. */
interface CsvLines {
  units: UnitEntry[]
  csvHeaderLine: string
  /** Always the header's fields: what the record lacks stays empty, what it has beyond them is left out. */
  csvRow(record: DataRecord, idx: number, text: TextBuffer): void
}

type ColumnWriter = (record: DataRecord, text: TextBuffer) => void

/** `opening` decides the columns and their widths. `useStoredBlocks` is switched off only to compare the two ways. */
export function createCsvLines(opening: DataRecord[], job: Job, useStoredBlocks = true): CsvLines {
  const { delimiter } = job.cfg
  const columns = selectExportColumns(opening, job.cfg)
  const layouts = columns.map(column => layOutColumn(column, job))
  const cells = layouts.map(cellsOf)
  const hasSurplus = createSurplusCheck(columns, job.cfg)

  const writers = layouts.map((layout, i): ColumnWriter => {
    if (layout.kind === 'date') return createDateWriter(layout, delimiter, hasUtcDateTime(opening[0]))
    const writeCells = createCellWriter(layout, cells[i], job)
    const writeBlock = useStoredBlocks && createBlockWriter(layout, delimiter)
    return writeBlock ? (record, text) => writeBlock(record, text) || writeCells(record, text) : writeCells
  })

  return {
    units: unitEntriesOf(layouts),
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

function createCellWriter(layout: ColumnLayout, cells: Cell[], { cfg }: Job): ColumnWriter {
  const { column, kind, read } = layout
  const { delimiter } = cfg
  const toText = textWriterOf(layout, delimiter)
  const decimals = decimalsOf(column, cfg)
  const writeField = (value: unknown, text: TextBuffer) => {
    text.addText(delimiter)
    if (typeof value === 'number') text.addNumber(value, decimals)
    else text.addText(toText(value))
  }
  if (kind === 'value') return (record, text) => writeField(read(record), text)
  return (record, text) => {
    const value = read(record)
    for (let i = 0; i < cells.length; i++) writeField(cells[i].valueIn(value), text)
  }
}

/** Only texts and lists can hold the delimiter: numbers, flags and the words for codes never do. */
function textWriterOf({ column, kind, first }: ColumnLayout, delimiter: string): (value: unknown) => string {
  const { strConverter, type } = column
  if (type === 'Text') return value => quoteIfNeeded(strConverter(value), delimiter)
  if (kind === 'value' && typeof first === 'object' && delimiter === ',') {
    return value => strConverter(value).replaceAll(',', ' ')
  }
  return strConverter
}

/** A quote within a field needs none around it. */
const quoteIfNeeded = (field: string, delimiter: string) =>
  field.includes(delimiter) || /^"|[\r\n]/.test(field) ? inQuotes(field) : field

export const inQuotes = (field: string): string => `"${field.replaceAll('"', '""')}"`
