import type { Field, RawType, StoredSamples, View } from './fields'
import type { Described, Doc, ExportValueType } from './schema'

const widths: Record<RawType, number> = { u8: 1, i16: 2, u16: 2, f32: 4, i32: 4, u32: 4, i8: 1 }

/** A fixed count, or one that stands in the record; `at` is the start of the block or group that holds the list. */
type Count<R> = number | ((record: R, at: number) => number)

interface SampleOptions<R> {
  /** Offset of the first sample. */
  offset?: number
  /** Each stored value is multiplied by it. */
  scale?: Count<R>
  /** The stored value, before scaling, that means "no value"... */
  noValue?: number
  /** ... and what it becomes; minus infinity unless given. */
  noValueAs?: number
}

/** A list of samples of one type. */
export function list<R>(
  type: RawType,
  count: Count<R>,
  doc?: Doc,
  options: SampleOptions<R> = {},
): Field<number[], NoInfer<R> & View> {
  const readRow = rowReader(type, options)
  const countOf = counter(count)
  return {
    read: (record, at) => readRow(record, at, countOf(record, at), 1)[0],
    stored: sampleLocator(type, () => 1, countOf, options),
    empty: () => [],
    doc,
    type: 'NumArray',
    storage: (record, at) => ({ dimensions: ['time', 'sample'], sizes: [countOf(record as R, at)] }),
  }
}

/** Rows of samples, stored row after row: beams of cells, mostly. */
export function matrix<R1, R2, R3 = unknown>(
  type: RawType,
  rows: Count<R1>,
  columns: Count<R2>,
  doc?: Doc,
  options: SampleOptions<R3> = {},
): Field<number[][], NoInfer<R1 & R2 & R3> & View> {
  const readRows = rowReader(type, options)
  const rowsOf = counter(rows)
  const columnsOf = counter(columns)
  return {
    read: (record, at) => readRows(record, at, columnsOf(record, at), rowsOf(record, at)),
    stored: sampleLocator<R1 & R2 & R3>(type, rowsOf, columnsOf, options),
    empty: () => [],
    doc,
    type: 'Matrix',
    storage: (record, at) => ({
      dimensions: ['beam', 'time', 'cell'],
      sizes: [rowsOf(record as R1, at), columnsOf(record as R2, at)],
      attributes: { beamLabels: beamLabels.slice(0, rowsOf(record as R1, at)) },
    }),
  }
}

export const beamLabels = ['Beam1', 'Beam2', 'Beam3', 'Beam4']

/**
 * A list of groups or flag sets, each `stride` bytes after the one before. An `each` in an `each` makes a matrix of
 * them; the inner one then is as long as the outer one's stride.
 */
export function each<T, R1, R2, R3>(
  count: Count<R1>,
  stride: Count<R2>,
  element: Field<T, R3>,
  doc?: Doc,
): Field<T[], NoInfer<R1 & R2 & R3>> {
  const { read } = element
  const countOf = counter(count)
  const strideOf = counter(stride)
  const type: ExportValueType = element.type === 'ObjectArray' ? 'ObjectMatrix' : 'ObjectArray'
  const members = innermostMembers(element)
  return {
    read: (record, at) => {
      const step = strideOf(record, at)
      const length = countOf(record, at)
      const elements: T[] = []
      for (let i = 0; i < length; i++) elements.push(read(record, at + i * step))
      return elements
    },
    stored: (record, at) => {
      const word = element.stored?.(record, at)
      if (!word?.members || element.type === 'ObjectArray' || strideOf(record, at) !== widths[word.type])
        return undefined
      word.columns = countOf(record, at)
      return isWithinData(word, record as unknown as View) ? word : undefined
    },
    empty: () => [],
    doc,
    type,
    elementMembers: members,
    storage: (record, at) => ({
      data_type: Object.values(members).every(member => member.type === 'Bit') ? 'bool' : 'float32',
      dimensions: type === 'ObjectArray' ? ['time', 'cell'] : ['beam', 'time', 'cell'],
      sizes: [countOf(record as R1, at), ...(element.storage?.(record, at).sizes ?? [])],
      attributes: { [type === 'ObjectArray' ? '_objectArrayKeys' : '_objectMatrixKeys']: Object.keys(members) },
    }),
  } as Field<T[], R1 & R2 & R3>
}

function innermostMembers(element: Described & { elementMembers?: Described['members'] }) {
  return element.members ?? element.elementMembers ?? {}
}

function counter<R>(count: Count<R>): (record: R, at: number) => number {
  return typeof count === 'number' ? () => count : count
}

function sampleLocator<R>(
  type: RawType,
  rowsOf: (record: R, at: number) => number,
  columnsOf: (record: R, at: number) => number,
  options: SampleOptions<R>,
) {
  const { offset = 0, scale = 1, noValue = NaN, noValueAs = -Infinity } = options
  const scaleOf = counter(scale)
  return (record: R & View, at: number): StoredSamples | undefined => {
    const samples = {
      type,
      start: at + offset,
      rows: rowsOf(record, at),
      columns: columnsOf(record, at),
      scale: scaleOf(record, at),
      noValue,
      noValueAs,
      members: undefined,
    }
    return isWithinData(samples, record) ? samples : undefined
  }
}

function isWithinData({ type, start, rows, columns }: StoredSamples, record: View): boolean {
  return start + rows * columns * widths[type] <= record._dataView.byteLength
}

function rowReader<R>(type: RawType, options: SampleOptions<R>) {
  const { offset = 0, scale = 1, noValue = NaN, noValueAs = -Infinity } = options
  const width = widths[type]
  const scaleOf = counter(scale)
  return (record: R & View, at: number, columns: number, rows: number): number[][] => {
    const view = record._dataView
    const start = at + offset
    // Counts come from the bytes: a damaged one must not take all memory before the first read fails.
    if (columns * rows * width > view.byteLength - start)
      throw new RangeError('Offset is outside the bounds of the data')
    const factor = scaleOf(record, at)
    const matrix: number[][] = []
    for (let row = 0; row < rows; row++) {
      matrix.push(readSamples(view, start + row * columns * width, columns, type, factor, noValue, noValueAs))
    }
    return matrix
  }
}

function readSamples(
  view: DataView,
  start: number,
  count: number,
  type: RawType,
  factor: number,
  noValue: number,
  noValueAs: number,
): number[] {
  const samples = new Array<number>(count)
  const width = widths[type]
  let position = start
  for (let i = 0; i < count; i++) {
    const raw = readSample(view, position, type)
    samples[i] = raw === noValue ? noValueAs : raw * factor
    position += width
  }
  return samples
}

// Called for every sample: no closures, the frequent types first.
function readSample(view: DataView, position: number, type: RawType): number {
  if (type === 'u8') return view.getUint8(position)
  if (type === 'i16') return view.getInt16(position, true)
  if (type === 'f32') return view.getFloat32(position, true)
  if (type === 'i32') return view.getInt32(position, true)
  if (type === 'u16') return view.getUint16(position, true)
  if (type === 'u32') return view.getUint32(position, true)
  return view.getInt8(position)
}
