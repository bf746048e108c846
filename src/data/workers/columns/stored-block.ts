import { perShape, storedSamplesFinder, type DataRecord, type StoredSamples } from '@/records/kit'
import type { ColumnLayout } from './column-layout'

/**
 * A column that records hold as one block of 8-bit or 16-bit numbers, as they do most of a profile. Such a block can be
 * exported without decoding each sample: what a stored number stands for is worked out once, and then looked up.
 */
export interface StoredBlock {
  /** As the column's source stores it. */
  shape: StoredSamples
  /** Of each stored number. */
  bytes: 1 | 2
  /** Undefined for a record that must go the general way: its block is absent, of another shape or to be transformed. */
  find(record: DataRecord): StoredSamples | undefined
}

/** Undefined for any other column. */
export function storedBlockOf({ column, kind, isAsStored }: ColumnLayout): StoredBlock | undefined {
  if (kind !== 'list' && kind !== 'matrix' && kind !== 'objectArray') return undefined
  const findSamples = storedSamplesFinder(column.source, column.path)
  const shape = findSamples?.(column.source)
  if (!findSamples || !shape || !['u8', 'u16', 'i16'].includes(shape.type)) return undefined
  return {
    shape,
    bytes: shape.type === 'u8' ? 1 : 2,
    find: perShape(record => {
      const samples = findSamples(record)
      return samples?.rows === shape.rows && samples.columns === shape.columns && isAsStored(record)
        ? samples
        : undefined
    }),
  }
}

/** What the bits of a stored number stand for: one function for samples, one for each member of flag words. */
export function decodersOf({ type, scale, noValue, noValueAs, members }: StoredSamples): ((bits: number) => unknown)[] {
  if (members) return Object.values(members).map(member => word => member.decode(word, 0))
  const sampleOf = (stored: number) => (stored === noValue ? noValueAs : stored * scale)
  return [type === 'i16' ? bits => sampleOf((bits << 16) >> 16) : sampleOf]
}
