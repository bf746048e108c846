import { Matrix } from '@/base/matrix'
import { isPlainRecord } from '@/base/objects'
import type { SensorConfigGroup, SensorConfigTree } from '@/records/orvex/sensor-config'

/** Whatever the record: a burst takes the matrix of the averages too, when the instrument tells both. */
const defaultEntries = ['GETXFAVG', 'GETXFBURST', 'READXFVEL']

/**
 * The matrix from beam to instrument coordinates, out of the configuration that a recording begins with. Without a name
 * it is the first that serves so many beams.
 */
export function getTransferMatrix(tree: SensorConfigTree, name?: string, beams?: number): Matrix {
  if (name !== undefined) {
    const entry = tree[name]
    if (!isTransferMatrixEntry(entry)) throw new Error(`No ${name} transfer matrix in config file`)
    return matrixOf(entry, Number(entry.ROWS))
  }
  const present = defaultEntries.filter(candidate => tree[candidate] !== undefined)
  const found = present.find(candidate => Number((tree[candidate] as SensorConfigGroup).ROWS) === beams) ?? present[0]
  if (found === undefined) throw new Error('No transfer matrix in config file')
  const entry = tree[found] as SensorConfigGroup
  return matrixOf(entry, found === 'READXFVEL' ? 3 : Number(entry.ROWS))
}

export function isTransferMatrixEntry(value: unknown): value is SensorConfigGroup {
  return isPlainRecord(value) && 'ROWS' in value && 'COLS' in value
}

const places = [1, 2, 3, 4]
const elementKeys = places.map(row => places.map(column => `M${row}${column}`))

function matrixOf(entry: SensorConfigGroup, size: number): Matrix {
  if (size !== 2 && size !== 3 && size !== 4) throw new Error('Invalid rotation matrix, expected 2, 3 or 4 rows')
  return new Matrix(
    size,
    size,
    elementKeys.map(row => row.map(key => Number(entry[key]))),
  )
}
