/*
 * Hides flagged points of a line by deriving a second data set in which they are NaN, which the
 * drawing code shows as gaps. The source is left as it is, and the derived set stores y under a
 * key of its own, so whoever draws from it must map y to maskedKeyOf.
 */
import type { LineMapping } from '../chart-types'
import { XYDataSet, type ColumnSchema } from '../data/xy-data-set'

export const maskedConstantMessage = 'line mask is not supported for constant values'

export function maskedKeyOf(yKey: string): string {
  return `${yKey}__masked`
}

/** The data set to draw from: with a mask in force a copy, in which every point whose flag is not 1 is NaN. */
export function applyLineMask(dataset: XYDataSet, mapping: LineMapping, isMaskEnabled: boolean): XYDataSet {
  if (mapping.mask === undefined || !isMaskEnabled) return dataset
  const { data } = dataset.readBack()
  const x = data[mapping.x]
  const mask = data[mapping.mask]
  if (!x) throw new Error('mask enabled but x data not found in dataset')
  if (!mask) throw new Error('mask enabled but not found in dataset')
  if (!(mask instanceof Uint8Array)) throw new Error('line mask must be stored as Uint8Array')
  if (mask.length !== x.length) throw new Error('line mask not same length as x')
  if (typeof mapping.y === 'number') throw new Error(maskedConstantMessage)
  const y = data[mapping.y]
  if (!y) throw new Error('mask enabled but y data not found in dataset')
  if (mask.length !== y.length) throw new Error('line mask not same length as y')

  // A float column, because NaN has to fit in. The flags are applied once, so samples that arrive
  // later need another call.
  const masked = new Float32Array(y.length)
  for (let i = 0; i < y.length; i++) masked[i] = mask[i] === 1 ? y[i] : NaN
  const schema: Record<string, ColumnSchema> = {
    [mapping.x]: { pattern: 'progressive' },
    [maskedKeyOf(mapping.y)]: { storage: Float32Array },
  }
  const samples = { [mapping.x]: x, [maskedKeyOf(mapping.y)]: masked }
  // The colour column comes along when it exists; a key without data is passed over silently.
  if (mapping.color !== undefined && data[mapping.color]) {
    schema[mapping.color] = { storage: Uint32Array }
    samples[mapping.color] = data[mapping.color]
  }
  const derived = new XYDataSet({ schema })
  derived.setSamples(samples)
  return derived
}
