import type { LiveDataStore } from '@/instruments/objects/live-data-store'
import type { Columns, LiveRecords, RecordClassName } from './records'

/** The records of a class that the store still holds, from `from` on; undefined when there are none. */
export function readRawSafe<Name extends RecordClassName>(
  store: Pick<LiveDataStore, 'readRaw'>,
  className: Name,
  from?: number,
): Columns<LiveRecords[Name]> | undefined {
  try {
    return store.readRaw(className, from) as Columns<LiveRecords[Name]>
  } catch {
    return undefined
  }
}

export function asColumns<Fields>(record: Fields): Columns<Fields> {
  const columns = {} as Columns<Fields>
  for (const name in record) columns[name] = [record[name]]
  return columns
}

export function recordAt<Fields>(columns: Columns<Fields>, index: number): Fields {
  const record = {} as Fields
  for (const name in columns) record[name] = columns[name][index]
  return record
}

/** The samples of the records whose time lies strictly between the bounds, in ms. */
export function collectSamplesInRange<Batch extends { dateTime: (Date | undefined)[] }, Sample>(
  columns: Batch | undefined,
  buildSample: (columns: Batch, index: number) => Sample | undefined,
  from = -Infinity,
  to = Infinity,
): Sample[] {
  const samples: Sample[] = []
  columns?.dateTime.forEach((dateTime, index) => {
    const time = dateTime?.getTime() ?? 0
    const sample = time > from && time < to ? buildSample(columns, index) : undefined
    if (sample) samples.push(sample)
  })
  return samples
}

/** Missing values become `length` zeros. */
export function toFloat32Array(values: ArrayLike<number> | undefined, length = 1): Float32Array {
  if (values instanceof Float32Array) return values
  return values ? Float32Array.from(values) : new Float32Array(length)
}
