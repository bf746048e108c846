import { MatDataType } from './mat-types'

export const numericKinds = {
  int8: { List: Int8Array, dataType: MatDataType.miINT8 },
  uint8: { List: Uint8Array, dataType: MatDataType.miUINT8 },
  int16: { List: Int16Array, dataType: MatDataType.miINT16 },
  uint16: { List: Uint16Array, dataType: MatDataType.miUINT16 },
  int32: { List: Int32Array, dataType: MatDataType.miINT32 },
  uint32: { List: Uint32Array, dataType: MatDataType.miUINT32 },
  single: { List: Float32Array, dataType: MatDataType.miSINGLE },
  double: { List: Float64Array, dataType: MatDataType.miDOUBLE },
}

export type NumericKind = keyof typeof numericKinds
export type NumberList = InstanceType<(typeof numericKinds)[NumericKind]['List']>

export const matDataTypeFor = (kind: NumericKind): MatDataType => numericKinds[kind]?.dataType ?? MatDataType.miDOUBLE

const integerRanges: [NumericKind, number, number][] = [
  ['int8', -(2 ** 7), 2 ** 7 - 1],
  ['uint8', 0, 2 ** 8 - 1],
  ['int16', -(2 ** 15), 2 ** 15 - 1],
  ['uint16', 0, 2 ** 16 - 1],
  ['int32', -(2 ** 31), 2 ** 31 - 1],
  ['uint32', 0, 2 ** 32 - 1],
]
const mostInspected = 1_000_000
const mostSingleDecimals = 7
const largestSingle = 3.4e38

/**
 * The same as `widenKind(pickNumericType(getFirstValues()), lists)`, where each value occurs in one of the lists. Picking
 * takes long, and is left out where the widening decides alone.
 */
export function chooseKind(lists: readonly NumberList[], getFirstValues: () => ArrayLike<number>): NumericKind {
  if (!lists.some(list => list.includes(NaN))) return widenKind('int8', lists)
  if (widenKind('single', lists) === 'double') return 'double'
  return pickNumericType(getFirstValues()) === 'single' ? 'single' : 'double'
}

/**
 * The smallest kind that seems to hold the values. It looks at a million of them at most and counts decimal places, not
 * digits: `widenKind` makes its answer safe.
 */
export function pickNumericType(values: ArrayLike<number>): NumericKind {
  let finiteCount = 0
  for (let i = 0; i < values.length; i++) if (Number.isFinite(values[i])) finiteCount++
  if (finiteCount === 0) return values.length > 0 ? 'single' : 'int8'

  const step = Math.max(finiteCount / mostInspected, 1)
  let [min, max, decimals, seen, inspected] = [Infinity, -Infinity, 0, 0, 0]
  for (let i = 0; i < values.length && decimals <= mostSingleDecimals; i++) {
    const value = values[i]
    if (!Number.isFinite(value) || seen++ < Math.floor(inspected * step)) continue
    inspected++
    min = Math.min(min, value)
    max = Math.max(max, value)
    decimals = Math.max(decimals, decimalPlaces(value))
  }
  if (decimals === 0) return finiteCount < values.length ? 'double' : integerKindFor(min, max)
  return decimals <= mostSingleDecimals && Math.max(-min, max) <= largestSingle ? 'single' : 'double'
}

/**
 * The picked kind, or a wider one where that would change a value. A day number with five decimals looks like a single,
 * and would come back in steps of 90 minutes.
 */
export function widenKind(picked: NumericKind, lists: readonly ArrayLike<number>[]): NumericKind {
  if (picked === 'double') return picked
  let [min, max, isWhole, isFinite] = [0, 0, true, true]
  for (const list of lists) {
    for (let i = 0; i < list.length; i++) {
      const value = list[i]
      if (value < min) min = value
      else if (value > max) max = value
      if (Number.isNaN(value)) isFinite = false
      else if (isWhole) isWhole = Number.isInteger(value)
    }
  }
  if (picked !== 'single' && !isFinite) return 'double'
  if (picked !== 'single' && isWhole) return integerKindFor(min, max)

  // A single has 24 bits for the digits before and behind the point together.
  const size = Math.max(-min, max)
  let factor = Number(`1e${mostSingleDecimals}`)
  while (factor >= 1 && size * factor >= 2 ** 24) factor /= 10
  return factor >= 1 && lists.every(list => hasNoFinerSteps(list, factor)) ? 'single' : 'double'
}

function hasNoFinerSteps(list: ArrayLike<number>, factor: number): boolean {
  for (let i = 0; i < list.length; i++) {
    const value = list[i]
    if (Math.round(value * factor) / factor !== value && !Number.isNaN(value)) return false
  }
  return true
}

function integerKindFor(min: number, max: number): NumericKind {
  return integerRanges.find(([, lowest, highest]) => lowest <= min && max <= highest)?.[0] ?? 'double'
}

function decimalPlaces(value: number): number {
  if (Number.isSafeInteger(value)) return 0
  const text = String(value)
  const point = text.indexOf('.')
  return point < 0 ? 0 : text.length - point - 1
}
